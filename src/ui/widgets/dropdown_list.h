// Lists of options that open below a button.
//
//   struct SortOption { ... bool operator==(const SortOption&) const = default; };
//   class SortDropdown final : public DropdownComponent<SortOption> {};
//   _sort->Initialize({.CurrentOption = byRarity, .ItemModels = {{byRarity, "Rarity"}, {byLevel, "Level"}}}, onSorted);
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"
#include "ui/widgets/button.h"

namespace game {

template <class TOption>
struct DropdownItemModel {
  TOption Option{};
  std::string Text;
  Ref<Sprite> Icon;  // where the template shows one
  bool operator==(const DropdownItemModel&) const = default;
};

template <class TOption>
struct DropdownModel {
  TOption CurrentOption{};  // an empty one stands for the first
  std::vector<DropdownItemModel<TOption>> ItemModels;
};

// One entry as it is seen.
class DropdownItem final : public Component {
 public:
  void Initialize(const std::string& text, Ref<Sprite> icon, std::function<void()> onClick);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick() { _onClick(); }

  Ref<UIButton> _button;
  Ref<Label> _text;
  Ref<Image> _icon;
  std::function<void()> _onClick;
};

class DropdownItemPool final : public BaseLocalPool<DropdownItem> {};

namespace detail {

// What dropdowns do whatever their options are.
class DropdownList : public Component {
 public:
  Event<> OnShowDropdownClicked;

  void HideDropdown();
  void Uninitialize();  // gives the entries back to their pool

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  bool Accepts(std::size_t itemCount) const;
  void AddItem(std::size_t place, const std::string& text, Ref<Sprite> icon, std::function<void()> onClick);
  void ShowCurrent(const std::string& text) { _currentOptionText->SetText(text); }

 private:
  void ShowDropdown();

  Ref<DropdownItemPool> _itemPool;
  Ref<Transform> _itemListContainer;
  Ref<UIButton> _dropdownButton;
  Ref<Label> _currentOptionText;
  std::vector<Ref<DropdownItem>> _items;
};

}  // namespace detail

// An option is any value that can be compared; what it is by default stands for none.
template <class TOption>
class DropdownComponent : public detail::DropdownList {
 public:
  using Model = DropdownModel<TOption>;
  // Is started before the chosen option becomes the current one; nobody waits for it.
  using OnItemSelected = std::function<Task<>(TOption)>;

  const TOption& CurrentOption() const { return _currentOption; }

  void Initialize(Model dropdownModel, OnItemSelected onItemSelected) {
    Uninitialize();
    _model = std::move(dropdownModel);
    _onItemSelected = std::move(onItemSelected);
    const auto& items = _model.ItemModels;
    if (!Accepts(items.size())) return;
    for (std::size_t i = 0; i < items.size(); ++i)
      if (items[i] != DropdownItemModel<TOption>())
        AddItem(i, items[i].Text, items[i].Icon, [this, option = items[i].Option] { Choose(option); });
    SetOption(_model.CurrentOption);
  }

 private:
  void Choose(TOption option) {  // by value: the handler may set another model
    if (_onItemSelected) _onItemSelected(option).Forget();
    SetOption(option);
  }

  void SetOption(const TOption& option) {
    const auto& items = _model.ItemModels;
    const bool isEmpty = option == TOption();
    const auto found = isEmpty ? items.begin() : std::ranges::find(items, option, &DropdownItemModel<TOption>::Option);
    if (found == items.end()) return;
    _currentOption = found->Option;
    ShowCurrent(found->Text);
    if (!isEmpty) HideDropdown();
  }

  Model _model;
  OnItemSelected _onItemSelected;
  TOption _currentOption{};
};

}  // namespace game
