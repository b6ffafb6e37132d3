// A player's public face.
#pragma once

#include <cstdint>
#include <string>

namespace protomodel::player {

// What can be shown of the own player and of others alike.
struct IProfile {
  virtual ~IProfile() = default;

  virtual const std::string& Id() const = 0;
  virtual const std::string& Name() const = 0;
  virtual const std::string& Icon() const = 0;  // id of the selected avatar
  virtual const std::string& Frame() const = 0;
  virtual const std::string& Tag() const = 0;
  virtual const std::string& SimVersion() const = 0;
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
