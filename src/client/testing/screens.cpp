/*
 * Builds a list of named instructions, each leading straight to one screen, and walks through it
 * for tests. Building the list opens nothing: an instruction takes effect when it is handed to the
 * state switcher. Part of the list is fixed, and the rest depends on the profile, the
 * configuration and the features that want to show something just now. The names serve as keys, by
 * which the walk remembers across calls where it has been.
 */
#include "client/testing/screens.h"

#include "features/mastery/mastery_progression.h"
#include "features/reveals/map_states.h"
#include "features/skills/available_skills.h"
#include "features/skills/management.h"
#include "features/team_hub/maps/map_selection_popup.h"
#include "framework/locators/global_services.h"
#include "meta/rules/unit_skills.h"
#include "meta/server/meta_server.h"
#include "ui/routes/card_states.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/notification_request_state.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/settings_state.h"
#include "ui/routes/shop_states.h"

namespace game {

// The first three ids are handed on unchecked, so they have to be a card, a general and a skin
// that the configuration knows. The map serves for two screens, the new map and the new mode.
std::vector<std::pair<std::string, InstructionPtr>> Screens(const std::string& card, const std::string& general,
                                                            const std::string& skin, const std::string& map) {
  using protomodel::cards::Nation;
  using protomodel::requests::BattleMode;
  const auto services = GlobalServices::Get<Resolver>();
  std::vector<std::pair<std::string, InstructionPtr>> screens = {
      {"battles",
       GoTo<IBattleManagerState>(services, BattleManagerStatePayload::On(BattleManagerStatePayload::Tab::Battles))},
      {"bootcamp",
       GoTo<IBattleManagerState>(services, BattleManagerStatePayload::On(BattleManagerStatePayload::Tab::Bootcamp))},
      {"custom match", GoTo<ICustomMatchesHubState>(services, {BattleMode::CustomPvpMode2X2})},
      {"settings", GoTo<ISettingsState>(services, {SettingsMode::Meta})},
      {"troops", GoTo<IMetaCardsState>(services)},
      {"unit", GoTo<IUnitInfoState>(services, {.CardId = card})},
      {"skin of a unit", GoTo<IUnitInfoState>(services, {.CardId = card, .SkinId = skin})},
      {"general", GoTo<IGeneralInfoState>(services, {general})},
      {"skins", GoTo<ICustomizationPreviewState>(services, {.Rewards = {{skin, 0.5}}})},
      {"mastery", GoTo<IMasteryInfoState>(services)},
      {"nation", GoTo<INationInfoState>(services, Nation::USA)},
      {"nation level", GoTo<INationLevelUpState>(services, {Nation::USA, 1, 2})->IgnoreInHistory()},
      {"battle pass", GoTo<IBattlePassWindowState>(services, {})},
      {"price of the pass", GoTo<IBuyBattlePassState>(services, {})},
      {"rating road", GoTo<IRatingRewardState>(services, {.canShowGrowthFundPopup = true})},
      {"marathon", GoTo<INewbieMarathonState>(services)},
      {"daily rewards", GoTo<IDailyRewardState>(services)},
      {"rear support", GoTo<IRearSupportState>(services)},
      {"subscription", GoTo<IBuySubscriptionState>(services)},
      {"new unit", GoTo<INewUnitState>(services, {.CardId = card})},
      {"new skin", GoTo<INewUnitSkinState>(services, {.SkinId = skin})},
      {"new general", GoTo<INewGeneralState>(services, {.CardId = general})},
      {"mastery guide", GoTo<IMasteryOnboardingState>(services, {.CardId = card})},
      {"notifications", GoTo<INotificationEnableRequestState>(services, NotificationEnableRequestTrigger{})},
      {"mastery progression", GoTo<mastery::IMasteryProgressionState>(services, {card, 1})},
      {"map selection",
       GoTo<team_hub::MapSelectionController>(services, team_hub::MapSelectionPopupModel::For(BattleMode::PvpMode1X1))},
      {"new map", GoTo<reveals::INewMapState>(services, {map})},
      {"new mode", GoTo<reveals::INewGameModeState>(services, {map})->IgnoreInHistory()},
  };
  // This is null when the player lacks the card. A known card then gets no screen of available
  // skills, nor does one without an open slot, while a card that the configuration doesn't know
  // gets it all the same.
  const auto* const own = MetaServer::Profile()->inventory.OrEmpty().cards.Find(card);
  const auto& config = *MetaServer::Config();
  // The game never opens this screen for a card that the player lacks, or whose slots are all locked.
  if (!config.cards.Find(card) || (own && UnitSkills::OpenSlots(**own, config) > 0))
    screens.emplace_back("available skills", GoTo<skills::IAvailableSkillsState>(services, {.UnitCardId = card}));
  const auto keeper = services->Resolve<skills::UnitSkillViewModelKeeper>();
  // The keeper is filled for this card first, because the instruction takes the initialized card
  // from it. If that fails, the screen is left out.
  if (keeper->TryUpdateSkillViewModels(card))
    screens.emplace_back("skills", GoTo<skills::ISkillManagementState>(services, {keeper->InitializedCard(), keeper}));
  // A feature with nothing to show gives null and is left out. So the list can differ from one
  // call to the next.
  for (const auto& feature : services->ResolveAll<IPrioritizingFeature>())
    if (const auto popup = feature->TryGetStateMachineInstruction())
      screens.emplace_back("popup " + feature->FeatureName(),
                           feature->IgnoreInHistory() ? popup->IgnoreInHistory() : popup);
  using enum BattleMode;
  // The mode is part of the name, so that each hub counts as a place of its own in the walk.
  for (const auto mode : {AiMode1X1, PvpMode1X1, PvpMode2X2, CommunityTournaments, RankedMatches, WhatIf})
    screens.emplace_back(Format("hub {0}", mode), GoTo<ITeamHubState>(services, {mode}));
  using enum InGameEventsUIWindowMode;
  for (const auto mode : {Gacha, Draw, Other})
    screens.emplace_back(Format("events {0}", mode),
                         GoTo<IInGameEventsState>(services, {.GameEventsUIWindowMode = mode}));
  // Steps through the groups by their numbers, with both ends included. A group added between the
  // two is visited without a change here, as long as the numbers have no gaps.
  for (auto group = ShopGroup::SpecialOffers; group <= ShopGroup::Webshop;
       group = ShopGroup(static_cast<int>(group) + 1))
    screens.emplace_back(Format("shop {0}", group), GoTo<IShopState>(services, {.group = group}));
  return screens;
}

std::string GoToNextScreen(std::set<std::string>& visited) {
  // The list is made anew for each call, so that the instruction fits the present profile and
  // popups that have become due meanwhile are found.
  for (const auto& [name, instruction] : Screens("usa_tank", "usa_general_scout", "usa_tank_winter", "ThreeBridges")) {
    // The name is entered before the screen is opened. A screen that fails to open therefore
    // counts as visited, and the next call goes on to another.
    if (!visited.insert(name).second) continue;
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(instruction);
    return name;
  }
  return "";
}

}  // namespace game
