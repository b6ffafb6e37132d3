// The machine that the client runs on.
#pragma once

#include <chrono>
#include <string>

namespace game {

class Device {
 public:
  static std::string OperatingSystem();  // as people call it, with its version
  static std::string Name();             // on the network
  static std::string Model();
  static const std::string& GraphicsCard();       // empty without a picture
  static void SetGraphicsCard(std::string name);  // called by the renderer
  static int MemoryInMegabytes();
  static std::int64_t ResidentBytes();        // of this process
  static std::chrono::milliseconds Uptime();  // since the machine started, its sleep included
};

}  // namespace game
