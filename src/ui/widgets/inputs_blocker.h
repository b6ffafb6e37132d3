#pragma once

#include "framework/locators/battle_services.h"
#include "framework/utils/bool_expression.h"

namespace game {

// Decides during a battle whether buttons may be tapped and held: each service that may forbid it adds a condition.
class InputsBlocker : public Implements<IBattleService> {
 public:
  MultiPredicate allowTapPredicate{MultiPredicate::Operation::And};
  MultiPredicate allowHoldPredicate{MultiPredicate::Operation::And};
};

}  // namespace game
