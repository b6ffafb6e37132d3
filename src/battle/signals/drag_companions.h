// Companions of a signal that is dragged: the area to cancel it, and the like. Positions are screen points.
#pragma once

#include <string>

#include "battle/contracts/battle_hud.h"
#include "framework/locators/battle_services.h"
#include "platform/animation/tween.h"
#include "platform/scene/component.h"

namespace game {
class Animator;
}

namespace game::signals {

// Letting go here sends nothing. Its animator has "SetVisible" during a drag, and "SetActive" under the pointer.
class CancelDragArea final : public Component, public Implements<IBattleService> {
 public:
  bool IsInArea(Vector2 position) const;
  void OnDragStart(Vector2 position);
  void OnDrag(Vector2 position);
  void OnDragEnd();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  Ref<RectTransform> _area;
  Ref<Animator> _animator;
};

// The signal's name beside the pointer.
class TeamDraggingSignalName final : public Component, public Implements<IBattleService> {
 public:
  void StartDrag(std::string text, Vector2 position);
  void ProcessDrag(Vector2 position);
  void EndDrag();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  Ref<Label> _text;
  Vector2 _offset;
};

// Stands on a plate, and fades its image in while the signal would stick to it.
class TargetingHighlighter final : public Component, public Implements<battle::ITargetingHighlighter> {
 public:
  void Highlight(const Color& color) override;
  void Unhighlight() override { Fade(0); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void Fade(float alpha);

  Ref<Graphic> _image;
  float _fadeDuration = 0.2f;
  Ease _ease = Ease::OutQuad;
  Tween _tween;
};

}  // namespace game::signals
