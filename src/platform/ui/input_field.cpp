/*
 * Takes typed text, drafts and editing keys to the selected field and keeps its text, caret and
 * view in step. TextInput looks up the field anew at each call and drops the input if there is
 * none. In the field, typing and deleting go through Replace, which applies the limit, moves the
 * caret and raises ValueChanged. Show brings the parts up to date at once, but the caret's place
 * and the scrolling follow in OnLateFrame. Positions are bytes and must stand at the start of a
 * character, which Step sees to.
 */
#include "platform/ui/input_field.h"

#include <algorithm>
#include <vector>

#include "platform/core/fields.h"
#include "platform/ui/canvas.h"
#include "platform/ui/picture.h"

namespace game {
namespace {

bool IsInside(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; }  // of a letter, in UTF-8

int CountOf(std::string_view text) {
  return static_cast<int>(std::ranges::count_if(text, [](char byte) { return !IsInside(byte); }));
}

std::string_view FirstOf(std::string_view text, int count) {
  // Counts down at first bytes only, so no character is split: 2 of "aéb" gives "aé". A count of 0
  // or less, as when the text is already over its limit, gives nothing.
  const auto end = std::ranges::find_if(text, [&](char byte) { return !IsInside(byte) && count-- <= 0; });
  return {text.begin(), end};
}

// How many of the letters show the text. Fonts have one for several characters, such as "fi".
std::size_t LettersOf(std::string_view text, const std::vector<Label::Character>& letters) {
  std::size_t count = 0;
  for (const char byte : text) {
    const bool isPlain = static_cast<unsigned char>(byte) < 0x80;
    // A plain character counts only if the next letter is its own. For "fin" shown by letters for
    // 'f' and 'n', the 'i' matches nothing and the result is 2.
    if (count < letters.size() && !IsInside(byte) && (!isPlain || letters[count].character == char16_t(byte))) ++count;
  }
  return count;
}

// By another window, such as a popup. It has the keys, and the field gets them back when it has gone.
bool IsCovered(const GameObject& field) {
  const auto rect = field.GetComponent<RectTransform>();
  if (!rect) return false;
  const auto corners = rect->WorldCorners();
  // Only the middle of the field is tested; where nothing is found there, it counts as uncovered.
  const auto touched = UIPicture::ObjectsAt({(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2});
  return !touched.empty() && Canvas::RootOf(touched.front()->GetTransform()) != Canvas::RootOf(field.GetTransform());
}

Ref<ITextHandler> Edited() {
  const auto selected = PointerInput::Selected();
  const auto field = selected && selected->IsActiveInHierarchy() ? selected->GetComponent<ITextHandler>() : nullptr;
  return field && !IsCovered(*selected) ? field : nullptr;
}

}  // namespace

bool TextInput::IsWanted() { return static_cast<bool>(Edited()); }

void TextInput::Type(std::string_view text) {
  if (const auto edited = Edited()) edited->OnText(text);
}

void TextInput::Draft(std::string_view text) {
  if (const auto edited = Edited()) edited->OnDraft(text);
}

void TextInput::Press(EditKey key) {
  if (const auto edited = Edited()) edited->OnEditKey(key);
}

std::optional<Rect> TextInput::CaretPlace() {
  const auto edited = Edited();
  return edited ? std::optional(edited->CaretPlace()) : std::nullopt;
}

void InputField::Visit(Fields& fields) {
  Selectable::Visit(fields);
  fields("label", _label);
  fields("placeholder", _placeholder, "");
  fields("caret", _caret, "");
  fields("text", _text);
  fields("characterLimit", _characterLimit);
}

void InputField::OnWake() {
  Selectable::OnWake();
  if (_label) _label->SetRich(false);
  _position = _text.size();
  Show();
}

void InputField::SetParts(Ref<Label> label, Ref<Graphic> placeholder, Ref<Graphic> caret) {
  _label = label;
  _placeholder = placeholder;
  _caret = caret;
  Show();
}

// Neither applies the limit nor raises ValueChanged, so a listener of that event can call it
// without starting a circle.
void InputField::SetText(std::string text) {
  _text = std::move(text);
  _position = _text.size();
  _draft = 0;
  Show();
}

void InputField::SetCharacterLimit(int limit) { _characterLimit = limit; }
void InputField::Focus() { PointerInput::Select(GetGameObject()); }

std::size_t InputField::Step(std::size_t from, int direction) const {
  auto to = static_cast<std::ptrdiff_t>(from);
  const auto size = static_cast<std::ptrdiff_t>(_text.size());
  // Goes at least one byte, then on past the inside of a character: in "aé", from 3 to the left,
  // it skips 2 and stops at 1. At 0 it reaches -1, hence the signed type and the clamp.
  do to += direction;
  while (to > 0 && to < size && IsInside(_text[static_cast<std::size_t>(to)]));
  return static_cast<std::size_t>(std::clamp<std::ptrdiff_t>(to, 0, size));
}

// Of what is too long, as when it is pasted, the beginning is taken.
void InputField::Replace(std::size_t from, std::size_t to, std::string_view text, bool isDraft) {
  auto changed = _text;
  changed.erase(from, to - from);
  // Counted after the erasing, so a draft makes room for what replaces it: with a limit of 10, 9
  // characters and 2 of them replaced, 3 fit.
  if (_characterLimit > 0) text = FirstOf(text, _characterLimit - CountOf(changed));
  changed.insert(from, text);
  // Set before the return below: text that equals its draft changes nothing, yet ends the draft.
  _draft = isDraft ? text.size() : 0;
  if (changed == _text) return;
  _text = std::move(changed);
  _position = from + text.size();
  Show();
  const auto size = _text.size();
  // Noted before the event, since a listener's SetText puts the caret at the end and clears the
  // draft. With 2 bytes behind the caret and a text cut from 5 to 4, it returns to 2.
  const auto behind = size - _position;
  const auto draft = _draft;
  ValueChanged.Raise(_text);
  if (_text.size() >= size) return;
  // A listener has taken out what it doesn't allow, such as the spaces in a draft.
  _position = _text.size() - std::min(behind, _text.size());
  // What was taken out is counted against the draft, which may never reach back beyond the start
  // of the text.
  _draft = std::min(draft - std::min(draft, size - _text.size()), _position);
}

void InputField::OnText(std::string_view text) {
  if (CanInteract()) Replace(_position - _draft, _position, text);
}

// It belongs to the text at once: whoever reads his whole name presses "OK".
void InputField::OnDraft(std::string_view text) {
  if (CanInteract()) Replace(_position - _draft, _position, text, true);
}

void InputField::OnEditKey(EditKey key) {
  if (!CanInteract() || _draft > 0) return;  // The input method has the keys.
  switch (key) {
    case EditKey::Backspace: Replace(Step(_position, -1), _position, {}); break;
    case EditKey::Delete: {
      const auto at = _position;
      Replace(at, Step(at, 1), {});
      break;
    }
    // Moving needs no Show, as OnLateFrame places the caret.
    case EditKey::Left: _position = Step(_position, -1); break;
    case EditKey::Right: _position = Step(_position, 1); break;
    case EditKey::Home: _position = 0; break;
    case EditKey::End: _position = _text.size(); break;
    case EditKey::Submit: Submitted.Raise(_text); break;
  }
}

Rect InputField::CaretPlace() const {
  const auto corners = (_caret ? _caret->GetRect() : GetRect())->WorldCorners();
  const auto size = corners[2] - corners[0];
  return {corners[0].x, corners[0].y, size.x, size.y};
}

void InputField::OnSelect() {
  Selectable::OnSelect();
  _isEdited = CanInteract();
  _draft = 0;
  Show();
}

void InputField::OnDeselect() {
  Selectable::OnDeselect();
  // Ends each editing once, and raises nothing for a field that couldn't be edited when it was
  // selected.
  if (!std::exchange(_isEdited, false)) return;
  Show();
  EditingEnded.Raise(_text);
}

// The next time when it is seen, nobody is typing in it.
void InputField::OnDisable() {
  Selectable::OnDisable();
  // Cleared before the selection is, so that an OnDeselect that follows returns early and
  // EditingEnded isn't raised.
  if (!std::exchange(_isEdited, false)) return;
  PointerInput::Select(nullptr);
  Show();
}

void InputField::Show() {
  if (_label) _label->SetText(_text);
  if (_placeholder) _placeholder->SetEnabled(_text.empty());
  if (_caret) _caret->SetEnabled(_isEdited);
  if (!_isEdited) ScrollTo(0);
}

void InputField::ScrollTo(float scroll) {
  if (!_label || scroll == _scroll) return;
  const auto position = _label->GetRect()->LocalPosition();
  // Moves by the difference only, which keeps the place the label had before any scrolling.
  _label->GetRect()->SetLocalPosition({position.x + scroll - std::exchange(_scroll, scroll), position.y, position.z});
}

// A text that is longer than the field moves so that the caret can be seen.
void InputField::OnLateFrame() {
  if (!_isEdited || !_caret || !_label) return;
  const auto letters = _label->Characters();
  const auto before = LettersOf(std::string_view(_text).substr(0, _position), letters);
  const auto room = _label->GetRect()->LocalRect();
  const auto end = letters.empty() ? room.x : letters.back().place.Max().x;
  const auto x = before < letters.size() ? letters[before].place.x : end;
  // At least the left edge, even if the caret is wider than the room: std::clamp needs its bounds
  // in order.
  const auto last = std::max(room.x, room.Max().x - _caret->GetRect()->Size().x);
  // Scrolls no further than the caret needs, then takes back what would leave a gap behind the
  // text. With room from 0, a last place of 98 and a text that ends at 150, a caret at the end
  // scrolls to -52; back at 60 nothing moves, and at 40 it becomes -40.
  ScrollTo(std::max(std::clamp(_scroll, room.x - x, last - x), std::min(0.0f, last - end)));
  const auto position = _caret->GetRect()->LocalPosition();
  _caret->GetRect()->SetLocalPosition({x + _scroll, position.y, position.z});
}

}  // namespace game
