#include "platform/device/stand_in_phone.h"

#include <atomic>

#include "platform/core/format.h"
#include "platform/device/device.h"

namespace game {
namespace {

std::atomic<bool> s_isInUse = false;

}  // namespace

Subscription StandInPhone::Use() {
  // The subscription restores the value from before, so the end of an inner use leaves an outer
  // one active, provided that they end in reverse order.
  return Subscription([before = s_isInUse.exchange(true)] { s_isInUse = before; });
}

bool StandInPhone::IsInUse() { return s_isInUse; }

std::string StandInPhone::StaticString(std::string_view className, std::string_view field) {
  if (field == "RELEASE") return "14";
  if (field == "MANUFACTURER") return "Stand-in";
  if (field == "MODEL") return Device::Model();
  throw KeyNotFoundException(Format("The class {0} has no field {1}.", className, field));
}

std::string StandInPhone::Setting(std::string_view, std::string_view name) {
  return name == "device_name" ? Device::Name() : "";
}

std::int64_t StandInPhone::ElapsedRealtime() { return Device::Uptime().count(); }

// It is widened before the shift, because 4096 megabytes are already 4294967296 bytes, too many
// for 32 bits.
std::int64_t StandInPhone::TotalMemory() { return std::int64_t{Device::MemoryInMegabytes()} << 20; }

}  // namespace game
