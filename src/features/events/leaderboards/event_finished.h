// Tells the player his final place when a leaderboard has ended, and hands over what he has won.
#pragma once

#include <string>
#include <vector>

#include "features/events/window/event_page.h"
#include "meta/items/item.h"
#include "platform/ui/label.h"
#include "ui/items/reward_card.h"
#include "ui/widgets/button.h"
#include "ui/windows/light_window.h"

namespace game::events {

struct LeaderboardFinishedWindowModel {
  int Place = 0;  // from 1
  std::string BackgroundImageKey;
  Items RewardItems;
};

class LeaderboardFinishedWindow final : public RawLightUIWindow<LeaderboardFinishedWindow> {
 public:
  AsyncEvent<> InfoClicked;
  AsyncEvent<> ClaimClicked;

  void Init(const LeaderboardFinishedWindowModel& model, std::shared_ptr<IAssetProvider> assetProvider);
  bool CanCloseByEsc() const override { return false; }
  void Visit(Fields& fields) override;

 private:
  void OnAwake() override;

  Ref<EventPicture> _backgroundImage;
  Ref<UIButton> _claimRewardButton;
  Ref<UIButton> _infoButton;
  Ref<Label> _placeText;
  Ref<Transform> _rewardsContainer;
  Ref<UIRewardCardPool> _cardsPool;
  std::string _placeFormat = "#{0}";
  std::vector<Ref<UIRewardCard>> _cardViews;
};

// Its popup comes in the lobby while a leaderboard's parcel waits.
void RegisterEventFinished(ContainerBuilder& builder);

}  // namespace game::events
