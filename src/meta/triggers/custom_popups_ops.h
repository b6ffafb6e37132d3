// The popups that the configuration defines, such as news.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "meta/triggers/trigger_subscriber.h"
#include "protomodel/custompopup/customPopup.proto.h"

namespace game {

// Every trigger drops the player's popups that are no longer valid, and activates those that it starts. A popup starts
// once for as long as its entry lives, whether it was shown or not. The entries are in the client's part of the
// profile.
class CustomPopupsOps final : public Implements<ITriggerProcessor> {
 public:
  Task<> Update(TriggerType trigger, TriggerParameters param) override;

  static std::vector<std::string> GetOutDatedCustomPopups(const Profile& profile, const Config& config,
                                                          std::int64_t now);
  static std::vector<protomodel::custompopup::CustomPopupState> GeneratePopups(TriggerType trigger,
                                                                               const TriggerParameters& param,
                                                                               std::int64_t now, const Profile& profile,
                                                                               const Config& config);
};

}  // namespace game
