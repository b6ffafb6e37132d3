/*
 * Shows where a dragged signal can be dropped to cancel it, what it is called and what it would
 * stick to. The cancel area and the name register with the battle's services on waking and stay
 * registered until they are destroyed, also while they are hidden. The highlighter isn't
 * registered here; it fades its image on request and switches the object off once it is invisible.
 */
#include "battle/signals/drag_companions.h"

#include <cmath>

#include "platform/animation/animator.h"
#include "platform/scene/space_math.h"
#include "platform/ui/label.h"
#include "platform/ui/rect_transform.h"

namespace game::signals {
namespace {

constexpr AnimationId kSetVisible("SetVisible");
constexpr AnimationId kSetActive("SetActive");

// The HUD may outlast its battle, and the next battle may have registered its own.
template <class T>
void UnregisterOwn(const T* component) {
  if (std::shared_ptr<T> registered; BattleServices::TryGet(registered) && registered.get() == component)
    BattleServices::Unregister<T>();
}

}  // namespace

bool CancelDragArea::IsInArea(Vector2 position) const { return _area->Contains(position); }

// Tests the position at once, so a drag that begins inside the area already shows it active.
void CancelDragArea::OnDragStart(Vector2 position) {
  _animator->SetBool(kSetVisible, true);
  OnDrag(position);
}

void CancelDragArea::OnDrag(Vector2 position) { _animator->SetBool(kSetActive, IsInArea(position)); }

void CancelDragArea::OnDragEnd() {
  _animator->SetBool(kSetVisible, false);
  _animator->SetBool(kSetActive, false);
}

void CancelDragArea::Visit(Fields& fields) {
  fields("_area", _area);
  fields("_animator", _animator);
}

void CancelDragArea::OnWake() { BattleServices::Register(SharedOf(this)); }
void CancelDragArea::OnDestroy() { UnregisterOwn(this); }

void TeamDraggingSignalName::StartDrag(std::string text, Vector2 position) {
  GetGameObject()->SetActive(true);
  _text->SetText(std::move(text));
  ProcessDrag(position);
}

void TeamDraggingSignalName::ProcessDrag(Vector2 position) {
  GetTransform()->SetPosition({position.x + _offset.x, position.y + _offset.y, 0});
}

void TeamDraggingSignalName::EndDrag() { GetGameObject()->SetActive(false); }

void TeamDraggingSignalName::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_offset", _offset);
}

void TeamDraggingSignalName::OnWake() {
  BattleServices::Register(SharedOf(this));
  EndDrag();
}

void TeamDraggingSignalName::OnDestroy() { UnregisterOwn(this); }

void TargetingHighlighter::Highlight(const Color& color) {
  // Keeps the present alpha, so a highlight that is still fading out turns round from there
  // without a jump.
  _image->SetColor(WithAlpha(color, _image->GetColor().a));
  Fade(1);
}

void TargetingHighlighter::Fade(float alpha) {
  const Ref object = _image->GetGameObject();
  // An object that is already off would otherwise be switched on just to fade to nothing.
  if (alpha == 0 && !object->IsActive()) return;
  object->SetActive(true);
  _tween.Kill();
  // The time shrinks with the way left: at 0.2 s for the whole range, going from alpha 0.25 to 1
  // takes 0.15 s.
  _tween = FadeTo(_image, alpha, _fadeDuration * std::abs(alpha - _image->GetColor().a))
               .SetEase(_ease)
               .OnComplete([object, alpha] { object->SetActive(alpha > 0); });
}

void TargetingHighlighter::Visit(Fields& fields) {
  fields("_image", _image);
  fields("_fadeDuration", _fadeDuration);
  fields("_ease", _ease);
}

void TargetingHighlighter::OnWake() { _image->SetAlpha(0); }

}  // namespace game::signals
