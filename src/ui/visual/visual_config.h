// The look of everything that the game knows by an id: the asset "VisualConfig", with a part for each kind of thing.
//
//   const auto& look = VisualConfigProvider::TagResourcesConfig().GetResource(tag);
#pragma once

#include <memory>
#include <utility>

#include "framework/assets/asset_provider.h"
#include "services/app/taptic_config.h"
#include "ui/visual/building_looks.h"
#include "ui/visual/card_looks.h"
#include "ui/visual/general_looks.h"
#include "ui/visual/map_looks.h"
#include "ui/visual/rarity_looks.h"
#include "ui/visual/reward_looks.h"
#include "ui/visual/screen_settings.h"
#include "ui/visual/shop_looks.h"
#include "ui/visual/skill_looks.h"
#include "ui/visual/skin_looks.h"

namespace game {

// A part that is missing, and any before the start-up has loaded them, raises a MissingReferenceException.
class VisualConfigProvider {
 public:
  // Follows the reference that Initialize sets. Calls before that step has finished find it null.
  static VisualConfigProvider& Instance();
  // The accessors return auto&, which keeps the parts non-const, so callers can use lookups that
  // aren't const methods. The reference leads to the shared part: a change made through it is seen
  // by every other user. LoadSquadPicture searches this part for the portrait of a skin that has
  // no sprite of its own.
  static auto& SquadResourcesConfig() { return *Instance()._squadResourcesConfig; }
  static auto& BuildingResourcesConfig() { return *Instance()._buildingResourcesConfig; }
  // Looks of maps by map id. The sets of scene skins are in MapsVisualConfig instead.
  static auto& MapResourcesConfig() { return *Instance()._mapResourcesConfig; }
  static auto& RewardResourcesConfig() { return *Instance()._rewardResourcesConfig; }
  static auto& NationResourcesConfig() { return *Instance()._nationResourcesConfig; }
  static auto& TierResourcesConfig() { return *Instance()._tierResourcesConfig; }
  static auto& RarityResourcesConfig() { return *Instance()._rarityResourcesConfig; }
  static auto& CardSubLevelResourcesConfig() { return *Instance()._cardSubLevelResourcesConfig; }
  static auto& TagResourcesConfig() { return *Instance()._tagResourcesConfig; }
  static auto& LootBoxRewardVisualConfig() { return *Instance()._lootBoxRewardVisualConfig; }
  // The accessor has a plural name, but the type and the field say GeneralResourceConfig.
  static auto& GeneralResourcesConfig() { return *Instance()._generalResourceConfig; }
  // Holds the skills of generals; those of squads are in SquadSkillResourceConfig, which has the
  // same type. An id looked up in the wrong one compiles and fails only at run time.
  static auto& SkillResourcesConfig() { return *Instance()._skillResourceConfig; }
  static auto& LeagueResourcesConfig() { return *Instance()._leagueResourcesConfig; }
  // GetSetting returns a band by value, so changing the result leaves the configuration as it was.
  static auto& DebuffEconomyResourceConfig() { return *Instance()._debuffEconomyResourceConfig; }
  static auto& PollResourcesConfig() { return *Instance()._pollResourcesConfig; }
  static auto& TapticConfig() { return *Instance()._tapticConfig; }
  static auto& ShopItemResourceConfig() { return *Instance()._shopItemResourceConfig; }
  static auto& BotVisualConfig() { return *Instance()._botVisualConfig; }
  // Names and icons of skins, searched by card and then by skin. The models are in
  // UnitSkinsConfig.
  static auto& CustomizationCardVisualConfig() { return *Instance()._customizationCardVisualConfig; }
  static auto& CustomizationCategoryVisualConfig() { return *Instance()._customizationCategoryVisualConfig; }
  static auto& DailyQuestResourcesConfig() { return *Instance()._dailyQuestResourcesConfig; }
  static auto& NotificationVisualConfig() { return *Instance()._notificationVisualConfig; }
  static auto& CardTypeResourcesConfig() { return *Instance()._cardTypeResourcesConfig; }
  static auto& CommonVisualConfig() { return *Instance()._commonVisualConfig; }
  static auto& ShopVisualConfig() { return *Instance()._shopVisualConfig; }
  static auto& BattlePassVisualConfig() { return *Instance()._battlePassVisualConfig; }
  // The map helper's callbacks call this anew for each request, so they hold no pointer to the
  // part themselves.
  static auto& MapsVisualConfig() { return *Instance()._mapsVisualConfig; }
  static auto& LobbyVisualConfig() { return *Instance()._lobbyVisualConfig; }
  static auto& SocialVisualConfig() { return *Instance()._socialVisualConfig; }
  static auto& BuffEffectResourcesConfig() { return *Instance()._buffEffectResourcesConfig; }
  // Validate accepts a configuration without this part and logs nothing, so a call here can raise
  // the exception although the check succeeded.
  static auto& GrowthFundVisualConfig() { return *Instance()._growthFundVisualConfig; }
  static auto& TooltipConfig() { return *Instance()._tooltipConfig; }
  // Returns the MasteryVisualConfig part; only the accessor has the shorter name.
  static auto& MasteryConfig() { return *Instance()._masteryVisualConfig; }
  // FormatUnitParameter takes its format string from here and writes the bare number for a
  // parameter without an entry.
  static auto& UnitParameterVisualConfig() { return *Instance()._unitParameterVisualConfig; }
  static auto& RateUsConfig() { return *Instance()._rateUsConfig; }
  static auto& ProgressionViewVisualConfig() { return *Instance()._progressionViewVisualConfig; }
  static auto& TutorialFinishedWindowVisualConfig() { return *Instance()._tutorialFinishedWindowVisualConfig; }
  static auto& SocialInteractionVisualConfig() { return *Instance()._socialInteractionVisualConfig; }
  static auto& PlayerStatisticsWindowVisualConfig() { return *Instance()._playerStatisticsWindowVisualConfig; }
  static auto& SquadSkillResourceConfig() { return *Instance()._squadSkillResourceConfig; }
  static auto& JokersVisualConfig() { return *Instance()._jokersVisualConfig; }
  // TryGetSkin tries the skin's key first and then the card's, so callers pass both.
  static auto& UnitSkinsConfig() { return *Instance()._unitSkinsConfig; }
  static auto& TriggersVisualConfig() { return *Instance()._triggersVisualConfig; }

