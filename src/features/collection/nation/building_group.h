// The figures of one of the nation's buildings in battle, at the level that counts for it.
#pragma once

#include <string>
#include <vector>

#include "platform/lockstep/asset.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/mastery/mastery.proto.h"

namespace game {
class BuildingResource;
namespace simulation {
enum class ConstructionType : std::int32_t;
}
}  // namespace game

namespace game::collection {

class NationInfoBuildingParameter final : public Component {
 public:
  Task<> SetUp(protomodel::mastery::UnitParameter parameter, double value);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _title;
  Ref<Label> _value;
};

class NationInfoBuildingGroup final : public Component {
 public:
  using Nation = protomodel::cards::Nation;

  // The tasks end when the pictures are there.
  Task<> Initialize(Nation nation, simulation::ConstructionType type);  // the headquarters, and what defends it
  Task<> Initialize(Nation nation, const std::string& cardId);
  void Visit(Fields& fields) override;

 private:
  // A building without a card grows with the nation.
  Task<> Show(BuildingResource& look, int level, const protomodel::cards::Card* card,
              const std::vector<protomodel::mastery::UnitParameter>& parameters);
  void ShowFigures(const BuildingResource& look, int level, const protomodel::cards::Card* card,
                   const std::vector<protomodel::mastery::UnitParameter>& parameters, std::vector<Task<>>& pictures);

  Ref<Label> _name;
  Ref<Image> _icon;
  Ref<Label> _callSign;
  Ref<Label> _level;
  Ref<Label> _supplyCost;
  Ref<Label> _damageParameterText;
  Ref<Label> _healthParameter;
  std::vector<Ref<NationInfoBuildingParameter>> _parameters;
};

}  // namespace game::collection
