/*
 * Tests both static locators through a service that does nothing, compared by pointer. The state
 * under test belongs to the process, so each test begins without a container or battle and has to
 * leave none behind.
 */
#include <gmock/gmock.h>

#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "platform/core/errors.h"
#include "platform/core/unobserved_errors.h"

namespace game {
namespace {

class Minimap final : public Implements<IBattleService> {};

TEST(GlobalServicesTest, KeepsTheFirstContainerUntilReset) {
  const auto containerWith = [](const std::shared_ptr<Minimap>& service) {
    ContainerBuilder builder;
    builder.RegisterInstance(service);
    return builder.Build();
  };
  const auto first = New<Minimap>();
  const auto second = New<Minimap>();
  // Starts out filled, so that the check below also proves that a failed TryGet clears it.
  auto found = first;
  EXPECT_FALSE(GlobalServices::TryGet(found) || found);
  EXPECT_THAT([] { GlobalServices::Get<Minimap>(); },
              ::testing::ThrowsMessage<Exception>("You cannot use GlobalServices before calling Initialize"));

  GlobalServices::Initialize(containerWith(first));
  GlobalServices::Initialize(containerWith(second));
  EXPECT_EQ(GlobalServices::Get<Minimap>(), first);
  GlobalServices::Reset();
  GlobalServices::Initialize(containerWith(second));
  EXPECT_TRUE(GlobalServices::TryGet(found) && found == second);
  GlobalServices::Reset();
}

TEST(BattleServicesTest, LastAsLongAsTheBattle) {
  const auto first = New<Minimap>();
  BattleServices::DeInitialise();
  BattleServices::Register(first);
  EXPECT_FALSE(BattleServices::Get<Minimap>() || BattleServices::GetBattleCancellationToken().CanBeCancelled());

  BattleServices::Initialize();
  EXPECT_THROW(BattleServices::Get<Minimap>(), KeyNotFoundException);
  const auto token = BattleServices::GetBattleCancellationToken();
  BattleServices::Register(first);
  // Must keep the running battle: a fresh one would lose the service just registered, and the
  // token taken above would belong to the old one.
  BattleServices::Initialize();
  BattleServices::Register(New<Minimap>());      // logged
  // Look-ups go by the exact type given at registration, here Minimap, so the base class finds
  // nothing to remove.
  BattleServices::Unregister<IBattleService>();  // logged: it is known by its class alone

  std::shared_ptr<Minimap> seenAtTheEnd;
  // The handler looks up a service to show that cancellation comes before the services are
  // dropped. It then throws to show that the battle ends even so, with the error passed to the
  // handler of unobserved errors.
  const auto hearing = token.Register([&] {
    BattleServices::TryGet(seenAtTheEnd);
    throw InvalidOperationException("failed");
  });
  int failures = 0;
  const auto earlier = UnobservedErrors::SetHandler([&](const auto&) { ++failures; });
  BattleServices::DeInitialise();
  UnobservedErrors::SetHandler(earlier);
  EXPECT_EQ(seenAtTheEnd, first);
  EXPECT_EQ(failures, 1);
  EXPECT_FALSE(BattleServices::Get<Minimap>());
}

}  // namespace
}  // namespace game
