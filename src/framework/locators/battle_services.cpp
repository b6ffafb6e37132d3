#include "framework/locators/battle_services.h"

#include <optional>

namespace game {
namespace {

struct Battle {
  CancellationTokenSource cancellation;
  std::shared_ptr<ServiceLocator> services = New<ServiceLocator>();
};

std::optional<Battle> s_battle;

}  // namespace

void BattleServices::Initialize() {
  if (!s_battle) s_battle.emplace();
}

void BattleServices::DeInitialise() {
  if (!s_battle) return;
  s_battle->cancellation.Cancel();
  s_battle->services->UnregisterAll();
  s_battle.reset();
}

CancellationToken BattleServices::GetBattleCancellationToken() {
  return s_battle ? s_battle->cancellation.Token() : CancellationToken();
}

std::shared_ptr<ServiceLocator> BattleServices::Locator() { return s_battle ? s_battle->services : nullptr; }

}  // namespace game
