// Animations of panels and their elements that appear or disappear.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/animation/animator.h"
#include "platform/animation/tween.h"
#include "platform/core/event.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"

namespace game {

// A panel that grows out of a dimmed background. The caller switches its object on before, and off after it is hidden.
// The task of one that is overtaken by the other ends as cancelled.
class PopupTweenAnimation final : public Component {
 public:
  Event<> onShown;
  Event<> onHidden;

  Task<> Show(bool immediately) { return Play(true, immediately); }
  Task<> Hide(bool immediately) { return Play(false, immediately); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  struct Pose {
    float panelAlpha;
    float backgroundAlpha;
    float scale;
  };

  Pose PoseOf(bool isShown) const;
  void Take(const Pose& pose) const;
  Task<> Play(bool isShown, bool immediately);

  bool _hideOnAwake = true;
  Ref<Image> _background;
  Ref<CanvasGroup> _canvasGroup;
  Ref<Transform> _target;
  float _backTargetAlpha = 0.85f;
  float _startScale = 0;
  float _targetScale = 0;
  float _showTime = 0.3f;  // seconds
  float _hideTime = 0.15f;
  Tween _running;
  LatestLoad _turn;  // of shows and hides
};

// Lets the elements of a screen appear one after another.
class UIElementsFadeInAnimator final : public Component {
 public:
  enum class AlphaModes : std::uint8_t { CanvasGroup, Graphic };

  struct Setting {
    Ease ease = Ease::OutQuad;
    float delay = 0;  // seconds
    float duration = 0;
    bool animateAlpha = false;
    AlphaModes alphaMode = AlphaModes::CanvasGroup;
    Ref<CanvasGroup> canvasGroup;
    Ref<Graphic> graphic;
    bool animatePosition = false;
    Ref<RectTransform> transform;
    Vector2 anchoredPosHidden;
    Vector2 anchoredPosShown;
    std::vector<BoundMethod> finished;  // with the fade
    void Visit(Fields& fields);
  };

  std::vector<Setting>& Entries() { return _entries; }

  // `reverse` is for their disappearance.
  void Setup(bool reverse);
  void Animate(bool reverse, bool useDefaultDelay);

  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override;

 private:
  void Start(Tween tween, const Setting& setting, bool useDefaultDelay);

  std::vector<Setting> _entries;
  float _defaultDelay = 2;
  std::vector<Tween> _tweens;
};

}  // namespace game
