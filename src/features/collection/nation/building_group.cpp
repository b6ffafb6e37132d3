/*
 * Fills a tile with the name, icon, level and battle figures of one building. Either Initialize
 * finds the building's visual settings and settles which level counts, that of the nation or that
 * of the player's card, then hands over to Show. Show writes the texts, lets ShowFigures work out
 * the numbers, and gathers the icon loads of both into one task. A tile can be filled again for
 * another building, so visibility is set both ways and rows left over are hidden.
 */
#include "features/collection/nation/building_group.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/reached_steps.h"
#include "meta/server/meta_server.h"
#include "platform/core/player_numbers.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep/prototype.h"
#include "platform/tasks/combine.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"
#include "simulation/buildings/building_data.h"
#include "ui/items/higher_services.h"
#include "ui/items/unit_stats.h"
#include "ui/visual/unit_parameters.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::collection {
namespace {

using protomodel::mastery::UnitParameter;
using simulation::ConstructionType;

const LoggerOf<NationInfoBuildingGroup> s_log;

// The order here is the order of the rows on screen. A parameter whose value is 0 gives its place
// to the next one.
const std::vector kHeadquartersParameters{UnitParameter::RepairValue, UnitParameter::Armor, UnitParameter::ViewRange};
const std::vector kBuildingParameters{UnitParameter::Armor, UnitParameter::ViewRange, UnitParameter::ArmorPierce,
                                      UnitParameter::FireRate};

}  // namespace

void NationInfoBuildingParameter::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_title", _title);
  fields("_value", _value);
}

// The texts are set before the task is returned, so only the icon is left to wait for. A parameter
// without a config is logged and gives a finished task, which doesn't hold up the other pictures.
Task<> NationInfoBuildingParameter::SetUp(UnitParameter parameter, double value) {
  auto* const look = VisualConfigProvider::UnitParameterVisualConfig().TryGetConfig(parameter);
  if (!look) {
    s_log.Error("Parameter [{0}] is misconfigured in config [{1}]", parameter, "UnitParameterVisualConfig");
    return CompletedTask();
  }
  _title->SetText(Translate(look->nameLocKey));
  // Values below zero are written as 0 too. ShowFigures passes no zeros, so from there this
  // concerns negative values alone.
  _value->SetText(value > 0 ? FormatUnitParameter(parameter, value) : "0");
  return ShowWhenLoaded(_icon, look->icon.LoadAsync());
}

void NationInfoBuildingGroup::Visit(Fields& fields) {
  fields("_name", _name);
  fields("_icon", _icon);
  fields("_callSign", _callSign);
  fields("_level", _level);
  fields("_supplyCost", _supplyCost);
  fields("_damageParameterText", _damageParameterText);
  fields("_healthParameter", _healthParameter);
  fields("_parameters", _parameters);
}

// The null card makes ShowFigures scale the figures by the nation's level instead of a card's own
// levels.
Task<> NationInfoBuildingGroup::Initialize(Nation nation, ConstructionType type) {
  auto* const look = VisualConfigProvider::BuildingResourcesConfig().TryGetResource(nation, type);
  if (!look) {
    s_log.Error("Unable to find visual settings or dataRef for building: {0}, {1}", nation, type);
    return CompletedTask();
  }
  const bool isHeadquarters = type == ConstructionType::Headquarters;
  SetVisible(_supplyCost, !isHeadquarters);
  return Show(*look, MetaServer::Profile()->LevelByNation(nation), nullptr,
              isHeadquarters ? kHeadquartersParameters : kBuildingParameters);
}

Task<> NationInfoBuildingGroup::Initialize(Nation nation, const std::string& cardId) {
  auto* const look = VisualConfigProvider::BuildingResourcesConfig().TryGetResource(cardId);
  if (!look) {
    s_log.Error("Unable to find visual settings or dataRef for building: {0}", cardId);
    return CompletedTask();
  }
  SetVisible(_supplyCost, true);  // The headquarters, of which this may be a copy, have none.
  const auto profile = MetaServer::Profile();
  // While the flag is off, these buildings grow with the nation as well, so the card is left out
  // even if the player owns one.
  if (!GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureBuildingCards))
    return Show(*look, profile->LevelByNation(nation), nullptr, kBuildingParameters);
  // This is a copy, so filling in the id and level below leaves the profile alone.
  auto card = profile->inventory.OrEmpty().cards.Get(cardId).OrEmpty();
  card.id = cardId;
  card.level = std::max(card.level, 1);  // what it begins with, as long as the player lacks it
  // Show reads the card before it returns, and no picture task keeps the pointer. If Show became a
  // coroutine that read it after a wait, this local would be gone by then.
  return Show(*look, card.level, &card, kBuildingParameters);
}

Task<> NationInfoBuildingGroup::Show(BuildingResource& look, int level, const protomodel::cards::Card* card,
                                     const std::vector<UnitParameter>& parameters) {
  _name->SetText(Translate(look.nameLocKey));
  _callSign->SetText(Translate(look.shieldNameLocKey));
  // The label starts at 1, so a nation still at level 0 is shown as 1.
  SetText(_level, std::max(level, 1));
  std::vector<Task<>> pictures;
  pictures.push_back(ShowWhenLoaded(_icon, look.LoadMenuSprite()));
  // ShowFigures adds the icons of its rows to the list, so it must run before the list is moved
  // into WhenAll. If it gives up early, the building's own icon is still waited for.
  ShowFigures(look, level, card, parameters, pictures);
  return WhenAll(std::move(pictures));
}

void NationInfoBuildingGroup::ShowFigures(const BuildingResource& look, int level, const protomodel::cards::Card* card,
                                          const std::vector<UnitParameter>& parameters, std::vector<Task<>>& pictures) {
  const auto& assets = GlobalServices::Get<IBattleFacts>()->Assets();
  const auto* const building = assets.Find(look.BuildingDataRef());
  if (!building) return s_log.Error("{0} is empty for building: {1}", "BuildingDataRef", look.nameLocKey);
  SetText(_supplyCost, building->cost);
  auto values = UnitStatsUtils::ValuesOf(*building);
  if (card) {
    values = UnitStatsUtils::CalculateParameters(values, card->id, card->level, card->subLevel, card->masteryLevel);
  } else if (const auto* const step = FindReached(MetaServer::Config()->progressLevels, level)) {
    // Without a card only damage and health grow. With a modifier of 1.5, a base health of 200
    // becomes 300, while armor and view range keep their base values.
    values.TotalDamage *= step->OrEmpty().modifier;
    values.Health *= step->OrEmpty().modifier;
  } else {
    // Leaving here keeps unscaled base values from being shown as if they belonged to this level.
    return s_log.Error("Unable to find progress level for building level: {0}", level);
  }
  _damageParameterText->SetText(FormatForPlayer("{0:F1}", values.TotalDamage));
  _healthParameter->SetText(FormatForPlayer("{0:F1}", values.Health));
  std::size_t row = 0;
  // The row advances only for a value that is shown. If RepairValue is 0 for the headquarters,
  // Armor takes row 0 and ViewRange row 1. Parameters that find no row left are dropped.
  for (const auto parameter : parameters)
    if (const auto value = UnitStatsUtils::GetValue(values, parameter); value != 0 && row < _parameters.size()) {
      // An earlier building with fewer values may have hidden this row.
      SetVisible(_parameters[row], true);
      pictures.push_back(_parameters[row++]->SetUp(parameter, value));
    }
  for (; row < _parameters.size(); ++row) SetVisible(_parameters[row], false);
}

}  // namespace game::collection
