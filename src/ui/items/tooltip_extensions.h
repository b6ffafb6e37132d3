// Functions by which screens open the usual tooltips. The position is that of the element that asks.
//
//   TooltipExtensions::ShowSimpleTooltip({.title = title, .description = text}, GetTransform()->Position());
//
// Unless a caller says otherwise, a tooltip comes at once and goes with the next touch. Nothing happens while there is
// no tooltip system.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "meta/items/item.h"
#include "platform/ui/pointer.h"
#include "ui/tooltips/tooltip_models.h"

namespace game {

class TooltipExtensions {
 public:
  // Further texts of an item's tooltip.
  struct ItemExtras {
    std::optional<double> chance;
    std::string requireText;
    std::string warnText;
    std::function<void()> onShowDetailsClicked;  // skins always lead to their preview instead
  };

  // The family that suits the item.
  static void ShowTooltip(const Item& item, const Vector3& position, ItemExtras extras);
  static void ShowBattlePassTooltip(const Item& item, const Vector3& position, bool withBattlePassText);

  static void ShowCardTooltip(const Item& item, const Vector3& position, std::optional<double> chance);
  static void ShowCardTooltip(const std::string& id, int level, int sublevel, const Vector3& position);
  static void ShowCardTooltip(const std::string& id, const Vector3& position) { Show<CardTooltip>(Card(id), position); }
  static void ShowSimpleTooltip(SimpleTooltipValues values, const Vector3& position, bool enableRaycasts = true,
                                bool withDelay = false);
  static void ShowBattlePassTooltip(BattlePassTooltipValues values, const Vector3& position);
  static void ShowOneLineFlexibleTooltip(OneLineFlexibleTooltipValues values, const Vector3& position);
  static void ShowMasteryParameterTooltip(const MasteryParameterTooltipValues& values, const Vector3& position);

  // Any family: Show<LeagueInfoTooltip>(LeagueInfoTooltipValues{id}, position).
  template <class TPresenter, class TValues>
  static void Show(TValues values, const Vector3& position, bool enableRaycast = true, bool withDelay = false) {
    const auto system = System();
    const auto model = system ? system->TryGetModel<TooltipModel<TValues>>() : nullptr;
    if (!model) return;
    static_cast<TValues&>(*model) = std::move(values);
    system->TryShow<TPresenter>(model, CurrentConfig(), position, enableRaycast, withDelay).Forget();
  }
  static void HideTooltips();

  // A card as it is won, whatever levels the player's own has.
  static CardTooltipValues Card(const std::string& id) { return {.id = id, .level = 1, .sublevel = 1}; }

  // A lootbox's title and description, and the way to its contents where it has a preview.
  static SimpleTooltipValues GetLootboxData(const Item& item);
  // Both close the tooltips.
  static void ShowLootboxItems(const std::string& lootboxId);
  static void ShowSkinPreview(const std::string& itemId, std::optional<double> chance);

 private:
  static std::shared_ptr<ITooltipSystem> System();
  static std::shared_ptr<const protomodel::config::Config> CurrentConfig();
};

// A click on its object opens a simple tooltip.
class SimpleTooltipActivator final : public Component, public Implements<IPointerClickHandler> {
 public:
  void Init(std::string title, std::string description, bool requiresLocalization,
            std::function<void()> onClick = nullptr);
  void OnPointerClick(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 private:
  bool _requiresLocalization = false;  // the texts are terms
  std::string _title;
  std::string _description;
  float _containerWidth = 0;  // 0 for the view's own
  std::function<void()> _onClick;
};

class OneLineFlexibleTooltipActivator final : public Component, public Implements<IPointerClickHandler> {
 public:
  void Init(std::string text, bool requiresLocalization, std::function<void()> onClick = nullptr);
  void OnPointerClick(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 private:
  bool _requiresLocalization = false;
  std::string _text;
  float _maxContainerWidth = 0;  // 0 for the view's own
  std::optional<HorizontalAlignment> _alignmentOptions;
  Color _color{0, 0, 0, 0};  // as it stands here, the view's own
  std::function<void()> _onClick;
};

}  // namespace game
