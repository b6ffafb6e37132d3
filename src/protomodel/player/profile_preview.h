// Another player, as the backend shows it.
#pragma once

#include "protomodel/player/i_profile.h"
#include "protomodel/player/profile.proto.h"

namespace protomodel::player {

struct ProfilePreview final : ProfilePreviewFields, IProfile {
  const std::string& Id() const override { return id; }
  const std::string& Name() const override { return name; }
  const std::string& Icon() const override { return icon; }
  const std::string& Frame() const override { return frame; }
  const std::string& Tag() const override { return tag; }
  const std::string& SimVersion() const override { return simVersion; }
  int RatingTotalMax() const override { return rating; }
  std::int64_t Modified() const override { return modified; }
  bool HasNewIcon() const override { return false; }
  bool HasNewFrame() const override { return false; }
  bool GetSubscriptionStatus(std::int64_t, bool) const override { return subsActive; }
};

}  // namespace protomodel::player
