#include "framework/locators/battle_services.h"

#include <optional>

#include "platform/core/call_safely.h"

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
  const auto services = s_battle->services;
  // Handlers of the cancellation still find the services, and none of them can keep the battle from ending.
  CallSafely([] { s_battle->cancellation.Cancel(); });
  services->UnregisterAll();
  s_battle.reset();
}

CancellationToken BattleServices::GetBattleCancellationToken() {
  return s_battle ? s_battle->cancellation.Token() : CancellationToken();
}

std::shared_ptr<ServiceLocator> BattleServices::Locator() { return s_battle ? s_battle->services : nullptr; }

}  // namespace game
