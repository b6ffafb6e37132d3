#pragma once

#include <string>
#include <utility>

#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"

namespace game {

// Holds what belongs to the player who is logged in, such as the offers that he has seen:
//
//   OfPlayer<std::set<std::string>> _shownOffers;
//   _shownOffers->insert(offer->id);
//
// After a change of account it begins anew.
template <class T>
class OfPlayer {
 public:
  T& operator*() const {
    const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
    const std::string id = profile ? std::string(profile->Id()) : "";
    if (std::exchange(_playerId, id) != id) _value = T();
    return _value;
  }
  T* operator->() const { return &**this; }

 private:
  mutable std::string _playerId;
  mutable T _value{};
};

// Tells handlers of logins whether the player is another one than before.
class LastPlayer {
 public:
  bool IsReplacedBy(const protomodel::player::Profile& profile) {
    const auto former = std::exchange(_id, std::string(profile.Id()));
    return !former.empty() && former != _id;
  }

 private:
  std::string _id;
};

}  // namespace game
