/*
 * Opens tooltips for items, cards and plain texts. The item functions choose a family and gather
 * texts and a details callback; the rest wrap Show from the header, which fills the system's model
 * for the value type and asks for the presenter. Details callbacks close the tooltips before they
 * open another screen. The two activators at the end do the same from a click, with texts they
 * hold themselves.
 */
#include "ui/items/tooltip_extensions.h"

#include <utility>

#include "framework/locators/find_service.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "ui/items/higher_services.h"
#include "ui/items/item_facts.h"
#include "ui/items/reward_details.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/visual/item_looks.h"

namespace game {
namespace {

// An item's texts, with the way to details that the item has by itself.
SimpleTooltipValues Describe(const Item& item, std::optional<double> chance) {
  // Lootboxes bring their own callback, to their contents, so they leave before the general texts
  // are looked up.
  if (item.As<LootboxItem>()) return TooltipExtensions::GetLootboxData(item);
  auto [title, description] = VisualConfigUtils::GetTitleAndDescription(item);
  SimpleTooltipValues values{std::move(title), std::move(description)};
  if (item.As<UnitSkinItem>())
    values.itemsPreviewCallback = [id = item.Id, chance] { TooltipExtensions::ShowSkinPreview(id, chance); };
  return values;
}

// Zero and negative widths mean that none was set: 0 becomes nullopt and leaves the width to the
// view, while 320 is passed on as 320.
std::optional<float> WidthOrDefault(float width) { return width > 0 ? std::optional(width) : std::nullopt; }

}  // namespace

// The result may be null, so Show and HideTooltips both test it before use.
std::shared_ptr<ITooltipSystem> TooltipExtensions::System() { return FindService<ITooltipSystem>(); }
std::shared_ptr<const protomodel::config::Config> TooltipExtensions::CurrentConfig() { return MetaServer::Config(); }

void TooltipExtensions::ShowTooltip(const Item& item, const Vector3& position, ItemExtras extras) {
  // Card shards use the card family, which takes only the chance from the extras; the require and
  // warn texts and the callback are dropped.
  if (item.As<CardShardItem>()) return ShowCardTooltip(item, position, extras.chance);
  auto values = Describe(item, extras.chance);
  values.chance = extras.chance;
  values.requireText = std::move(extras.requireText);
  values.warnText = std::move(extras.warnText);
  // A caller's callback replaces the one from Describe, for instance a lootbox's way to its
  // contents. Skins are excepted and keep their preview.
  if (extras.onShowDetailsClicked && !item.As<UnitSkinItem>())
    values.itemsPreviewCallback = std::move(extras.onShowDetailsClicked);
  // Some kinds of items have no texts, and an empty tooltip would only swallow the next tap.
  const bool saysAnything =
      values.chance || HasValue(values.title + values.description + values.requireText + values.warnText);
  if (saysAnything) ShowSimpleTooltip(std::move(values), position);
}

void TooltipExtensions::ShowBattlePassTooltip(const Item& item, const Vector3& position, bool withBattlePassText) {
  if (item.As<CardShardItem>()) return ShowCardTooltip(item, position, std::nullopt);
  auto values = Describe(item, std::nullopt);
  // With the battle pass text there is something to read even for an item without texts, so only
  // the other case stops here.
  if (!withBattlePassText && !HasValue(values.title + values.description)) return;
  if (item.As<JokerItem>())
    values.itemsPreviewCallback = New<JokerRewardCardConfigurator>(System())->GetShowDetailsCallback({});
  ShowBattlePassTooltip({.title = std::move(values.title),
                         .description = std::move(values.description),
                         .needBattlePass = withBattlePassText,
                         .itemsPreviewCallback = std::move(values.itemsPreviewCallback)},
                        position);
}

void TooltipExtensions::ShowCardTooltip(const Item& item, const Vector3& position, std::optional<double> chance) {
  // The item gives only the id; Card fills in level 1 and sublevel 1, and the chance is added to
  // that.
  auto values = Card(item.Id);
  values.chance = chance;
  Show<CardTooltip>(std::move(values), position);
}

void TooltipExtensions::ShowCardTooltip(const std::string& id, int level, int sublevel, const Vector3& position) {
  Show<CardTooltip>(CardTooltipValues{id, level, sublevel}, position);
}

void TooltipExtensions::ShowSimpleTooltip(SimpleTooltipValues values, const Vector3& position, bool enableRaycasts,
                                          bool withDelay) {
  // The only wrapper that passes on the raycast and delay flags; the others keep the defaults of
  // Show.
  Show<SimpleTooltip>(std::move(values), position, enableRaycasts, withDelay);
}

void TooltipExtensions::ShowBattlePassTooltip(BattlePassTooltipValues values, const Vector3& position) {
  Show<BattlePassTooltip>(std::move(values), position);
}

void TooltipExtensions::ShowOneLineFlexibleTooltip(OneLineFlexibleTooltipValues values, const Vector3& position) {
  Show<OneLineFlexibleTooltip>(std::move(values), position);
}

void TooltipExtensions::ShowMasteryParameterTooltip(const MasteryParameterTooltipValues& values,
                                                    const Vector3& position) {
  // The type of the values selects the model that Show looks up, so each family needs its own
  // value type, while the presenter is named explicitly.
  Show<MasteryParameterTooltipPresenter>(values, position);
}

void TooltipExtensions::HideTooltips() {
  if (const auto system = System()) system->HideTooltips();
}

SimpleTooltipValues TooltipExtensions::GetLootboxData(const Item& item) {
  auto [title, description] =
      IsCoinsLootbox(item) ? VisualConfigUtils::GetCurrencyLocalizedStrings(protomodel::common::CurrencyId::Coins)
                           : VisualConfigUtils::GetTitleAndDescription(item);
  SimpleTooltipValues values{std::move(title), std::move(description)};
  // The callback ends in ILootboxContentsWindow::Open, so it is offered only when the item has a
  // preview and that window can be found.
  if (HasItemsForPreview(item) && FindService<ILootboxContentsWindow>())
    values.itemsPreviewCallback = [id = item.Id] { ShowLootboxItems(id); };
  return values;
}

void TooltipExtensions::ShowLootboxItems(const std::string& lootboxId) {
  // The tooltip whose button led here would otherwise stay open over the contents.
  HideTooltips();
  GlobalServices::Get<ILootboxContentsWindow>()->Open(lootboxId);
}

void TooltipExtensions::ShowSkinPreview(const std::string& itemId, std::optional<double> chance) {
  HideTooltips();
  // The preview takes a list of skins with their chances; here it has a single entry.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToCustomizationPreview({{itemId, chance}});
}

void SimpleTooltipActivator::Visit(Fields& fields) {
  fields("_requiresLocalization", _requiresLocalization);
  fields("_title", _title);
  fields("_description", _description);
  fields("_containerWidth", _containerWidth);
}

void SimpleTooltipActivator::Init(std::string title, std::string description, bool requiresLocalization,
                                  std::function<void()> onClick) {
  _title = std::move(title);
  _description = std::move(description);
  _requiresLocalization = requiresLocalization;
  _onClick = std::move(onClick);
}

void SimpleTooltipActivator::OnPointerClick(PointerEvent& /*event*/) {
  // Translation happens on each click and the fields keep the terms, so Init may be given terms
  // long before they are shown.
  TooltipExtensions::ShowSimpleTooltip({.title = _requiresLocalization ? Translate(_title) : _title,
                                        .description = _requiresLocalization ? Translate(_description) : _description,
                                        .containerWidth = WidthOrDefault(_containerWidth)},
                                       GetTransform()->Position());
  // Runs after the tooltip has been requested, whether or not one could be shown.
  if (_onClick) _onClick();
}

void OneLineFlexibleTooltipActivator::Visit(Fields& fields) {
  fields("_requiresLocalization", _requiresLocalization);
  fields("_text", _text);
  fields("_maxContainerWidth", _maxContainerWidth);
  fields("_alignmentOptions", _alignmentOptions);
  fields("_color", _color);
}

void OneLineFlexibleTooltipActivator::Init(std::string text, bool requiresLocalization, std::function<void()> onClick) {
  _text = std::move(text);
  _requiresLocalization = requiresLocalization;
  _onClick = std::move(onClick);
}

void OneLineFlexibleTooltipActivator::OnPointerClick(PointerEvent& /*event*/) {
  TooltipExtensions::ShowOneLineFlexibleTooltip(
      {.text = _requiresLocalization ? Translate(_text) : _text,
       .textColor = _color == Color{0, 0, 0, 0} ? std::nullopt : std::optional(_color),
       .maxContainerWidth = WidthOrDefault(_maxContainerWidth),
       .textAlignmentOptions = _alignmentOptions},
      GetTransform()->Position());
  if (_onClick) _onClick();
}

}  // namespace game
