/*
 * Applies one look to an interface element: shows and hides objects, then sets colours, sprites,
 * text keys and rectangles. The Visit methods bind the lists to template fields, and
 * ElementState::ApplyState runs through them in a fixed order, so a later change wins over an
 * earlier one on the same target. ElementStates logs the errors that ElementStateApplier finds.
 */
#include "ui/widgets/element_state.h"

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"

namespace game {
namespace {

const LoggerOf<detail::ElementStates> s_log;

void SetActive(const std::vector<Ref<GameObject>>& objects, bool isActive) {
  for (const auto& object : objects) SetVisible(object, isActive);
}

// An entry without a target is skipped here, which lets Apply use its target unchecked.
template <class T>
void ApplyAll(const std::vector<T>& modifications) {
  for (const auto& one : modifications)
    if (one.target) one.Apply();
}

}  // namespace

void ColorModification::Visit(Fields& fields) {
  fields("_target", target);
  fields("_color", color);
}
void ColorModification::Apply() const { target->SetColor(color); }

void ButtonModification::Visit(Fields& fields) {
  fields("_target", target);
  fields("_targetGraphic", targetGraphic);
  fields("_colorBlock", colorBlock);
}
void ButtonModification::Apply() const {
  // The graphic is replaced first, so that the normal colour below goes to the new one.
  if (targetGraphic) target->SetTargetGraphic(targetGraphic);
  target->SetColors(colorBlock);
  if (const auto graphic = target->TargetGraphic()) graphic->SetColor(colorBlock.Normal);
}

void SpriteModification::Visit(Fields& fields) {
  fields("_target", target);
  fields("_sprite", sprite);
}
void SpriteModification::Apply() const { target->SetSprite(sprite); }

void LocalizationModification::Visit(Fields& fields) {
  fields("_target", target);
  fields("_key", key);
}
void LocalizationModification::Apply() const { target->SetTerm(key); }

void RectTransformModification::Visit(Fields& fields) {
  fields("_offsetEnabled", offsetEnabled);
  fields("_left", left);
  fields("_right", right);
  fields("_bottom", bottom);
  fields("_top", top);
  fields("_sizeEnabled", sizeEnabled);
  fields("_width", width);
  fields("_height", height);
  fields("_positionEnabled", positionEnabled);
  fields("_positionX", positionX);
  fields("_positionY", positionY);
  fields("_target", target);
}
void RectTransformModification::Apply() const {
  // Right and top are negated because offsets grow to the right and up: right = 10 puts the edge
  // at -10, which is 10 inside its anchor.
  if (offsetEnabled) target->SetOffsets({left, bottom}, {-right, -top});
  if (sizeEnabled) target->SetSizeDelta({width, height});
  if (positionEnabled) target->SetAnchoredPosition({positionX, positionY});
}

// Default templates make nothing of it: a look without a template changes nothing.
void ElementState::Visit(Fields& fields) {
  fields("_activeObjects", _activeObjects, "0");
  fields("_inactiveObjects", _inactiveObjects, "0");
  fields("_colorModifications", _colorModifications, "0");
  fields("_buttonModifications", _buttonModifications, "0");
  fields("_spriteModifications", _spriteModifications, "0");
  fields("_localizationModifications", _localizationModifications, "0");
  fields("_anchorModifications", _anchorModifications, "0");
}

void ElementState::ApplyState() const {
  // An object in both lists ends up hidden, as the inactive ones come second.
  SetActive(_activeObjects, true);
  SetActive(_inactiveObjects, false);
  ApplyAll(_colorModifications);
  ApplyAll(_buttonModifications);
  ApplyAll(_spriteModifications);
  ApplyAll(_localizationModifications);
  ApplyAll(_anchorModifications);
}

namespace detail {

// The applier keeps its current state after this, so asking for the same key again reports again.
void ElementStates::ReportMissing(const std::string& key) const {
  s_log.Error("Missing state [{0}] at element {1}", key, Name());
}

// Validate reports an entry that isn't the first with its key: of Sold, Locked, Sold it is the
// third, and Find keeps returning the first.
void ElementStates::ReportDuplicate(const std::string& key) { s_log.Error("Duplicate state [{0}]", key); }

}  // namespace detail

}  // namespace game
