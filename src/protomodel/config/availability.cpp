/*
 * Compares the time windows of configuration entries with the current moment. All overloads share
 * IsOpen and differ only in where the time comes from: cards can do without a time service, while
 * the others need one unless the clock is stopped.
 */
#include "protomodel/config/availability.h"

#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/clock.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace protomodel::config {
namespace {

bool IsOpen(const Part<cards::ItemAvailabilityParameters>& window, std::int64_t now) {
  // With a window from 100 to 200, the moments 100 and 199 are inside and 200 is not.
  return !window || (window->startTime <= now && now < window->endTime);
}

}  // namespace

bool IsAvailable(const cards::CardConfig& card) {
  std::shared_ptr<game::ITimeService> timeService;
  // While the clock is stopped the service isn't even looked up. DeviceNow then returns the same
  // stopped moment that SynchronizedNow would.
  const bool hasService = !StoppedClock::IsStopped() && game::GlobalServices::TryGet(timeService);
  return IsOpen(card.availabilityParameters, hasService ? SynchronizedNow() : DeviceNow());
}

bool IsAvailable(const cards::GeneralCardConfig& general) {
  return IsOpen(general.availabilityParameters, SynchronizedNow());
}

bool IsAvailable(const unitSkin::UnitSkinConfig& skin) {
  return IsOpen(skin.availabilityParameters, SynchronizedNow());
}

bool IsAvailable(const customization::AvatarConfig& avatar) {
  return IsOpen(avatar.availabilityParameters, SynchronizedNow());
}

bool IsAvailable(const customization::AvatarFrameConfig& frame) {
  return IsOpen(frame.availabilityParameters, SynchronizedNow());
}

}  // namespace protomodel::config
