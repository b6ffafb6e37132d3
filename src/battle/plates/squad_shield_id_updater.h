#pragma once

#include <string>
#include <vector>

#include "battle/plates/ui_squad_shield_item.h"
#include "simulation/combat/entity_filter.h"
#include "ui/guidance/id_updater.h"

namespace game::plates {

// Lets newcomers' tutorials point at the squads of two cards. Later the plates keep the ids that they have.
class SquadShieldUIObjectIdUpdater final : public BaseDynamicUIObjectIdUpdater<UISquadShieldItem> {
 public:
  void UpdateObjectId(const UISquadShieldItem& plate) override;
  void Visit(Fields& fields) override;

 private:
  std::string _sdkfzId = "GER_Sdkfz222";
  std::string _flamethrowerId = "USA_Flamethrower";
  std::vector<simulation::EntityFiltersArray> _lowHPFlamethrowerOr;
};

}  // namespace game::plates
