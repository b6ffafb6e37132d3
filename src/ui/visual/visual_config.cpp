/*
 * Loads the visual configuration at start-up and publishes it through s_instance, which the static
 * accessors read. RegisterVisuals comes first, since the asset system has to know the types of the
 * parts; then Initialize loads the asset, checks it and connects the map helper to it. ForEachPart
 * is the one list of parts that reading, registering and checking share.
 */
#include "ui/visual/visual_config.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "ui/visual/hidden_ui_elements_config.h"

namespace game {
namespace {

constexpr const char* kAddress = "VisualConfig";
const LoggerOf<VisualConfigProvider> s_log;
// Null until Initialize has loaded the asset; the accessors all go through it.
Ref<VisualConfigProvider> s_instance;

}  // namespace

VisualConfigProvider& VisualConfigProvider::Instance() { return *s_instance; }

// A new part needs a line here besides its field and accessor: left out, it would be neither read,
// registered nor checked. The strings are the names of the serialized fields.
template <class Function>
void VisualConfigProvider::ForEachPart(Function function) {
  function("_squadResourcesConfig", _squadResourcesConfig);
  function("_buildingResourcesConfig", _buildingResourcesConfig);
  function("_mapResourcesConfig", _mapResourcesConfig);
  function("_rewardResourcesConfig", _rewardResourcesConfig);
  function("_nationResourcesConfig", _nationResourcesConfig);
  function("_tierResourcesConfig", _tierResourcesConfig);
  function("_rarityResourcesConfig", _rarityResourcesConfig);
  function("_cardSubLevelResourcesConfig", _cardSubLevelResourcesConfig);
  function("_tagResourcesConfig", _tagResourcesConfig);
  function("_lootBoxRewardVisualConfig", _lootBoxRewardVisualConfig);
  function("_generalResourceConfig", _generalResourceConfig);
  function("_skillResourceConfig", _skillResourceConfig);
  function("_leagueResourcesConfig", _leagueResourcesConfig);
  function("_debuffEconomyResourceConfig", _debuffEconomyResourceConfig);
  function("_pollResourcesConfig", _pollResourcesConfig);
  function("_tapticConfig", _tapticConfig);
  function("_shopItemResourceConfig", _shopItemResourceConfig);
  function("_botVisualConfig", _botVisualConfig);
  function("_customizationCardVisualConfig", _customizationCardVisualConfig);
  function("_customizationCategoryVisualConfig", _customizationCategoryVisualConfig);
  function("_dailyQuestResourcesConfig", _dailyQuestResourcesConfig);
  function("_notificationVisualConfig", _notificationVisualConfig);
  function("_cardTypeResourcesConfig", _cardTypeResourcesConfig);
  function("_commonVisualConfig", _commonVisualConfig);
  function("_shopVisualConfig", _shopVisualConfig);
  function("_battlePassVisualConfig", _battlePassVisualConfig);
  function("_mapsVisualConfig", _mapsVisualConfig);
  function("_lobbyVisualConfig", _lobbyVisualConfig);
  function("_socialVisualConfig", _socialVisualConfig);
  function("_buffEffectResourcesConfig", _buffEffectResourcesConfig);
  function("_growthFundVisualConfig", _growthFundVisualConfig);
  function("_tooltipConfig", _tooltipConfig);
  function("_masteryVisualConfig", _masteryVisualConfig);
  function("_unitParameterVisualConfig", _unitParameterVisualConfig);
  function("_rateUsConfig", _rateUsConfig);
  function("_progressionViewVisualConfig", _progressionViewVisualConfig);
  function("_tutorialFinishedWindowVisualConfig", _tutorialFinishedWindowVisualConfig);
  function("_socialInteractionVisualConfig", _socialInteractionVisualConfig);
  function("_playerStatisticsWindowVisualConfig", _playerStatisticsWindowVisualConfig);
  // This has the same type as _skillResourceConfig, so only the name tells the two apart in the
  // data.
  function("_squadSkillResourceConfig", _squadSkillResourceConfig);
  function("_jokersVisualConfig", _jokersVisualConfig);
  function("_unitSkinsConfig", _unitSkinsConfig);
  function("_triggersVisualConfig", _triggersVisualConfig);
}

void VisualConfigProvider::Visit(Fields& fields) {
  ForEachPart([&](const char* name, auto& part) { fields(name, part); });
}

void VisualConfigProvider::RegisterParts() {
  // The temporary provider has only null parts. That is enough, as the lambda takes just the type
  // from each Ref and never looks inside.
  VisualConfigProvider().ForEachPart([]<class Part>(const char*, Ref<Part>&) { AssetTypes::Register<Part>(); });
}

// A game may do without growth funds.
void VisualConfigProvider::Validate() {
  bool isValid = true;
  ForEachPart([&](const char* name, const AnyRef& part) {
    // The exception is recognised by its address, so the lambda must receive the field itself and
    // not a copy.
    if (part || &part == &_growthFundVisualConfig) return;
    s_log.Error("Missing field {0} in {1}", name, kAddress);
    isValid = false;
  });
  // A missing part is only logged. Validate neither throws nor returns a result, so start-up goes
  // on and the failure appears when that part is first used.
  if (isValid) s_log.Information("<color=#00ff00>{0} is valid.</color>", kAddress);
}

Task<> VisualConfigProviderInitializer::Initialize() {
  const auto config = co_await _assetProvider->LoadAsync<VisualConfigProvider>(kAddress);
  config->Validate();
  // Set before the map helper gets its callbacks, because these reach the configuration through
  // the static accessors.
  s_instance = config;
  MapVisualHelper::Initialize(
      &MetaServer::ProfileThatAvailableAfterInitialize, &MetaServer::ConfigThatAvailableAfterInitialize,
      [](const std::string& id) { return VisualConfigProvider::MapsVisualConfig().TryGetVisualConfig(id); },
      [](const std::string& scene) {
        return VisualConfigProvider::MapsVisualConfig().TryGetDefaultMapVisualConfig(scene);
      });
}

void RegisterVisuals(ContainerBuilder& builder) {
  VisualConfigProvider::RegisterParts();
  // These assets aren't parts of VisualConfigProvider, so RegisterParts doesn't cover them.
  AssetTypes::Register<GeneralVoiceSettings, EndFightConfig, HiddenUIElementsConfig, QualityPresetVisualConfig>();
  builder.Register<VisualConfigProviderInitializer>(Lifetime::Singleton);
}

}  // namespace game
