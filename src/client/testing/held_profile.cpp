#include "client/testing/held_profile.h"

#include <nlohmann/json.hpp>

#include "backend/backend.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

// Reading a count creates an entry for it, so zeros mean nothing.
void DropZeros(nlohmann::json& json) {
  if (!json.is_object()) return;
  for (auto entry = json.begin(); entry != json.end();) {
    DropZeros(*entry);
    entry = *entry == 0 || entry->empty() ? json.erase(entry) : std::next(entry);
  }
}

// Without those on which the client alone decides: it saves them later.
nlohmann::json SharedParts(const Profile& profile) {
  auto json = nlohmann::json::parse(protomodel::ToJson(profile));
  for (const auto* const own : {"info", "clientInfo", "offersCollection", "eventsCollection"}) json.erase(own);
  DropZeros(json);
  return json;
}

}  // namespace

std::string SharedProfile() { return SharedParts(*MetaServer::Profile()).dump(); }

std::string DifferencesFromHeldProfile(Journey& journey) {
  std::string differences;
  const auto shown = SharedParts(*MetaServer::Profile());
  journey.StandIn().EditProfile(MetaServer::Profile()->Id(), [&](const Profile& held) {
    for (const auto& change : nlohmann::json::diff(SharedParts(held), shown)) differences += change.dump() + "\n";
  });
  return differences;
}

}  // namespace game
