// Claims the reward of players who have installed the game by a link that promises one, and keeps it until the lobby
// shows it.
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "meta/items/item.h"
#include "meta/server/of_player.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/tasks/task.h"

namespace game {
class AttributionData;
class IAttributionSdk;
}  // namespace game

namespace game::daily {

class DeepLinkManager final : public Object {
 public:
  DeepLinkManager(std::shared_ptr<IAttributionSdk> sdk, std::shared_ptr<AttributionData> data);

  void StartListening();
  const Items& ReceivedReward() const { return *_receivedReward; }
  Items TakeReceivedReward() { return std::exchange(*_receivedReward, {}); }

 private:
  void OnDeepLinkReceived(const std::string& json);
  Task<> GetInstallRewardAsync();

  const std::shared_ptr<IAttributionSdk> _sdk;
  const std::shared_ptr<AttributionData> _data;
  OneAtATime _claim;
  OfPlayer<Items> _receivedReward;
};

}  // namespace game::daily
