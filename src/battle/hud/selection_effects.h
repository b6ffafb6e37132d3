// What answers a selection: the rectangle that the player drags, and the flashes after "select all".
#pragma once

#include "platform/animation/tween.h"
#include "platform/scene/component.h"
#include "ui/screens/screen_events.h"

namespace game {
class Animator;
class UIButton;
}  // namespace game

namespace game::hud {

// Draws the input's selection rectangle. Its own object fills the screen.
class UIToolsWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  Ref<RectTransform> _selectionRect;
};

// Plays the state of its animator that is named after the kind of selection.
class SelectionEffect : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  virtual bool Answers(UnitSelectedMode mode) const = 0;
  void OnUnitSelected(const UnitSelectedEvent& event);

  Ref<Animator> _animator;
};

class ScreenSelectionEffect final : public SelectionEffect {
  bool Answers(UnitSelectedMode mode) const override {
    return mode == UnitSelectedMode::Screen || mode == UnitSelectedMode::Nobody;
  }
};

class MinimapSelectionEffect final : public SelectionEffect {
  bool Answers(UnitSelectedMode mode) const override { return mode == UnitSelectedMode::All; }
};

// A counter that pops with each hit and adds the hits up, until it has once faded out undisturbed.
class DamagedEffect final : public Component {
 public:
  bool IsVisible = false;  // damage that comes while it isn't doesn't count

  void Init(bool isEnemy);
  void DrawDamage(int damage);

  void Visit(Fields& fields) override;

 private:
  void Reset();

  Ref<Label> _damageText;
  Color _playerColor;
  Color _enemyColor;
  float _startAlpha = 1;
  float _endAlpha = 0;
  float _startScale = 1;
  float _endScale = 1;
  float _scaleAnimationTime = 0;  // seconds, as the next three
  float _fadeDelay = 0;
  float _animationTime = 0.5f;
  float _damageResetDelay = 0.3f;
  Ease _scaleEase = Ease::OutBack;
  Ease _animationEase = Ease::InSine;

  int _damageTook = 0;
  Tween _sequence;
};

// Selects all squads or those on the screen, and switches additive selection.
class SelectionButtonsGroup final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  void SelectAll();
  void SelectOnScreen();
  void SwitchAdditiveSelection();

  // A template may leave out the first two, which the troop actions offer too.
  Ref<UIButton> _selectAllButton;
  Ref<UIButton> _selectScreenButton;
  Ref<UIButton> _addToGroupButton;
  Ref<GameObject> _addToGroupModeAnimationBlock;
};

}  // namespace game::hud
