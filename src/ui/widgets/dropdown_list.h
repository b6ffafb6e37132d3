// Lists of options that open below a button.
//
//   struct SortOption { ... bool operator==(const SortOption&) const = default; };
//   class SortDropdown final : public ItemDropdownComponent<SortOption> {};
//   _sort->Initialize({.CurrentOption = byRarity, .ItemModels = {{byRarity, "Rarity"}, {byLevel, "Level"}}}, onSorted);
//
// An option is any value that can be compared; what it is by default stands for none.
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
  bool operator==(const DropdownItemModel&) const = default;
};

// Sprites count by their names. A model without one equals no other, so it is never the empty one.
template <class TOption>
struct DropdownItemWithSpriteModel {
  TOption Option{};
  std::string Text;
  Ref<game::Sprite> Sprite;
  bool operator==(const DropdownItemWithSpriteModel& other) const {
    return Option == other.Option && Text == other.Text && Sprite && other.Sprite &&
           Sprite->Name() == other.Sprite->Name();
  }
};

template <class TItemModel>
struct DropdownModel {
  decltype(TItemModel::Option) CurrentOption{};  // an empty one stands for the first
  std::vector<TItemModel> ItemModels;            // empty ones aren't shown
};

// One entry as it is seen.
class DropdownItemBase : public Component {
 public:
  void SetOnClick(std::function<void()> onClick) { _onClick = std::move(onClick); }
  void SetChosen(bool isChosen);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();

  Ref<UIButton> _button;
  Ref<GameObject> _chosen;  // shows that it is the current one
  std::function<void()> _onClick;
};

class DropdownItem : public DropdownItemBase {
 public:
  void Initialize(const auto& model) { _text->SetText(model.Text); }
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _text;
};

class DropdownItemWithSprite : public DropdownItem {
 public:
  void Initialize(const auto& model) {
    _icon->SetSprite(model.Sprite);
    DropdownItem::Initialize(model);
  }
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
};

class DropdownItemPool : public BaseLocalPool<DropdownItem> {};
class DropdownItemWithSpritePool : public BaseLocalPool<DropdownItemWithSprite> {};

namespace detail {

// The base of dropdowns, whatever their options are.
class DropdownList : public Component {
 public:
  Event<> OnShowDropdownClicked;

  void HideDropdown();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override { HideDropdown(); }
  bool Accepts(std::size_t itemCount) const;
  Ref<Transform> List() const { return _itemListContainer; }
  void ShowCurrent(const std::string& text) { _currentOptionText->SetText(text); }

 private:
  void ShowDropdown();

  Ref<Transform> _itemListContainer;
  Ref<UIButton> _dropdownButton;
  Ref<Label> _currentOptionText;
};

}  // namespace detail

template <class TItemModel, class TItem, class TItemPool>
class DropdownComponentBase : public detail::DropdownList {
 public:
  using Option = decltype(TItemModel::Option);
  // Is started before the chosen option becomes the current one, and isn't awaited.
  using OnItemSelected = std::function<Task<>(Option)>;

  const Option& CurrentOption() const { return _currentOption; }

  void Initialize(DropdownModel<TItemModel> dropdownModel, OnItemSelected onItemSelected) {
    Uninitialize();
    _model = std::move(dropdownModel);
    _onItemSelected = std::move(onItemSelected);
    if (!Accepts(_model.ItemModels.size())) return;
    for (const auto& entry : _model.ItemModels) {
      if (entry == TItemModel()) continue;
      const auto item = _itemPool->GetOrCreate(List(), static_cast<int>(_items.size()));
      _items.emplace_back(entry.Option, item);
      item->SetOnClick([this, option = entry.Option] { Choose(option); });
      item->Initialize(entry);
    }
    SetOption(_model.CurrentOption);
  }

  // Gives the entries back to their pool.
  void Uninitialize() {
    for (const auto& [option, item] : std::exchange(_items, {}))
      if (item) _itemPool->Release(item);
  }

  void Visit(Fields& fields) override {
    DropdownList::Visit(fields);
    fields("_itemPool", _itemPool);
  }

 private:
  void Choose(const Option& option) {
    if (_onItemSelected) Start([handler = _onItemSelected, option] { return handler(option); }).Forget();
    SetOption(option);
  }

  void SetOption(const Option& option) {
    const auto& entries = _model.ItemModels;
    const bool isEmpty = option == Option();
    const auto found = isEmpty ? entries.begin() : std::ranges::find(entries, option, &TItemModel::Option);
    if (found == entries.end()) return;
    _currentOption = found->Option;
    ShowCurrent(found->Text);
    for (const auto& [itsOption, item] : _items) item->SetChosen(itsOption == _currentOption);
    if (!isEmpty) HideDropdown();
  }

  Ref<TItemPool> _itemPool;
  std::vector<std::pair<Option, Ref<TItem>>> _items;
  DropdownModel<TItemModel> _model;
  OnItemSelected _onItemSelected;
  Option _currentOption{};
};

template <class TOption>
using ItemDropdownComponentModel = DropdownModel<DropdownItemModel<TOption>>;
template <class TOption>
using ItemDropdownComponent = DropdownComponentBase<DropdownItemModel<TOption>, DropdownItem, DropdownItemPool>;

// The current option shows its text alone.
template <class TOption>
using ItemWithSpriteDropdownComponentModel = DropdownModel<DropdownItemWithSpriteModel<TOption>>;
template <class TOption>
using ItemWithSpriteDropdownComponent =
    DropdownComponentBase<DropdownItemWithSpriteModel<TOption>, DropdownItemWithSprite, DropdownItemWithSpritePool>;

}  // namespace game
