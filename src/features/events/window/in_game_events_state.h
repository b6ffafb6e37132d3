// The state behind the events window: which event is shown, and all that the player does there.
#pragma once

#include <optional>
#include <string>

#include "features/events/draw/draw_model.h"
#include "features/events/leaderboards/leaderboard_page.h"
#include "features/events/window/in_game_events_window.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/storage/data_provider.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/reward_states.h"
#include "ui/states/window_state.h"

namespace game {
class IPlayerProfileOpener;
class IStateRunner;
}  // namespace game

namespace game::events {

class DrawFeaturedItemsCacher;
class DrawPurchaser;
class GachaPurchaser;

// This feature's own services, as the container has them.
struct EventServices {
  Resolver& services;

  const std::shared_ptr<ActiveEventsGetter> ActiveEvents = services.Resolve<ActiveEventsGetter>();
  const std::shared_ptr<LeaderboardsFeature> Leaderboards = services.Resolve<LeaderboardsFeature>();
  const std::shared_ptr<LeaderboardConfigFacade> LeaderboardConfigs = services.Resolve<LeaderboardConfigFacade>();
  const std::shared_ptr<LeaderboardStatusChecker> LeaderboardChecker = services.Resolve<LeaderboardStatusChecker>();
  const std::shared_ptr<LeaderboardStatusStorage> LeaderboardStorage = services.Resolve<LeaderboardStatusStorage>();
  const std::shared_ptr<LeaderboardPlaceChangeCheckerFacade> PlaceChanges =
      services.Resolve<LeaderboardPlaceChangeCheckerFacade>();
  const std::shared_ptr<LeaderboardModelCreator> LeaderboardModels = services.Resolve<LeaderboardModelCreator>();
  const std::shared_ptr<LeaderboardSubScreenModelCreator> LeaderboardPages =
      services.Resolve<LeaderboardSubScreenModelCreator>();
  const std::shared_ptr<DrawSubscreenModelCreator> DrawPages = services.Resolve<DrawSubscreenModelCreator>();
  const std::shared_ptr<DrawPurchaser> Draws = services.Resolve<DrawPurchaser>();
  const std::shared_ptr<DrawFeaturedItemsCacher> DrawFeaturedItems = services.Resolve<DrawFeaturedItemsCacher>();
  const std::shared_ptr<GachaPurchaser> Gachas = services.Resolve<GachaPurchaser>();
};

// Which event's page to show; one that doesn't run gives way to the best of its tab, and then of the window's mode.
class EventSubscreenModelResolver final : public Object {
 public:
  enum class Wish : std::uint8_t {
    Any,  // a leaderboard that the player is in comes first, unless something waits for him on the event's own page
    Event,
    Leaderboard,
  };

  EventSubscreenModelResolver(const EventServices& services, InGameEventsUIWindowMode mode)
      : _services(services), _mode(mode) {}

  // Null when there is nothing to show.
  Task<SubScreenModelPtr> ResolveAndCreateModel(std::string eventId, Wish wish, CancellationToken token) const;

 private:
  EventPtr TryFindInGameEvent(const std::string& eventId) const;
  bool ShouldCreateLeaderboardSubscreenModel(const InGameEvent& event) const;

  const EventServices& _services;
  const InGameEventsUIWindowMode _mode;
};

class InGameEventsState final : public WindowState<InGameEventsUIWindow, IInGameEventsState, IEventPageActions> {
 public:
  using Interfaces = void(IInGameEventsState);

  InGameEventsState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assetProvider,
                    std::shared_ptr<IRewardStateResolver> rewards, std::shared_ptr<IDataProvider> dataProvider,
                    std::shared_ptr<IStateRunner> stateRunner, std::shared_ptr<IPlayerProfileOpener> profiles);

  Task<> OnEventChanged(std::string eventId) override;
  void OnSwitchToEventInfo() override;
  Task<> OnGoToLeaderboard(std::string eventId) override;
  Task<> OnShowTournamentInfo(bool showRules, std::string sprintId) override;
  void OnProfileClicked(const std::string& playerId) override;
  TimeSpan GetRemainRefreshTime() override { return _services.LeaderboardChecker->GetRemainingTime(); }
  bool WasPlaceChanged(const InGameEvent& event) override;
  bool IsLeaderboardNew(const InGameEvent& event) override;

  std::vector<PurchaseButtonModel> GetPurchaseButtons(const std::string& eventId) override;
  bool IsDrawAnimationSkipped() override;
  void SetDrawAnimationSkipped(bool isSkipped) override;
  Task<> OnDrawButtonClicked(std::string eventId, int multiplier, bool wantWatchAd) override;
  Task<> OnSelectFeatureUnit(std::string eventId) override;
  Task<> OnDrawInfoButtonClicked(std::string eventId) override;
  Task<bool> CanSelectDrawItem(std::string eventId) override;

  Task<> OnBuyLootbox(std::shared_ptr<const protomodel::events::GachaConfig> gachaConfig, int amount) override;
  Task<> OnGoToUnitState(std::string cardId) override;
  Task<> OnBuyEventPass(std::string eventId, bool isProposal) override;
  Task<> WatchSprintAds(std::string eventId) override;

 private:
  using Wish = EventSubscreenModelResolver::Wish;
  enum class DrawChoice : std::uint8_t { Nothing, SelectUnit, Buy };

  Task<> Prepare(InGameEventsPayload payload) override;
  void OnShown() override;
  void OnCloseClick() override;
  void OnLedBack(InstructionPtr instruction) override { End(std::move(instruction)); }  // perhaps to another event

  // Shows a page that the player has asked for.
  Task<> ChangeSubScreen(std::string eventId, Wish wish);
  // The page that is shown, or the next best one, with new values.
  Task<> UpdateWindow();
  Task<> ShowPage(bool isUpdate);
  Task<> UpdateWhenOneEnds();
  void TryMarkLeaderboardEventWatched(const std::string& sprintId);
  void SendShowAnalyticsEvent(const EventWindowSubScreenModelBase& model) const;

  Task<bool> RunStateMachine(InstructionPtr instruction);  // says whether this state goes on

  Task<> Draw(std::string eventId, int multiplier, bool wantWatchAd);
  Task<DrawChoice> NeedToGoToSelectUnit(std::string eventId, CancellationToken untilOver);
  Task<DrawChoice> ShowDrawConfirmationPopupAndWaitResult(CancellationToken untilOver);

  const EventServices _services;
  const std::shared_ptr<IAssetProvider> _assetProvider;
  const std::shared_ptr<IRewardStateResolver> _rewards;
  const std::shared_ptr<IDataProvider> _dataProvider;
  const std::shared_ptr<IStateRunner> _stateRunner;
  const std::shared_ptr<IPlayerProfileOpener> _profiles;

  InGameEventsPayload _payload;
  std::shared_ptr<const EventSubscreenModelResolver> _pages;

  std::string _eventId;     // of the page that is shown or on its way
  std::int64_t _start = 0;  // of the event whose page is shown
  Wish _wish = Wish::Any;
  LatestLoad _pageLoad;
  LatestLoad _end;     // the wait for the first of the shown events to end
  OneAtATime _ending;  // until it is known what follows; holds back updates of the page that has ended
  bool _isShown = false;
  OneAtATime _draw;              // also holds back updates, which would tear the page from under it
  bool _wasWatchingAds = false;  // the last draw that was revealed was paid by an ad
};

}  // namespace game::events
