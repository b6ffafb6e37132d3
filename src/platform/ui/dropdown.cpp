#include "platform/ui/dropdown.h"

#include <algorithm>
#include <utility>

#include "platform/core/fields.h"
#include "platform/scene/template.h"
#include "platform/ui/canvas.h"

namespace game {
namespace {

class Choice final : public Component, public Implements<IPointerClickHandler> {
 public:
  Choice(Ref<Dropdown> dropdown, int value) : _dropdown(dropdown), _value(value) {}

  void OnPointerClick(PointerEvent& event) override {
    if (event.Button != PointerButton::Primary || !_dropdown) return;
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
  fields("options", _options);
  fields("value", _value);
}

void Dropdown::OnWake() {
  Selectable::OnWake();
  if (_list) _list->GetGameObject()->SetActive(false);
  if (_entry) _entry->GetGameObject()->SetActive(false);
  SetValueSilently(_value);
}

void Dropdown::SetParts(Ref<Label> label, Ref<RectTransform> list, Ref<Button> entry) {
  _label = label;
  _list = list;
  _entry = entry;
}

void Dropdown::SetOptions(std::vector<std::string> options) {
  Close();
  _options = std::move(options);
  SetValueSilently(_value);
}

void Dropdown::SetValue(int value) {
  const auto before = _value;
  SetValueSilently(value);
  if (_value != before) ValueChanged.Raise(_value);
}

void Dropdown::SetValueSilently(int value) {
  _value = std::clamp(value, 0, std::max(0, static_cast<int>(_options.size()) - 1));
  if (_label) _label->SetText(_options.empty() ? "" : _options[static_cast<std::size_t>(_value)]);
}

void Dropdown::Open() {
  if (_isOpen || !_list || !_entry || _options.empty()) return;
  _isOpen = true;
  for (int i = 0; i < static_cast<int>(_options.size()); ++i) {
    const auto entry = Instantiate(_entry, _entry->GetTransform()->Parent());
    if (const auto label = entry->GetComponentInChildren<Label>(true))
      label->SetText(_options[static_cast<std::size_t>(i)]);
    entry->GetGameObject()->SetActive(true);
    entry->GetGameObject()->AddComponent<Choice>(Ref(this), i);
    _entries.push_back(entry);
  }
  const auto object = _list->GetGameObject();
  (object->GetComponent<Canvas>() ? object->GetComponent<Canvas>() : object->AddComponent<Canvas>())->SetOnTop(true);
  object->SetActive(true);
  Toggled.Raise(true);
}

void Dropdown::Close() {
  if (!std::exchange(_isOpen, false)) return;
  for (const auto& entry : std::exchange(_entries, {}))
    if (entry) Destroy(entry->GetGameObject());
  if (_list) _list->GetGameObject()->SetActive(false);
  Toggled.Raise(false);
}

void Dropdown::OnPointerClick(PointerEvent& event) {
  if (event.Button != PointerButton::Primary || !CanInteract()) return;
  if (_isOpen)
    Close();
  else
    Open();
}

// Whatever else is pressed closes it.
void Dropdown::OnFrame() {
  if (!_isOpen) return;
  const auto selected = PointerInput::Selected();
  if (selected != GetGameObject() && !(selected && selected->GetTransform()->IsBelow(GetTransform()))) Close();
}

void Dropdown::OnDisable() {
  Selectable::OnDisable();
  Close();
}

}  // namespace game
