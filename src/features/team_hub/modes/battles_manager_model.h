// The model of the battle mode window, which its state hands to the tabs.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "meta/items/item.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/requests.proto.h"

namespace game::team_hub {

struct BattlesManagerModel {
  bool IsLoadingArtFeatureActive = false;
  std::function<Task<>(std::string rewardId, std::shared_ptr<const Item> item)> OnRewardCollected;  // of a chapter
  std::function<Task<>(protomodel::requests::BattleMode)> OnBattleModeChosen;
};

// The tutorial's chapters. It stands on the object of the bootcamp's tab.
class IBootcampWidget : public virtual Object {
 public:
  Event<bool> NotificationStatusUpdate;

  virtual Task<> Initialize(std::shared_ptr<protomodel::player::Profile> profile, BattlesManagerModel model) = 0;
  virtual Task<bool> TryHideContent() = 0;
  virtual bool HasNotifications() const = 0;
  virtual bool IsContentShown() const = 0;
};

}  // namespace game::team_hub
