/*
 * Gathers the registrations of four daily features into one call on the container.
 */
#include "features/daily/daily.h"

namespace game::daily {

void RegisterDaily(ContainerBuilder& builder) {
  RegisterNewbieMarathon(builder);
  RegisterDailyReward(builder);
  RegisterRearSupport(builder);
  RegisterDeepLinkReward(builder);
}

}  // namespace game::daily
