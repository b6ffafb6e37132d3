// Windows where a player who has too little of a currency gets more: the exchange of tokens for coins, and the bank.
// CurrencyRefillService runs them.
#pragma once

#include <functional>
#include <memory>

#include "framework/state_machine/state_machine.h"
#include "protomodel/common/common.proto.h"

namespace protomodel::shop {
struct Item;
}

namespace game::purchases {

struct CurrencyExchange {
  int coins = 0;
  int tokens = 0;                     // that they cost
  std::shared_ptr<bool> isConfirmed;  // set when the player agrees
};

class IExchangeCurrencyState : public Implements<IStateController<CurrencyExchange>> {};

struct BankVisit {
  protomodel::common::CurrencyId currency{};
  std::int64_t missing = 0;
  bool opensPreviousWindow = true;
  // Says whether the pack has come. It goes on when the player leaves the bank.
  std::function<Task<bool>(std::shared_ptr<const protomodel::shop::Item>)> buy;
};

class IBuyCurrencyState : public Implements<IStateController<BankVisit>> {};

void RegisterCurrencyWindows(ContainerBuilder& builder);

}  // namespace game::purchases
