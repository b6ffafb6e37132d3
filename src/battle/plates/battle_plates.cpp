#include "battle/plates/battle_plates.h"

#include "battle/plates/damaged_effect.h"
#include "battle/plates/economy_elements.h"
#include "battle/plates/info_plates.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/plate_indicators.h"
#include "battle/plates/score_widgets.h"
#include "battle/plates/squad_shield_id_updater.h"
#include "battle/plates/ui_battle_switch_deployment_mode_button.h"
#include "battle/plates/ui_building_construction_widget.h"
#include "battle/plates/ui_building_shield_item.h"
#include "battle/plates/ui_cover_panel_item.h"
#include "battle/plates/ui_squad_effect_status_updater.h"
#include "battle/plates/ui_squad_shield_item.h"
#include "platform/scene/component_classes.h"
#include "simulation/buildings/building_data.h"

namespace game::plates {

using simulation::ConstructionType;
using views::GameplayObjectView;

void BattlePlates::Visit(Fields& fields) {
  fields("_squadShields", _squadShields);
  fields("_hqShields", _hqShields);
  fields("_watchtowerShields", _watchtowerShields);
  fields("_pillboxShields", _pillboxShields);
  fields("_coverShields", _coverShields);
  fields("_resourceProduce", _resourceProduce);
  fields("_damageInfoPanel", _damageInfoPanel);
}

// Each battle has its own; a lost connection keeps the call signs.
void BattlePlates::OnWake() { SquadShortNameCounter::Instance().Clear(); }

void BattlePlates::Add(Session& game, views::SquadView& squad) const {
  _squadShields->OnEntityViewCreated(game, squad);
}

void BattlePlates::Add(Session& game, views::BuildingView& building) const {
  switch (building.BuildingData()->buildingType) {
    case ConstructionType::Headquarters: return _hqShields->OnEntityViewCreated(game, building);
    case ConstructionType::Infrastructure: return _watchtowerShields->OnEntityViewCreated(game, building);
    case ConstructionType::Fortification:
    case ConstructionType::HQFortification: return _pillboxShields->OnEntityViewCreated(game, building);
    case ConstructionType::None: return;
  }
}

void BattlePlates::Add(Session& game, views::CapturePointView& point) const {
  _resourceProduce->OnEntityViewCreated(game, point);
}

void BattlePlates::AddCover(Session& game, GameplayObjectView& cover) const {
  _coverShields->OnEntityCreated(game, cover);
}

void BattlePlates::AddDamageInfo(Session& game, GameplayObjectView& view) const {
  _damageInfoPanel->OnEntityCreated(game, view);
}

void BattlePlates::Remove(const views::SquadView& squad) const { _squadShields->OnEntityViewRemoved(squad); }

void BattlePlates::Remove(const views::BuildingView& building) const {
  for (const auto& panel : BuildingPanels()) panel->OnEntityViewRemoved(building);
}

void BattlePlates::Remove(const views::CapturePointView& point) const { _resourceProduce->OnEntityViewRemoved(point); }

void BattlePlates::RemoveCover(const GameplayObjectView& cover) const { _coverShields->OnEntityViewRemoved(cover); }

void BattlePlates::RemoveDamageInfo(const GameplayObjectView& view) const {
  _damageInfoPanel->OnEntityViewRemoved(view);
}

Ref<ShieldItem> BattlePlates::Find(const GameplayObjectView& view) const {
  for (const auto& panel : BuildingPanels())
    if (const auto plate = panel->Find(view)) return plate;
  return _squadShields->Find(view);
}

void RegisterPlateClasses() {
  ComponentClasses::Register<PlatesPanel, BattlePlates, UIHealthBar, UIDebugBar, UISquadReloadBar, UIShieldShortName,
                             UIRankPanel, UIRankPanelShield, UIRankItem, UiRankPanelText, SquadProgress,
                             UnitDeploymentProgressBar, SkillCastProgress, AutoDestructionProgress, CarrierLoadCounter,
                             UIShieldExtendedInfoSwitcher, NoneUIPanel>();
  ComponentClasses::Register<UIBuffEffectIconSlot, UIBuffEffectIconSlotPool, ShieldsUIBuffEffectIconSlotPool,
                             TroopsUIBuffEffectIconSlotPool, UISquadEffectStatusUpdater>();
  ComponentClasses::Register<UISquadShieldState, UISquadShieldItem, SquadShieldUIObjectIdUpdater, UISquadShieldItemPool,
                             UISquadShieldsPanel, UICoverPanelItem, UICoverShieldItemPool, UICoverShieldsPanel,
                             UIBattleDamageInfoItem, UIBattleDamageInfoWidgetPool, UIBattleDamageInfoPanel,
                             DamagedEffect, UIResourcePointShieldItem, UIResourcePointShieldItemPool,
                             UIResourcePointShieldsPanel>();
  ComponentClasses::Register<UIBuildingUpgradeBar, UIBuildingUpgradeBarHQ, UIBuildingUpgradeBarPlayer,
                             UIBuildingUpgradeBarEnemy, UIBuildingShieldState, UIBuildingShieldStatePlayerSelected,
                             UIBuildingShieldItem, UIBuildingShieldItemPool, UIBuildingShieldsPanel, UIHQShieldsPanel,
                             UIPillboxShieldsPanel, UIWatchtowerShieldsPanel>();
  ComponentClasses::Register<UIBuildingConstructionWidgetSlotState, ClickableUIBuildingConstructionWidgetSlotState,
                             UIBuildingConstructionWidgetSlot, UIBuildingWidgetConstructionSlotPool,
                             UIBuildingConstructionWidget>();
  ComponentClasses::Register<UIResourceReceived, DebuffEconomyUIElement, DebuffExplanationStageUIElement,
                             DebuffExplanationUIElement, TeamPointsLimitUIElement, TierIcon>();
  ComponentClasses::Register<UniversalVictoryConditionWidget, UiStrategyPoint, UIStrategyPointLocalPool,
                             UIStrategyPointsWidget, SwitchDeploymentModeButton, UIBattleSwitchDeploymentModeButton>();
}

}  // namespace game::plates
