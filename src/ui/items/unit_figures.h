// The figures by which players compare units. A view takes them in with one field:
//
//   _figures.Visit(fields);   // in its own Visit
//   _figures.Show(values);
#pragma once

#include <array>

#include "platform/core/fields.h"
#include "platform/core/player_numbers.h"
#include "protomodel/cards/combat_parameters.h"
#include "ui/widgets/text_view.h"

namespace game {

class UnitFigures {
 public:
  void Visit(Fields& fields) {
    for (std::size_t i = 0; i < std::size(kFigures); ++i) fields(kFigures[i].field, _texts[i]);
  }

  void Show(const protomodel::cards::CombatValues& values) const {
    for (std::size_t i = 0; i < std::size(kFigures); ++i)
      _texts[i]->ApplyValue(FormatForPlayer("{0:F1}", values.*kFigures[i].value));
  }

 private:
  using Values = protomodel::cards::CombatValues;
  struct Figure {
    const char* field;
    double Values::* value;
  };
  static constexpr Figure kFigures[] = {
      {"_damage", &Values::TotalDamage},        {"_health", &Values::Health},     {"_armor", &Values::Armor},
      {"_speed", &Values::MovementSpeed},       {"_fireRate", &Values::FireRate}, {"_fireRange", &Values::FireRange},
      {"_armorPiercing", &Values::ArmorPierce},
  };

  std::array<Ref<TextView>, std::size(kFigures)> _texts;
};

}  // namespace game
