// This client's access to the relay. It is a global service.
#pragma once

#include <memory>
#include <string>

#include "net/relay/relay_line.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {
class ContainerBuilder;
class Resolver;
}  // namespace game

namespace game::online {

inline constexpr const char* kRelayRegion = "eu";  // Where custom rooms are.

class IRelayAccess : public virtual Object {
 public:
  // To the relay that the settings name, or to that of a region that it has listed.
  virtual std::shared_ptr<relay::IRelayLine> OpenLine(const relay::Region& region) = 0;
  virtual bool IsNetworkEnabled() const = 0;
};

// The application's version with a hash of the rules and the battle content. Clients that differ in it would compute
// different battles.
const std::string& BattleVersion();

// Players meet only at the relay of one region, so whoever connects has to know where it is. Asks the settings' relay
// for its list unless that is known, and waits a few seconds for it.
Task<> LearnRegions();
// The region of that code, or the one of the settings' relay if that hasn't listed it.
relay::Region FindRegion(const std::string& code);

void RegisterRelayAccess(ContainerBuilder& builder);
// Measures the distance to the relay of each region in the background.
void PingRegions(Resolver& services);

}  // namespace game::online
