/*
 * Adds a repair button and a choice between two faces to the plate's base. Derived plates call
 * ShowFace when the selection may have changed, as nothing here listens for that. A click on the
 * button becomes a repair command for the plate's view.
 */
#pragma once

#include <vector>

#include "battle/input/input_controller.h"
#include "battle/plates/ui_base_shield_item.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "ui/widgets/button.h"

namespace game::plates {

// A plate over what can be selected and repaired. The player's own plates have a second face for while it is selected.
template <class TView, class TFace>
class SelectableShieldItem : public UIBaseShieldItem<TView> {
 public:
  void CleanUp() override {
    for (const auto& face : Faces()) face->CleanUp();
    UIBaseShieldItem<TView>::CleanUp();
  }

  void Visit(Fields& fields) override {
    UIBaseShieldItem<TView>::Visit(fields);
    fields("_healButton", _healButton, "");
    fields("_healSupportRightClick", _healSupportRightClick);
    fields("_default", _default);
    fields("_selectable", _selectable);
    fields("_selected", _selected, "");
  }

 protected:
  void OnWake() override {
    // The button is optional, and a plate without one offers no repair.
    if (!_healButton) return;
    _healButton->Clicked.Subscribe(this, &SelectableShieldItem::Heal);
    if (_healSupportRightClick) _healButton->RightClicked.Subscribe(this, &SelectableShieldItem::Heal);
  }

  // Without _selectable the second face is never touched, so it may stay unset.
  std::vector<Ref<TFace>> Faces() const {
    return _selectable ? std::vector{_default, _selected} : std::vector{_default};
  }
  // Asks which face is active, not whether the view is selected, so it lags behind until ShowFace
  // has run.
  Ref<TFace> ShownFace() const { return _selectable && _selected->IsActiveAndEnabled() ? _selected : _default; }
  // Needs a View when there are two faces. Passing false hides both.
  void ShowFace(bool isSelectable = true) const {
    if (!_selectable) return;
    game::SetVisible(_default, isSelectable && !this->View->IsSelected());
    game::SetVisible(_selected, isSelectable && this->View->IsSelected());
  }

  Ref<UIButton> _healButton;

 private:
  void Heal() {
    if (const auto input = this->Input(); input && this->View)
      input->ExecuteCommand(input::RepairUnitInputCommand{this->View});
  }

  bool _healSupportRightClick = false;
  Ref<TFace> _default;
  bool _selectable = false;
  Ref<TFace> _selected;
};

}  // namespace game::plates
