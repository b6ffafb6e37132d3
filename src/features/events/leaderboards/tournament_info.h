// Explains a leaderboard: what each place brings, and how often it is refreshed.
#pragma once

#include <string>
#include <vector>

#include "features/events/leaderboards/leaderboard_models.h"
#include "framework/pools/local_pool.h"
#include "meta/server/follow_profile.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/states/overlay_state.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::events {

// All that the popup shows, gathered once when it opens. The defaults make up the model for a
// missing leaderboard, so they have to stay displayable without any further data.
struct TournamentInfoModel {
  enum class PopupState : std::uint8_t { Active, Finished };
  enum class PopupTap : std::uint8_t { Rewards, Rules };
  struct PlaceRewards {
    int Place = 0;  // the last that gets them; below 1 for everybody else
    RewardItems Rewards;
  };

  PopupState State = PopupState::Finished;
  PopupTap Tab = PopupTap::Rules;
  TournamentInfoPlayerPlaceModel PlaceModel;
  // The creator sorts these by rising place with everybody else last, and the window shows them in
  // this order.
  std::vector<PlaceRewards> RewardsByPlace;
  // In whole minutes, so a rate below one minute gives 0.
  int LeaderboardUpdateCooldownMin = 0;
  // Can be empty, so test it before a call.
  std::function<TimeSpan()> GetRemainRefreshTime;
};

// Keeps only its sources and no result, so each call of Create reads the configuration and the
// place afresh.
class TournamentInfoModelCreator final : public Object {
 public:
  TournamentInfoModelCreator(GetConfig getConfig, std::shared_ptr<LeaderboardModelCreator> models,
                             std::shared_ptr<LeaderboardStatusChecker> checker)
      : _getConfig(std::move(getConfig)), _models(std::move(models)), _checker(std::move(checker)) {}

  // Empty, with an error in the log, for an event without a leaderboard.
  TournamentInfoModel Create(TournamentInfoModel::PopupState state, TournamentInfoModel::PopupTap tab,
                             const std::string& sprintId) const;
  // The place alone, to refresh an open popup without building its tiers again or changing its
  // tab.
  TournamentInfoPlayerPlaceModel CreatePlace(const std::string& sprintId) const {
    return _models->CreatePlayerPlace(sprintId);
  }

 private:
  const GetConfig _getConfig;
  const std::shared_ptr<LeaderboardModelCreator> _models;
  const std::shared_ptr<LeaderboardStatusChecker> _checker;
};

// "Your place: 3", or how many points are missing.
class TournamentInfoPlayerPlaceView final : public Component {
 public:
  void Init(const TournamentInfoPlayerPlaceModel& model);
  void Visit(Fields& fields) override { fields("_titleText", _titleText, "."); }

 private:
  Ref<Label> _titleText;
};

// One tier of rewards. The views are pooled, so Init has to set whatever depends on the tier, or a
// reused view would show the last one's text or colour.
class TournamentPlaceRewardsView final : public Component {
 public:
  void Init(const TournamentInfoModel::PlaceRewards& model);
  void Dispose() { _rewardsListView->Dispose(); }
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _iconImage;
  Ref<Label> _placeText;
  Ref<RewardsListView> _rewardsListView;
  Color _top1Color;
  Color _top3Color;
  Color _topDefaultColor;
};

class TournamentPlaceRewardsViewPool final : public BaseLocalPool<TournamentPlaceRewardsView> {};

// Init can be called again on the same window, as it first hands back the tier views in use.
class TournamentInfoView final : public RawLightUIWindow<TournamentInfoView> {
 public:
  void Init(TournamentInfoModel model);
  // Changes the shown text only. The place inside _model stays the one from Init, and so does the
  // decision whether the view is visible.
  void ShowPlace(const TournamentInfoPlayerPlaceModel& place) { _placeView->Init(place); }
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 private:
  void OnAwake() override;
  void OnUpdate() override;
  void OnTabSwitched(Ref<UIToggleButton> button);
  void Show(TournamentInfoModel::PopupTap tab);
  void ShowRules();

  std::vector<Ref<UIButton>> _closeButtons;
  Ref<ToggleController> _toggleController;
  Ref<GameObject> _rewardsInfoView;
  Ref<GameObject> _rulesInfoView;
  Ref<TournamentInfoPlayerPlaceView> _placeView;
  Ref<Transform> _rewardsContainer;
  Ref<TournamentPlaceRewardsViewPool> _rewardsViewPool;
  Ref<Label> _rulesText;

  // Kept after Init because the rules text reads the state and the refresh callback on later
  // updates.
  TournamentInfoModel _model;
  // The views borrowed from the pool, remembered so that the next Init can return them.
  std::vector<Ref<TournamentPlaceRewardsView>> _rewardsViews;
};

// An untouched payload means Active and Rewards, the first values of the enums, whereas an
// untouched model means Finished and Rules.
struct TournamentInfoPayload {
  TournamentInfoModel::PopupState State{};
  TournamentInfoModel::PopupTap Tab{};
  std::string SprintId;
};

// Fills the window when it opens and afterwards keeps just the player's place up to date. Tiers
// and rules keep the model they were opened with.
class TournamentInfoState final : public OverlayState<TournamentInfoView, IStateController<TournamentInfoPayload>> {
 public:
  TournamentInfoState(std::shared_ptr<Resolver> resolver, std::shared_ptr<TournamentInfoModelCreator> models,
                      std::shared_ptr<LeaderboardStatusChecker> checker)
      : OverlayState(std::move(resolver)), _models(std::move(models)), _checker(std::move(checker)) {}

 private:
  Task<> Prepare(TournamentInfoPayload payload) override {
    // Comes before the subscriptions, so that showPlace finds a window that has been filled.
    Window->Init(_models->Create(payload.State, payload.Tab, payload.SprintId));
    // The payload is captured by copy, since the callback runs long after Prepare has returned and
    // its parameter is gone.
    const auto showPlace = [=, this] { Window->ShowPlace(_models->CreatePlace(payload.SprintId)); };
    Hold(_checker->OnUpdated.Subscribe(showPlace));
    Hold(FollowProfile(this, showPlace));  // The next week may begin.
    return CompletedTask();
  }

  const std::shared_ptr<TournamentInfoModelCreator> _models;
  const std::shared_ptr<LeaderboardStatusChecker> _checker;
};

}  // namespace game::events
