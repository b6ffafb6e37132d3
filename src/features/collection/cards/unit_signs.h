// A unit's marks and costs in one row, and what it is good for in battle.
#pragma once

#include <string>

#include "platform/graphics/sprite.h"
#include "ui/items/card_parts.h"

namespace game::collection {

struct UnitSignsModel {
  bool IsConqueror = false;
  int Tier = 0;
  Ref<Sprite> CardTypeIcon;
  int SupplyCost = 0;
  int TeamPointsCost = 0;
};

class IUnitSignsModelCreator : public virtual Object {
 public:
  virtual UnitSignsModel Create(const std::string& cardId) const = 0;  // empty for an unknown card, which is logged
};

class UnitSignsModelCreator final : public Implements<IUnitSignsModelCreator> {
 public:
  UnitSignsModel Create(const std::string& cardId) const override;
};

class UnitSignsView final : public Component {
 public:
  void Init(const UnitSignsModel& model);
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _conquerorMarker;
  Ref<TierNumberView> _tierNumberView;
  Ref<Image> _cardTypeImage;
  Ref<Label> _supplyCost;
  Ref<Label> _teamPointsCost;
};

struct BattleRoleModel {
  std::string Locale;  // a term
};

class BattleRoleView final : public Component {
 public:
  void Init(const BattleRoleModel& model);
  void Visit(Fields& fields) override { fields("_text", _text, "."); }

 private:
  Ref<Label> _text;
};

}  // namespace game::collection
