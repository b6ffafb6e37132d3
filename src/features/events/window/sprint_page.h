// The page of a sprint: points from battles, and rewards along the way.
#pragma once

#include <cstdint>
#include <string>

#include "features/events/leaderboards/leaderboard_page.h"
#include "features/events/window/event_page.h"
#include "features/events/window/event_pass.h"
#include "features/purchases/plates.h"
#include "framework/pools/local_pool.h"
#include "meta/server/operations/results.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/label.h"
#include "platform/ui/scroll_view.h"
#include "ui/items/reward_card.h"
#include "ui/widgets/button.h"

namespace protomodel::events {
// A declaration is enough here, as the header only takes the config by reference. The full type is
// needed where its fields are read.
struct SprintConfig;
}  // namespace protomodel::events

namespace game::events {

// What the page needs besides the event and its config. The pass model's type is written with its
// namespace because the member has the same name as the type.
struct SprintEventSubScreenModel final : EventWindowSubScreenModelBase {
  bool HasLeaderboard = false;
  game::events::BuyEventPassButtonModel BuyEventPassButtonModel;
  LeaderboardPlaceAndRewardsPreviewModel LeaderboardPlaceModel;
};

// Worked out by StateOf on demand and not kept anywhere. NotTaken covers both a reward that is
// still ahead and a premium one that is reached but locked.
enum class SprintRewardState : std::uint8_t { NotTaken, ReadyToTake, Taken };

// One reward on the way, with the bar that leads to it from the one before.
class SprintEventProgressItem final : public Component {
 public:
  // StepsOf fills the first three fields by position and the last two after sorting, so the order
  // of the fields matters.
  struct Step {
    int Points = 0;
    bool IsPremium = false;
    std::string Reward;
    int PreviousPoints = 0;
    bool IsLast = false;
  };

  // Static, so the page can ask about a step without having an item for it. It depends on nothing
  // but the two arguments.
  static SprintRewardState StateOf(const InGameEvent& event, const Step& step);

  // Hides itself, and logs an error, for a reward without items.
  void Initialize(EventPtr event, Step step, std::function<Task<>()> onBuyEventPass);
  void Visit(Fields& fields) override;

 protected:
  // The subscription is made on waking and not in Initialize, which runs again for each reuse. The
  // handler reads the current _step, so it stays right when the item is given another one.
  void OnWake() override { _card->OnClickCommon.Subscribe(this, &SprintEventProgressItem::OnCardClicked); }

 private:
  void ShowProgress();
  Task<> OnCardClicked();
  void ShowBuyEventPass();
  Task<> CollectReward();

  Ref<UIRewardCard> _card;
  Ref<CanvasGroup> _cardFade;
  Ref<GameObject> _readyToTake;
  Ref<GameObject> _taken;
  Ref<GameObject> _premium;
  Ref<GameObject> _locked;
  Ref<Image> _progress;
  Ref<GameObject> _reached;
  Ref<Label> _targetPoints;
  Ref<Label> _currentPoints;
  Ref<GameObject> _currentPointsPlate;
  Ref<GameObject> _tailObject;  // behind the last reward the points go on
  Ref<GameObject> _tailFillObject;
  Ref<Label> _tailHandleText;

  EventPtr _event;
  Step _step;
  std::shared_ptr<Item> _item;
  // Starts the purchase of the pass; the page supplies it, so the item needs no link to the page
  // itself.
  std::function<Task<>()> _onBuyEventPass;
};

class SprintEventProgressItemPool final : public BaseLocalPool<SprintEventProgressItem> {};

// Offers points for watching an ad. It only passes the click on through Clicked; the page starts
// the ad.
class SprintEventWatchAdsButton final : public Component {
 public:
  AsyncEvent<> Clicked;

  void Initialize(int score, std::string adId);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowAvailability();

  Ref<UIButton> _button;
  Ref<Label> _score;
  Ref<GameObject> _adsNotAvailableState;
  // Empty until Initialize, which the availability handler uses to tell that there is no ad to
  // check yet.
  std::string _adId;
  // The handler captures this and the ads manager is a global service, so the subscription is kept
  // here and must not outlive the button.
  Subscription _onAvailability;
};

class SprintEventSubScreen final : public EventPage<SprintEventSubScreenModel> {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void Fill(bool isUpdate) override;
  // Gives the rows back to the pool, from which the next fill takes them again.
  void Clear() override { _progressItemPool->ReleaseMany(_progressItems); }
  void TryInitLeaderboardMode();
  void InitializeProgressItems(const protomodel::events::SprintConfig& sprint, bool isUpdate);
  Task<> ScrollTo(std::size_t index);
  void TryProposePass(const std::vector<SprintEventProgressItem::Step>& steps);
  void InitializeAdsWatchButton(const protomodel::events::SprintConfig& sprint);

  Task<> CollectReadyRewards();
  // False means that the player asked for the pass himself; TryProposePass passes true for an
  // offer that the page makes.
  Task<> BuyEventPass() { return Actions().OnBuyEventPass(EventId(), false); }
  // Rules and rewards share one action, and the flag picks between them: true for the rules, false
  // for the rewards.
  Task<> ShowRules() { return Actions().OnShowTournamentInfo(true, EventId()); }
  Task<> ShowRewards() { return Actions().OnShowTournamentInfo(false, EventId()); }
  Task<> GoToLeaderboard() { return Actions().OnGoToLeaderboard(EventId()); }
  Task<> WatchAds() { return Actions().WatchSprintAds(EventId()); }

  Ref<Label> _title;
  Ref<Label> _description;
  Ref<Label> _pointsDescription;
  Ref<Label> _pointsCollected;
  Ref<purchases::TimerPlate> _timer;
  Ref<EventPicture> _image;
  Ref<SprintEventProgressItemPool> _progressItemPool;
  Ref<ScrollView> _progressItemsScrollRect;
  int _scrollItemsThreshold = 5;  // with more of them the list scrolls
  Ref<UIButton> _collectReadyRewards;
  Ref<BuyEventPassButtonView> _buyEventPassButtonView;
  Ref<LeaderboardPlaceAndRewardsPreviewView> _leaderboardPlaceAndRewardsView;
  Ref<UIButton> _rulesButton;
  Ref<GameObject> _placeChangedNotificator;
  Ref<GameObject> _newLeaderboardNotificator;
  Ref<SprintEventWatchAdsButton> _watchAdsButton;

  // In the order of the sorted steps, so an index into the steps is also an index into the rows,
  // as ScrollTo requires.
  std::vector<Ref<SprintEventProgressItem>> _progressItems;
  LatestLoad _scrolling;
};

}  // namespace game::events
