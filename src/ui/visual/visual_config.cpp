#include "ui/visual/visual_config.h"

#include "framework/logging/log_manager.h"
#include "platform/core/container.h"
#include "ui/visual/tooltips.h"

namespace game {
namespace {

constexpr const char* kAddress = "VisualConfig";
const LoggerOf<VisualConfigProvider> s_log;
Ref<VisualConfigProvider> s_instance;

}  // namespace

VisualConfigProvider& VisualConfigProvider::Instance() { return *s_instance; }

template <class Function>
void VisualConfigProvider::ForEachPart(Function function) {
  function("_squadResourcesConfig", _squadResourcesConfig);
  function("_mapResourcesConfig", _mapResourcesConfig);
  function("_rewardResourcesConfig", _rewardResourcesConfig);
  function("_tagResourcesConfig", _tagResourcesConfig);
  function("_lootBoxRewardVisualConfig", _lootBoxRewardVisualConfig);
  function("_generalResourceConfig", _generalResourceConfig);
  function("_customizationCardVisualConfig", _customizationCardVisualConfig);
  function("_commonVisualConfig", _commonVisualConfig);
  function("_battlePassVisualConfig", _battlePassVisualConfig);
  function("_growthFundVisualConfig", _growthFundVisualConfig);
  function("_tooltipConfig", _tooltipConfig);
  function("_jokersVisualConfig", _jokersVisualConfig);
}

void VisualConfigProvider::Visit(Fields& fields) {
  ForEachPart([&](const char* name, auto& part) { fields(name, part); });
}

// A game may do without growth funds.
void VisualConfigProvider::Validate() {
  bool isValid = true;
  ForEachPart([&](const char* name, const AnyRef& part) {
    if (part || &part == &_growthFundVisualConfig) return;
    s_log.Error("Missing field {0} in {1}", name, kAddress);
    isValid = false;
  });
  if (isValid) s_log.Information("<color=#00ff00>{0} is valid.</color>", kAddress);
}

Task<> VisualConfigProviderInitializer::Initialize() {
  const auto config = co_await _assetProvider->LoadAsync<VisualConfigProvider>(kAddress);
  config->Validate();
  s_instance = config;
}

void RegisterVisuals(ContainerBuilder& builder) {
  AssetTypes::Register<SquadResourcesConfig, MapResourcesConfig, RewardResourcesConfig, TagResourcesConfig,
                       LootBoxRewardVisualConfig, GeneralResourceConfig, CustomizationCardVisualConfig,
                       CommonVisualConfig, BattlePassVisualConfig, GrowthFundVisualConfig, TooltipConfig,
                       JokersVisualConfig>();
  builder.Register<VisualConfigProviderInitializer>(Lifetime::Singleton);
  builder.Register<TooltipSystemWrapper>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
