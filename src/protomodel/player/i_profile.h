// A player's public face.
#pragma once

#include <cstdint>

#include "protomodel/runtime/string.h"

namespace protomodel::player {

// The facts of a profile that can be shown of the own player and of others alike.
struct IProfile {
  virtual ~IProfile() = default;

  virtual const String& Id() const = 0;
  virtual const String& Name() const = 0;
  virtual const String& Icon() const = 0;  // id of the selected avatar
  virtual const String& Frame() const = 0;
  virtual const String& Tag() const = 0;
  virtual const String& SimVersion() const = 0;
  virtual int RatingTotalMax() const = 0;
  virtual std::int64_t Modified() const = 0;
  virtual bool HasNewIcon() const = 0;
  virtual bool HasNewFrame() const = 0;

  // Whether the subscription is active. With `respectPrivacy` the answer is what other players may see.
  virtual bool GetSubscriptionStatus(std::int64_t now, bool respectPrivacy) const = 0;

  // Whether the two can play together.
  bool IsSimEquals(const IProfile& player) const { return SimVersion() == player.SimVersion(); }
};

}  // namespace protomodel::player