  // Static because it needs only the types and no loaded configuration. It builds an empty
  // provider for this, so the class must stay default-constructible. Call it before the asset is
  // loaded.
  static void RegisterParts();  // Makes their types known to the asset system.
  // Doesn't throw: Initialize publishes the configuration whatever this finds.
  void Validate();              // Logs the parts that are missing.
  void Visit(Fields& fields);

 private:
  // Calls the function with the serialized name and a reference to the field, part by part. The
  // parts have different types, so the function has to be generic or take a common base such as
  // AnyRef. The body is in the .cpp file, so only code there can use it.
  template <class Function>
  void ForEachPart(Function function);

  // The types are written with game:: because within this class the plain names mean the static
  // accessors above. Each field also needs its line in ForEachPart.
  Ref<game::SquadResourcesConfig> _squadResourcesConfig;
  Ref<game::BuildingResourcesConfig> _buildingResourcesConfig;
  Ref<game::MapResourcesConfig> _mapResourcesConfig;
  Ref<game::RewardResourcesConfig> _rewardResourcesConfig;
  Ref<game::NationResourcesConfig> _nationResourcesConfig;
  Ref<game::TierResourcesConfig> _tierResourcesConfig;
  Ref<game::RarityResourcesConfig> _rarityResourcesConfig;
  Ref<game::CardSubLevelResourcesConfig> _cardSubLevelResourcesConfig;
  Ref<game::TagResourcesConfig> _tagResourcesConfig;
  Ref<game::LootBoxRewardVisualConfig> _lootBoxRewardVisualConfig;
  Ref<game::GeneralResourceConfig> _generalResourceConfig;
  Ref<game::SkillResourceConfig> _skillResourceConfig;
  Ref<game::LeagueResourcesConfig> _leagueResourcesConfig;
  Ref<game::DebuffEconomyResourceConfig> _debuffEconomyResourceConfig;
  Ref<game::PollResourcesConfig> _pollResourcesConfig;
  Ref<game::TapticConfig> _tapticConfig;
  Ref<game::ShopItemResourceConfig> _shopItemResourceConfig;
  Ref<game::BotVisualConfig> _botVisualConfig;
  Ref<game::CustomizationCardVisualConfig> _customizationCardVisualConfig;
  Ref<game::CustomizationCategoryVisualConfig> _customizationCategoryVisualConfig;
  Ref<game::DailyQuestResourcesConfig> _dailyQuestResourcesConfig;
  Ref<game::NotificationVisualConfig> _notificationVisualConfig;
  Ref<game::CardTypeResourcesConfig> _cardTypeResourcesConfig;
  Ref<game::CommonVisualConfig> _commonVisualConfig;
  Ref<game::ShopVisualConfig> _shopVisualConfig;
  Ref<game::BattlePassVisualConfig> _battlePassVisualConfig;
  Ref<game::MapsVisualConfig> _mapsVisualConfig;
  Ref<game::LobbyVisualConfig> _lobbyVisualConfig;
  Ref<game::SocialVisualConfig> _socialVisualConfig;
  Ref<game::BuffEffectResourcesConfig> _buffEffectResourcesConfig;
  // The one field that may stay null. Validate knows it by its address, so the exemption follows
  // the field and not its name.
  Ref<game::GrowthFundVisualConfig> _growthFundVisualConfig;
  Ref<game::TooltipConfig> _tooltipConfig;
  Ref<game::MasteryVisualConfig> _masteryVisualConfig;
  Ref<game::UnitParameterVisualConfig> _unitParameterVisualConfig;
  Ref<game::RateUsConfig> _rateUsConfig;
  Ref<game::ProgressionViewVisualConfig> _progressionViewVisualConfig;
  Ref<game::TutorialFinishedWindowVisualConfig> _tutorialFinishedWindowVisualConfig;
  Ref<game::SocialInteractionVisualConfig> _socialInteractionVisualConfig;
  Ref<game::PlayerStatisticsWindowVisualConfig> _playerStatisticsWindowVisualConfig;
  // Shares its type with _skillResourceConfig, so the compiler won't notice if the two are
  // swapped.
  Ref<game::SkillResourceConfig> _squadSkillResourceConfig;
  Ref<game::JokersVisualConfig> _jokersVisualConfig;
  Ref<game::UnitSkinsConfig> _unitSkinsConfig;
  Ref<game::TriggersVisualConfig> _triggersVisualConfig;
};

// Keeps the configuration loaded.
class VisualConfigProviderInitializer final : public Object {
 public:
  // Only stores the provider; nothing is loaded until Initialize is called.
  explicit VisualConfigProviderInitializer(std::shared_ptr<IAssetProvider> assetProvider)
      : _assetProvider(std::move(assetProvider)) {}

  // The task has to finish before the accessors of VisualConfigProvider are used. If the load
  // throws, the instance isn't set and the map helper isn't connected.
  Task<> Initialize();

 private:
  // Shared ownership keeps the provider alive as long as this object, which RegisterVisuals
  // registers as a singleton.
  const std::shared_ptr<IAssetProvider> _assetProvider;
};

// The types of the configuration and of the assets beside it, and what loads it.
void RegisterVisuals(ContainerBuilder& builder);

}  // namespace game
