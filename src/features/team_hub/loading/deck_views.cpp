/*
 * Fills the cards of the versus screen from a player's battle profile. The container gives each
 * used slot the data of one card, and the card looks up its configuration and its portrait. Texts
 * and markers are set at once, while the pictures load as tasks that the container joins into a
 * single one for its caller. Missing data leads to an empty slot, a hidden card or an empty
 * picture, so that one bad entry does not hold up the rest.
 */
#include "features/team_hub/loading/deck_views.h"

#include <algorithm>
#include <cstdint>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/graphics/sprite.h"
#include "platform/tasks/combine.h"
#include "simulation/model/entity_tag.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/card_looks.h"
#include "ui/visual/skin_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::team_hub {
namespace {

const LoggerOf<UIBattleLoadingUnitCard> s_log;

Task<Ref<Sprite>> LoadPortrait(const std::string& cardId, const std::string& skinId, SideColour colour) {
  // The skin's own picture goes first. A card without a matching skin entry falls back to the
  // portrait of its squad.
  if (auto* const skin =
          VisualConfigProvider::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(cardId, skinId))
    return skin->LoadUnitIconSpriteAsync(cardId, colour);
  if (auto* const squad = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardId))
    return squad->LoadSquadPortrait(colour);
  s_log.Error("Card {0} resource is null", cardId);
  // A finished task with an empty sprite lets the joined loading of all cards go on.
  return FromResult(Ref<Sprite>());
}

}  // namespace

void UIBattleLoadingUnitCard::Visit(Fields& fields) {
  fields("_portraitImage", _portraitImage);
  fields("_unitInfoWidget", _unitInfoWidget);
  fields("_levelWidget", _levelWidget);
  fields("_tierWidget", _tierWidget);
  fields("_conquerorMarker", _conquerorMarker);
  fields("_rarityViews", _rarityViews);
  fields("_masteryWidget", _masteryWidget);
  fields("_tooltipButton", _tooltipButton, ".");
  fields("_teampointsLabel", _teampointsLabel, "");
  fields("_supplyLabel", _supplyLabel, "");
  fields("_skinBonuses", _skinBonuses, "");
  fields("_skillsWidget", _skillsWidget, "");
}

void UIBattleLoadingUnitCard::OnWake() {
  _tooltipButton->Clicked.Subscribe(this, &UIBattleLoadingUnitCard::ShowTooltip);
}

// Otherwise a tooltip opened from this card could outlast it on the screen.
void UIBattleLoadingUnitCard::OnDisable() { TooltipExtensions::HideTooltips(); }

Task<> UIBattleLoadingUnitCard::SetUp(std::string unitId, std::string skinId, int level, int subLevel, int masteryLevel,
                                      int skillsCount, SideColour colour) {
  const auto card = MetaServer::Config()->cards.Get(unitId).Hold();
  // The slot has shown the card just before, so an unknown ID hides it again here.
  SetVisible(this, card != nullptr);
  if (!card) {
    s_log.Error("Unknown card ID: {0}", unitId);
    return CompletedTask();
  }
  // Kept for ShowTooltip, which runs later, on a click.
  _unitId = unitId;
  _levelValue = level;
  _subLevelValue = subLevel;
  ApplyCardData(*card, masteryLevel, skillsCount);
  _levelWidget->Setup(level, subLevel, false, unitId);
  _unitInfoWidget->Setup(*card);
  if (_skinBonuses) _skinBonuses->SetSkin(skinId);
  return ShowWhenLoaded(_portraitImage, LoadPortrait(unitId, skinId, colour));
}

void UIBattleLoadingUnitCard::ApplyCardData(const protomodel::cards::CardConfig& card, int masteryLevel,
                                            int skillsCount) {
  // A card without combat parameters is read as an empty record instead of needing a check at each
  // use.
  const auto& combat = card.combatParameters.OrEmpty();
  _tierWidget->SetTier(combat.tier);
  _masteryWidget->SetLevel(masteryLevel);
  // This widget and the two labels below may be absent from a card's layout, as may _skinBonuses.
  // The other parts are used unchecked and have to be set.
  if (_skillsWidget) _skillsWidget->SetValue(skillsCount);
  if (_supplyLabel) SetText(_supplyLabel, combat.supplyCost);
  if (_teampointsLabel) SetText(_teampointsLabel, combat.teamPointCost);
  // The tags are single bits in one number. If the tag's bit were 4, tags of 6 would show the
  // marker and tags of 3 would not.
  SetVisible(_conquerorMarker, (card.visibleTags & static_cast<std::int64_t>(simulation::EntityTag::Conqueror)) != 0);
  for (const auto& view : _rarityViews) view->Setup(card.rarity);
}

void UIBattleLoadingUnitCard::ShowTooltip() {
  // The ID is empty until SetUp has found a card, and then there is nothing to show.
  if (!_unitId.empty())
    TooltipExtensions::ShowCardTooltip(_unitId, _levelValue, _subLevelValue, GetTransform()->Position());
}

void UIBattleLoadingUnitCardSlot::Visit(Fields& fields) {
  fields("_card", _card);
  fields("_emptyStateObj", _emptyStateObj);
}

void UIBattleLoadingUnitCardSlot::SetState(bool isEmpty) {
  SetVisible(_emptyStateObj, isEmpty);
  SetVisible(_card, !isEmpty);
}

void UIBattleLoadingGeneralCard::Visit(Fields& fields) {
  fields("_portraitImage", _portraitImage);
  fields("_levelLabel", _levelLabel);
}

Task<> UIBattleLoadingGeneralCard::Setup(std::string id, int level) {
  // Levels below 1 are shown as 1, so 0 becomes 1 while 7 stays 7.
  SetText(_levelLabel, std::max(level, 1));
  // An empty id is not looked up. Like an id without settings, it ends in an empty sprite.
  auto* const look = id.empty() ? nullptr : VisualConfigProvider::GeneralResourcesConfig().GetGeneralSettings(id);
  return ShowWhenLoaded(_portraitImage, look ? look->LoadIcon() : FromResult(Ref<Sprite>()));
}

void VersusScreenUnitContainer::Visit(Fields& fields) {
  fields("_slots", _slots);
  fields("_generalCard", _generalCard);
}

Task<> VersusScreenUnitContainer::Setup(const battle::IBattleProfileData& profile, SideColour colour) {
  // The loop below reads several lists at the same index as the cards, so an inconsistent profile
  // counts as having none. Its general is still set up.
  const auto count = profile.IsConsistent() ? profile.cards.size() : 0;
  if (count > _slots.size())
    LoggerOf<VersusScreenUnitContainer>().Warning("There are more items than slots! Cards count: {0}, slots count: {1}",
                                                  count, _slots.size());

  std::vector loads{_generalCard->Setup(profile.generalId, profile.generalLevel)};
  for (std::size_t i = 0; i < _slots.size(); ++i) {
    // With 5 cards and 8 slots, slots 0 to 4 are filled and 5 to 7 marked empty. With 10 cards the
    // last two are left out after the warning. The state comes before SetUp, which may hide the
    // card again.
    _slots[i]->SetState(i >= count);
    if (i < count)
      loads.push_back(_slots[i]->Card()->SetUp(profile.cards[i], profile.skins[i], profile.cardLevels[i],
                                               profile.cardSubLevels[i], profile.cardMasteryLevels[i],
                                               static_cast<int>(profile.cardSkills[i].size()), colour));
  }
  return WhenAll(std::move(loads));
}

}  // namespace game::team_hub
