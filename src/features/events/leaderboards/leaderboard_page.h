// The page of a sprint's leaderboard, and the small views that lead to it.
#pragma once

#include <string>

#include "features/events/leaderboards/leaderboard_view.h"
#include "features/events/leaderboards/tournament_info.h"
#include "features/events/window/event_page.h"
#include "features/purchases/plates.h"
#include "ui/widgets/button.h"

namespace game::events {

// The line between two rewards that the player's place has crossed since he last looked.
struct PlayerCrossedRewardLineModel {
  enum class State : std::uint8_t { Up, Down };
  // Starts as Up, the first enumerator, which says nothing as long as CrossedTop is 0.
  State ViewState{};
  int CrossedTop = 0;  // 0 for none
};

struct LeaderboardEventSubScreenModel final : EventWindowSubScreenModelBase {
  // The type is written with its namespaces because the member has the same name and hides it
  // inside this struct.
  game::events::LeaderboardModel LeaderboardModel;
  RewardItems PreviewRewards;
  PlayerCrossedRewardLineModel CrossedLine;
  std::string BackgroundImage;
};

// Keeps no state between calls: each CreateOrNull asks the getters anew and returns a model of its
// own.
class LeaderboardSubScreenModelCreator final : public Object {
 public:
  LeaderboardSubScreenModelCreator(GetConfig getConfig, GetProfile getProfile,
                                   std::shared_ptr<LeaderboardModelCreator> models,
                                   std::shared_ptr<LeaderboardStatusStorage> storage)
      : _getConfig(std::move(getConfig)),
        _getProfile(std::move(getProfile)),
        _models(std::move(models)),
        _storage(std::move(storage)) {}

  // Null for an event without a leaderboard.
  Task<SubScreenModelPtr> CreateOrNull(EventPtr event,
                                       std::shared_ptr<const protomodel::events::InGameEventConfig> eventConfig,
                                       CancellationToken token) const;

 private:
  // A getter and not a configuration, so that a page opened later is built from what is current
  // then. The same goes for the profile.
  const GetConfig _getConfig;
  const GetProfile _getProfile;
  const std::shared_ptr<LeaderboardModelCreator> _models;
  // The line that the page shows is whatever has been recorded here, so this has to be the storage
  // that the statuses are saved to.
  const std::shared_ptr<LeaderboardStatusStorage> _storage;
};

// A click takes it away.
class PlayerCrossedRewardLineView final : public Component {
 public:
  // Sets text and colours only. Whether the notice is visible is decided by the page, in Fill.
  void Init(const PlayerCrossedRewardLineModel& model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _invisibleButton->Clicked.Subscribe(this, &PlayerCrossedRewardLineView::Hide); }

 private:
  void Hide();

  // The look of the notice for one direction. The view holds two of these, and Init picks one by
  // the model's state.
  struct ColorPreset {
    Color _upBackgroundColor;
    Color _upForegroundColor;
    Color _textColor;
    // The key of a translation, not the text itself. The number of the line is put into the
    // translated text, such as 3 for a rise into the first three places.
    std::string _titleFormatLocale;
    void Visit(Fields& fields);
  };

  Ref<Label> _titleText;
  // All images of this list get one colour, and those of the next list another.
  std::vector<Ref<Image>> _foregroundImages;
  std::vector<Ref<Image>> _backgroundImages;
  Ref<UIButton> _invisibleButton;
  ColorPreset _upColorPreset;
  ColorPreset _downColorPreset;
};

// The refresh timer is the one part that moves by itself, on each late frame; the rest changes
// when Fill runs.
class LeaderboardSubscreenView final : public EventPage<LeaderboardEventSubScreenModel> {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  // With isUpdate false the visibility of the crossing notice is set either way; with true the
  // notice can appear but not vanish.
  void Fill(bool isUpdate) override;
  // Rules and rewards are opened by the same action, and the flag tells them apart: true for the
  // rules, false for the rewards.
  Task<> ShowRules() { return Actions().OnShowTournamentInfo(true, EventId()); }
  Task<> ShowRewards() { return Actions().OnShowTournamentInfo(false, EventId()); }
  void GoToEvent() { Actions().OnSwitchToEventInfo(); }

  Ref<LeaderboardView> _leaderboardView;
  Ref<RewardsListView> _rewardsListView;
  Ref<purchases::TimerPlate> _refreshTimer;
  Ref<UIButton> _infoButton;
  Ref<UIButton> _showRewardsButton;
  Ref<UIButton> _eventInfoButton;
  Ref<EventPicture> _backgroundImage;
  Ref<PlayerCrossedRewardLineView> _playerCrossedRewardLineView;
};

struct LeaderboardPlaceAndRewardsPreviewModel {
  TournamentInfoPlayerPlaceModel PlayerPlace;
  RewardItems Rewards;
};

// The player's place and the best rewards, on the page of a sprint.
class LeaderboardPlaceAndRewardsPreviewView final : public Component {
 public:
  // Raised through the buttons once OnWake has connected them.
  AsyncEvent<> GoToLeaderboard;
  AsyncEvent<> ShowRewards;

  void Init(const LeaderboardPlaceAndRewardsPreviewModel& model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<TournamentInfoPlayerPlaceView> _playerPlaceView;
  Ref<RewardsListView> _rewardsListView;
  Ref<UIButton> _goToLeaderboardButton;
  Ref<UIButton> _showRewardsButton;
};

// The place in the season's leaderboard, in the main menu.
struct LeaderboardLobbyStatusModel {
  // Handed to the listeners of GoToLeaderboard on a click.
  std::string EventId;
  // A key, translated each time the texts are shown, so that the view can follow a change of
  // language without a new model.
  std::string EventTitleLocale;
  TournamentInfoPlayerPlaceModel PlaceModel;
};

class LeaderboardLobbyStatusView final : public Component {
 public:
  // The string lives only as long as the call that raises the event, so a listener that needs the
  // id later, for instance in a task, has to copy it.
  Event<const std::string&> GoToLeaderboard;  // with the event's id

  void Init(const std::optional<LeaderboardLobbyStatusModel>& model);  // hidden without one
  // Public, so that a click can also be raised from code. The id is taken from the model as it is
  // at that moment.
  void RaiseClick() { GoToLeaderboard.Raise(_model ? _model->EventId : ""); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowTexts();

  Ref<Label> _title;
  Ref<TournamentInfoPlayerPlaceView> _placeView;
  Ref<UIButton> _button;
  // Empty while the view is hidden. ShowTexts and RaiseClick both work from this copy, so Init is
  // the single place that changes what they use.
  std::optional<LeaderboardLobbyStatusModel> _model;
};

}  // namespace game::events
