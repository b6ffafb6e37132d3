// Another player, as the backend shows it.
#pragma once

#include "protomodel/player/i_profile.h"
#include "protomodel/player/profile.proto.h"

namespace protomodel::player {

// Answers the shared profile interface straight from stored fields, without config, clock or
// inventory.
struct ProfilePreview final : ProfilePreviewFields, IProfile {
  const String& Id() const override { return id; }
  const String& Name() const override { return name; }
  const String& Icon() const override { return icon; }
  const String& Frame() const override { return frame; }
  const String& Tag() const override { return tag; }
  const String& SimVersion() const override { return simVersion; }
  // The preview's rating stands in for the highest total that the own profile keeps in
  // ratingTotalMax.
  int RatingTotalMax() const override { return rating; }
  std::int64_t Modified() const override { return modified; }
  bool HasNewIcon() const override { return false; }
  bool HasNewFrame() const override { return false; }
  // A ready-made flag: neither the time nor the privacy argument changes the answer.
  bool GetSubscriptionStatus(std::int64_t, bool) const override { return subsActive; }
};

}  // namespace protomodel::player
