// The look of everything that the game knows by an id: the asset "VisualConfig", with a part for each kind of thing.
//
//   const auto& look = VisualConfigProvider::TagResourcesConfig().GetResource(tag);
#pragma once

#include <memory>
#include <utility>

#include "framework/assets/asset_provider.h"
#include "ui/visual/card_looks.h"
#include "ui/visual/reward_looks.h"

namespace game {

// A part that is missing, and any before the start-up has loaded them, raises a MissingReferenceException.
class VisualConfigProvider {
 public:
  static VisualConfigProvider& Instance();
  static auto& SquadResourcesConfig() { return *Instance()._squadResourcesConfig; }
  static auto& MapResourcesConfig() { return *Instance()._mapResourcesConfig; }
  static auto& RewardResourcesConfig() { return *Instance()._rewardResourcesConfig; }
  static auto& TagResourcesConfig() { return *Instance()._tagResourcesConfig; }
  static auto& LootBoxRewardVisualConfig() { return *Instance()._lootBoxRewardVisualConfig; }
  static auto& GeneralResourcesConfig() { return *Instance()._generalResourceConfig; }
  static auto& CustomizationCardVisualConfig() { return *Instance()._customizationCardVisualConfig; }
  static auto& CommonVisualConfig() { return *Instance()._commonVisualConfig; }
  static auto& BattlePassVisualConfig() { return *Instance()._battlePassVisualConfig; }
  static auto& GrowthFundVisualConfig() { return *Instance()._growthFundVisualConfig; }
  static auto& TooltipConfig() { return *Instance()._tooltipConfig; }
  static auto& JokersVisualConfig() { return *Instance()._jokersVisualConfig; }

  void Validate();  // logs what is missing
  void Visit(Fields& fields);

 private:
  template <class Function>
  void ForEachPart(Function function);

  Ref<game::SquadResourcesConfig> _squadResourcesConfig;
  Ref<game::MapResourcesConfig> _mapResourcesConfig;
  Ref<game::RewardResourcesConfig> _rewardResourcesConfig;
  Ref<game::TagResourcesConfig> _tagResourcesConfig;
  Ref<game::LootBoxRewardVisualConfig> _lootBoxRewardVisualConfig;
  Ref<game::GeneralResourceConfig> _generalResourceConfig;
  Ref<game::CustomizationCardVisualConfig> _customizationCardVisualConfig;
  Ref<game::CommonVisualConfig> _commonVisualConfig;
  Ref<game::BattlePassVisualConfig> _battlePassVisualConfig;
  Ref<game::GrowthFundVisualConfig> _growthFundVisualConfig;
  Ref<game::TooltipConfig> _tooltipConfig;
  Ref<game::JokersVisualConfig> _jokersVisualConfig;
};

// Keeps the configuration loaded.
class VisualConfigProviderInitializer final : public Object {
 public:
  explicit VisualConfigProviderInitializer(std::shared_ptr<IAssetProvider> assetProvider)
      : _assetProvider(std::move(assetProvider)) {}

  Task<> Initialize();

 private:
  const std::shared_ptr<IAssetProvider> _assetProvider;
};

// The configuration and the tooltips.
void RegisterVisuals(ContainerBuilder& builder);

}  // namespace game
