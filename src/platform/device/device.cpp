/*
 * Answers questions about the machine from what Linux offers: uname, files under /etc, /sys and
 * /proc, sysconf and clock_gettime. The facts are read anew at each call, except the graphics
 * card's name, which stays as SetGraphicsCard left it. While StandInPhone is in use,
 * OperatingSystem gives its fixed text instead.
 */
#include "platform/device/device.h"
#include "platform/device/stand_in_phone.h"

#include <sys/utsname.h>
#include <unistd.h>

#include <ctime>
#include <fstream>
#include <utility>

namespace game {
namespace {

std::string s_graphicsCard;

utsname System() {
  utsname system{};
  uname(&system);
  return system;
}

std::string DistributionName() {
  constexpr std::string_view kKey = "PRETTY_NAME=\"";
  std::ifstream file("/etc/os-release");
  // The line PRETTY_NAME="Debian" has 20 characters, of which the key takes 13 and the closing
  // quote one, so 6 are left. A file that can't be opened yields no lines and so an empty name.
  for (std::string line; std::getline(file, line);)
    if (line.starts_with(kKey) && line.ends_with('"')) return line.substr(kKey.size(), line.size() - kKey.size() - 1);
  return "";
}

}  // namespace

std::string Device::OperatingSystem() {
  if (StandInPhone::IsInUse()) return std::string(StandInPhone::kOperatingSystem);

  const auto system = System();
  const auto kernel = std::string(system.sysname) + " " + system.release;
  const auto distribution = DistributionName();
  return distribution.empty() ? kernel : distribution + ", " + kernel;
}

std::string Device::Name() { return System().nodename; }

std::string Device::Model() {
  std::ifstream file("/sys/devices/virtual/dmi/id/product_name");
  std::string model;
  // Without a product name the processor's architecture stands in for it.
  return std::getline(file, model) && !model.empty() ? model : System().machine;
}

const std::string& Device::GraphicsCard() { return s_graphicsCard; }
void Device::SetGraphicsCard(std::string name) { s_graphicsCard = std::move(name); }

std::int64_t Device::ResidentBytes() {
  std::int64_t allPages = 0;
  std::int64_t residentPages = 0;
  // The file counts in pages, not bytes. When it can't be read, both numbers stay 0.
  std::ifstream("/proc/self/statm") >> allPages >> residentPages;
  return residentPages * sysconf(_SC_PAGESIZE);
}

int Device::MemoryInMegabytes() {
  // The order of the steps keeps the product small: 4194304 pages of 4096 bytes become 4096, then
  // 16777216, then 16384 megabytes.
  return static_cast<int>(sysconf(_SC_PHYS_PAGES) / 1024 * sysconf(_SC_PAGESIZE) / 1024);
}

std::chrono::milliseconds Device::Uptime() {
  timespec time{};
  clock_gettime(CLOCK_BOOTTIME, &time);
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::seconds(time.tv_sec) +
                                                               std::chrono::nanoseconds(time.tv_nsec));
}

}  // namespace game
