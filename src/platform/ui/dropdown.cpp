/*
 * Shows the chosen text and, while open, a list of entries that are copied from a pattern on
 * opening and destroyed on closing. A click on an entry reaches its Choice, which closes the list
 * and then sets the value. Place fits the list to the screen and may turn it over, and Close turns
 * it back, so that each opening measures from the same side. While the list is open, OnFrame
 * watches the selection and the control's position for a reason to close it.
 */
#include "platform/ui/dropdown.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "platform/core/fields.h"
#include "platform/scene/template.h"
#include "platform/ui/canvas.h"
#include "platform/ui/layout.h"
#include "platform/ui/screen.h"
#include "platform/ui/scroll_view.h"

namespace game {
namespace {

class Choice final : public Component, public Implements<IPointerClickHandler> {
 public:
  Choice(Ref<Dropdown> dropdown, int value) : _dropdown(dropdown), _value(value) {}

  void OnPointerClick(PointerEvent& event) override {
    if (event.Button != PointerButton::Primary || !_dropdown) return;
    // Closed first, so that listeners of ValueChanged find the list shut.
    _dropdown->Close();
    _dropdown->SetValue(_value);
  }

 private:
  Ref<Dropdown> _dropdown;
  int _value;
};

}  // namespace

void Dropdown::Visit(Fields& fields) {
  Selectable::Visit(fields);
  fields("label", _label);
  fields("list", _list);
  fields("entry", _entry);
  fields("chosenEntry", _chosenEntry, "");
  fields("options", _options);
  fields("value", _value);
}

void Dropdown::OnWake() {
  Selectable::OnWake();
  if (_list) _list->GetGameObject()->SetActive(false);
  for (const auto& pattern : {_entry, _chosenEntry})
    if (pattern) pattern->GetGameObject()->SetActive(false);
  // Brings a value read from a template into range and shows its text, without an event.
  SetValueSilently(_value);
}

void Dropdown::SetParts(Ref<Label> label, Ref<RectTransform> list, Ref<Button> entry) {
  _label = label;
  _list = list;
  _entry = entry;
}

void Dropdown::SetOptions(std::vector<std::string> options) {
  // The open entries show the old texts and carry their positions, so they have to go before the
  // options change.
  Close();
  _options = std::move(options);
  SetValueSilently(_value);
}

void Dropdown::SetValue(int value) {
  const auto before = _value;
  SetValueSilently(value);
  // Compared after clamping: with three options and the last one chosen, setting 9 gives 2 again
  // and raises nothing.
  if (_value != before) ValueChanged.Raise(_value);
}

void Dropdown::SetValueSilently(int value) {
  // Without options the upper bound would be -1, so it is held at 0 and the label is emptied. The
  // size becomes an int before 1 is taken off, or it would wrap around.
  _value = std::clamp(value, 0, std::max(0, static_cast<int>(_options.size()) - 1));
  if (_label) _label->SetText(_options.empty() ? "" : _options[static_cast<std::size_t>(_value)]);
}

void Dropdown::Open() {
  if (_isOpen || !_list || !_entry || _options.empty()) return;
  _isOpen = true;
  for (int i = 0; i < static_cast<int>(_options.size()); ++i) {
    const auto entry =
        Instantiate(i == _value && _chosenEntry ? _chosenEntry : _entry, _entry->GetTransform()->Parent());
    if (const auto label = entry->GetComponentInChildren<Label>(true))
      label->SetText(_options[static_cast<std::size_t>(i)]);
    entry->GetGameObject()->SetActive(true);
    entry->GetGameObject()->AddComponent<Choice>(Ref(this), i);
    _entries.push_back(entry);
  }
  // The canvas that is added here stays on the list, and later openings find it.
  const auto object = _list->GetGameObject();
  (object->GetComponent<Canvas>() ? object->GetComponent<Canvas>() : object->AddComponent<Canvas>())->SetOnTop(true);
  object->SetActive(true);
  // The control's lower edge, against which OnFrame measures how far it has moved.
  _openedAt = GetRect()->WorldCorners()[0].y;
  // The index is valid: there is one entry for each option, and the value is clamped to them.
  Place(*_entries[static_cast<std::size_t>(_value)]->GetRect());
  Toggled.Raise(true);
}

// Where there is more room, as high as that allows, with the chosen entry in the middle.
void Dropdown::Place(const RectTransform& chosen) {
  constexpr float kMargin = 16;
  const auto scroll = _list->GetComponentInChildren<ScrollView>();
  if (!scroll) return;
  const auto content = scroll->Content();
  // The entries are new, and the sizes read below must already count them.
  Layout::RebuildNow(*content);

  // Turns the screen's pixels into the list's own units.
  const auto unit = _list->LossyScale().y;
  const auto own = GetRect()->WorldCorners();
  const auto gap = own[0].y - _list->WorldCorners()[1].y;
  // With the control's lower edge at 300 pixels, a gap of 4 and a unit of 2, there is room for 148
  // - 16 = 132 units.
  const auto below = (own[0].y - gap) / unit - kMargin;
  const auto above = (Screen::Size().y - own[1].y - gap) / unit - kMargin;
  // The content's height and what the list has around its viewport: content of 600 in a list of
  // 320 with a viewport of 300 wants 620.
  const auto wanted = content->Size().y + _list->Size().y - scroll->Viewport()->Size().y;
  // It stays below when it fits there, or when there is no more room above.
  const bool isAbove = wanted > below && above > below;
  if (isAbove) TurnOver();
  _list->SetSize(Axis::Vertical, std::min(wanted, isAbove ? above : below));

  // The content hangs from the top.
  const auto view = scroll->Viewport()->Size().y;
  // How far the middle of the chosen entry lies below the content's top.
  const auto depth = content->LocalRect().Max().y - chosen.LocalPosition().y - chosen.LocalRect().Center().y;
  const auto hidden = std::max(content->Size().y - view, 0.0f);
  // With content of 600, a view of 200 and a depth of 350, the content moves up by 250. The
  // bounds, here 0 and 400, keep the first and last entries from leaving a blank space.
  content->SetAnchoredPosition({content->AnchoredPosition().x, std::clamp(depth - view / 2, 0.0f, hidden)});
}

// Puts the list on the other side of the choice.
void Dropdown::TurnOver() {
  // Mirrors the list vertically, so a second call undoes the first: anchors at 0, pivot 1 and
  // position -4 become 1, 0 and 4.
  _isAbove = !_isAbove;
  const auto [low, high, pivot] = std::tuple(_list->AnchorMin(), _list->AnchorMax(), _list->Pivot());
  const auto position = _list->AnchoredPosition();
  _list->SetAnchors({low.x, 1 - high.y}, {high.x, 1 - low.y});
  _list->SetPivot({pivot.x, 1 - pivot.y});
  _list->SetAnchoredPosition({position.x, -position.y});
}

void Dropdown::Close() {
  // Callers need not know whether the list is open. The flag falls before anything else, so a call
  // from within does nothing.
  if (!std::exchange(_isOpen, false)) return;
  for (const auto& entry : std::exchange(_entries, {}))
    if (entry) Destroy(entry->GetGameObject());
  if (_list) {
    _list->GetGameObject()->SetActive(false);
    if (_isAbove) TurnOver();
  }
  Toggled.Raise(false);
}

void Dropdown::OnPointerClick(PointerEvent& event) {
  if (event.Button != PointerButton::Primary || !CanInteract()) return;
  if (_isOpen)
    Close();
  else
    Open();
}

// Whatever else is pressed closes it, and so does a page that is scrolled away with it, or a screen of another size.
void Dropdown::OnFrame() {
  if (!_isOpen) return;
  const auto selected = PointerInput::Selected();
  const auto own = GetRect()->WorldCorners();
  // More than its own height in either direction: a control 40 pixels high that opened at 300
  // closes its list below 260 or above 340.
  const bool hasMoved = std::abs(own[0].y - _openedAt) > own[1].y - own[0].y;
  // A selected entry keeps the list open only because it stands below this control in the tree. No
  // selection at all closes it.
  if (hasMoved || (selected != GetGameObject() && !(selected && selected->GetTransform()->IsBelow(GetTransform()))))
    Close();
}

void Dropdown::OnDisable() {
  Selectable::OnDisable();
  Close();
}

}  // namespace game
