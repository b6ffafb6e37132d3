// The marks on the ground under a unit, building or cover: that it is selected, and that it is being attacked.
#pragma once

#include "framework/pools/game_object_pool.h"
#include "platform/animation/curve.h"

namespace game {
class ObjectRenderer;
class SelectionAudioComponent;
}  // namespace game

namespace game::views {

class SelectionCircle final : public PoolGameObject {
 public:
  enum class RenderModes : std::int8_t { Never = -1, Always, SelectedOnly };

  void SetSelected(bool isSelected);

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _pulseTime = -1; }
  void OnFrame() override;

 private:
  void Show();

  Ref<ObjectRenderer> _renderer;
  RenderModes _renderMode = RenderModes::Always;
  Color _selectedColor;
  Color _deselectedColor;
  bool _animateScale = false;
  Ref<Transform> _targetTransform;
  float _targetAnimationScale = 1.1f;
  float _scaleAnimationDuration = 0.3f;
  AnimationCurve _scaleAnimationCurve;

  bool _isSelected = false;
  float _pulseTime = -1;  // below 0 while there is no pulse
};

class SelectView final : public Component {
 public:
  // The circle comes from the pool at Initialize, hidden, and goes back at Uninitialize.
  void Initialize();
  void Uninitialize();
  bool InitializedSelection() const { return static_cast<bool>(_currentSelectionArea); }

  void Select();
  void Deselect();
  void SetSelectionVisibility(bool isVisible);
  // Each of these marks stays for two seconds after the last call.
  void ShowSelection();
  void ShowAttackMark();
  void UninitializeAttackMark();

  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override;

 private:
  Task<> HideSelectionLater();
  Task<> ReleaseAttackMarkLater();

  Ref<SelectionAudioComponent> _audio;
  float _areaOffsetY = 0;
  Ref<PoolGameObject> _attackArea;
  float _attackAreaScale = 2;
  Ref<SelectionCircle> _selectionArea;
  float _selectionAreaScale = 2;
  Vector3 _selectionAreaScaleVector;  // these two count when they aren't zero
  Vector3 _selectionAreaOffset;

  Ref<PoolGameObject> _currentAttackArea;
  Ref<SelectionCircle> _currentSelectionArea;
  int _attackMarks = 0;  // a wait that finds another number than it began with is obsolete
  int _selectionsShown = 0;
  bool _isShownForAWhile = false;
};

}  // namespace game::views
