/*
 * Shows the final place and rewards of an ended leaderboard, driven by a parcel in the player's
 * mail. The prioritized feature leads to the state while such a parcel waits. The state claims it
 * before loading the window and keeps the parcel, the event id and the model for the later steps.
 * The window only displays the model and forwards clicks, and claiming marks the parcel as shown
 * and moves on to the reward reveal.
 */
#include "features/events/leaderboards/event_finished.h"

#include "features/events/leaderboards/leaderboard_statuses.h"
#include "features/events/leaderboards/tournament_info.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "framework/storage/data_provider.h"
#include "meta/events/meta_events.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/player/mail/mail.proto.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/mail.h"
#include "ui/routes/reward_states.h"
#include "ui/states/overlay_state.h"
#include "ui/windows/register_screen.h"

namespace game::events {
namespace {

using protomodel::player::mail::Parcel;
using protomodel::player::mail::ParcelType;

// The word class inside the template argument declares EventFinishedState in this unnamed
// namespace, so the logger can bear its name before the definition below.
const LoggerOf<class EventFinishedState> s_log;

// The message of a leaderboard's parcel. The place counts from 0.
struct LeaderboardRewardMailMessagePayload {
  std::string eventId;
  int place = 0;
  int points = 0;

  // These names are the keys in the parcel's JSON message, so they must match what the backend
  // writes.
  void Visit(Fields& fields) {
    fields("eventId", eventId);
    fields("place", place);
    fields("points", points);
  }
};

std::optional<LeaderboardRewardMailMessagePayload> TryDeserialize(const Parcel& parcel) {
  if (parcel.type != ParcelType::EventLeaderboard) {
    s_log.Error("Parcel has wrong type. Expected {0}, received: {1}", ParcelType::EventLeaderboard, parcel.type);
    return std::nullopt;
  }
  auto message = JsonSerializer().Deserialize<LeaderboardRewardMailMessagePayload>(parcel.message);
  // The id is the test of success, as nothing can be looked up without it. A message that lacks
  // the key leaves the id at its empty default and is refused.
  if (!message.eventId.empty()) return message;
  s_log.Error("Failed to deserialize mail. Error: {0}", parcel.message);
  return std::nullopt;
}

// The rewards are the player's already when the window opens. It stays until he has looked at them.
class EventFinishedState final : public OverlayState<LeaderboardFinishedWindow, IStateController<>> {
 public:
  EventFinishedState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IMailFacade> mail,
                     std::shared_ptr<IRewardStateResolver> rewards, std::shared_ptr<IAssetProvider> assetProvider)
      : OverlayState(std::move(resolver)),
        _mail(std::move(mail)),
        _rewards(std::move(rewards)),
        _assetProvider(std::move(assetProvider)) {}

 private:
  Task<Ref<LeaderboardFinishedWindow>> LoadWindow(const EmptyPayloadType&) override { return ClaimAndLoad(); }
  // Claiming comes before loading, so no window is loaded for a parcel that can't be shown. On
  // refusal the state ends and there is no window to return. LoadWindow's payload reference isn't
  // passed into this coroutine, so it can't be held across an await.
  Task<Ref<LeaderboardFinishedWindow>> ClaimAndLoad() {
    Resources()->Attach(_assetProvider);
    if (co_await TryClaim()) co_return co_await OverlayState::LoadWindow({});
    End(StateMachineInstruction::GoBack);
    co_return nullptr;
  }
  // Relies on TryClaim having filled the model. The info click can come many times, while the
  // claim ends the state.
  Task<> Prepare(EmptyPayloadType) override {
    Window->Init(_model, _assetProvider);
    Listen(Window->InfoClicked, [this] { return ShowTournamentInfo(); });
    Listen(Window->ClaimClicked, [this] {
      ClaimRewards();
      return CompletedTask();
    });
    return CompletedTask();
  }

  // Returns true only when the parcel, the event id and the model are all set, which Prepare and
  // ClaimRewards count on.
  Task<bool> TryClaim() {
    auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    const auto [parcel, gained] = co_await _mail->TryProcessNextLeaderboardMail();
    // Disposed right after the reply, so the waiting screen covers the request alone and not the
    // checks that follow.
    waiting.Dispose();
    _parcel = parcel;
    // Every failed check leaves through here. The parcel may be null, and then only the warning is
    // written. A parcel that can't be read is marked just as one that the player has claimed.
    const auto refuse = [&](const auto&... reason) {
      s_log.Warning(reason...);
      if (parcel) _mail->MarkAsShown(*parcel);  // there is nothing to show of it
      return false;
    };
    if (!parcel) co_return refuse("Failed to process leaderboard mail");
    const auto message = TryDeserialize(*parcel);
    if (!message) co_return refuse("Failed failed to deserialize parcel");
    const auto config = MetaServer::Config();
    if (config->leaderboards.empty()) co_return refuse("Config doesn't have leaderboards table");
    // The message names only the event. Its sprint leads to the leaderboard's id, and that to the
    // leaderboard with the background image.
    const auto& sprint = config->sprintEvents.Get(message->eventId);
    if (!sprint) co_return refuse("Failed find sprint event with id: {0}", message->eventId);
    const auto& leaderboard = config->leaderboards.Get(sprint->leaderboardId);
    if (!leaderboard) co_return refuse("Failed find leaderboard with id: {0}", sprint->leaderboardId);

    _eventId = message->eventId;
    // The message counts places from 0 and the window from 1, so place 0 is shown as 1. Analytics
    // below gets the same number as the player sees.
    _model = {.Place = message->place + 1,
              .BackgroundImageKey = leaderboard->eventCompletedPopupBackgroundImage,
              .RewardItems = ItemParser::MergeItems(ItemParser::Parse(parcel->items, *config), *config)};
    ZellAnalytics::ShowTournamentEndWindow(_eventId, _model.Place);
    // A leaderboard can end without rewards for the player. The window is still reported and
    // shown, but no gain of items is.
    if (!_model.RewardItems.empty())
      ZellAnalytics::ItemGain(ItemGainedEvent().Setup(
          _model.RewardItems, ItemSource{.gainedSourceType = ItemSource::SourceType::RatingEventComplete,
                                         .sourceTournamentEventInfo = {{_eventId, _model.Place}}}));
    co_return true;
  }

  // Grants nothing by itself: it marks the parcel as shown and leads to the reveal. The parcel
  // can't be null here, as the window opens only after TryClaim has succeeded.
  void ClaimRewards() {
    _mail->MarkAsShown(*_parcel);
    const auto reveal = _rewards->Show({.addedItems = _model.RewardItems,
                                        .sourceWidget = Type::Of<LeaderboardFinishedWindow>(),
                                        .obtainSource = ObtainSource::LeaderboardRewards});
    // None means that the reveal gives no way onward, so the state goes back instead.
    End(reveal == StateMachineInstruction::None ? StateMachineInstruction::GoBack : reveal);
  }

  // Runs as a child and doesn't end this state, so the player can still claim after closing the
  // info.
  Task<> ShowTournamentInfo() {
    return RunChild(GoTo<TournamentInfoState>(
        Services, {TournamentInfoModel::PopupState::Finished, TournamentInfoModel::PopupTap::Rules, _eventId}));
  }

  const std::shared_ptr<IMailFacade> _mail;
  const std::shared_ptr<IRewardStateResolver> _rewards;
  const std::shared_ptr<IAssetProvider> _assetProvider;
  LeaderboardFinishedWindowModel _model;
  std::string _eventId;
  // Kept from TryClaim until the claim click, when it is needed to mark the parcel.
  ParcelPtr _parcel;
};

class EventFinishedStateFeaturePrioritization final : public Implements<IPrioritizingFeature> {
 public:
  EventFinishedStateFeaturePrioritization(std::shared_ptr<IMailGetter> mailGetter, std::shared_ptr<Resolver> resolver)
      : _mailGetter(std::move(mailGetter)), _resolver(std::move(resolver)) {}

  std::string FeatureName() const override { return FeatureNames::featureLeaderboardsEventEnd; }
  bool IgnoreInHistory() const override { return true; }  // the parcel is claimed, so no way leads back here
  // The mail is asked anew at each call, and null says that there is nothing to show now.
  InstructionPtr TryGetStateMachineInstruction() override {
    return _mailGetter->HasLeaderboardMail() ? GoTo<EventFinishedState>(_resolver) : nullptr;
  }

 private:
  const std::shared_ptr<IMailGetter> _mailGetter;
  const std::shared_ptr<Resolver> _resolver;
};

}  // namespace

// Passes the buttons' asynchronous clicks on to the window's own events, which the state listens
// to in Prepare. The state thus needs no access to the buttons.
void LeaderboardFinishedWindow::OnAwake() {
  _claimRewardButton->ClickedAsync.PassTo(this, ClaimClicked);
  _infoButton->ClickedAsync.PassTo(this, InfoClicked);
}

void LeaderboardFinishedWindow::Init(const LeaderboardFinishedWindowModel& model,
                                     std::shared_ptr<IAssetProvider> assetProvider) {
  // The format is one of the visited fields, so "#{0}" is only its default. With it, place 3 reads
  // "#3".
  _placeText->SetText(Format(_placeFormat, model.Place));
  // Cards of an earlier Init go back to the pool before new ones are taken from it.
  _cardsPool->ReleaseMany(_cardViews);
  for (const auto& item : model.RewardItems)
    _cardViews.emplace_back(_cardsPool->GetOrCreate(_rewardsContainer))->Initialize(item);
  _backgroundImage->Show(model.BackgroundImageKey, std::move(assetProvider));
}

void LeaderboardFinishedWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_backgroundImage", _backgroundImage);
  fields("_claimRewardButton", _claimRewardButton);
  fields("_infoButton", _infoButton);
  fields("_placeText", _placeText);
  fields("_rewardsContainer", _rewardsContainer);
  fields("_cardsPool", _cardsPool);
  fields("_placeFormat", _placeFormat);
}

void RegisterEventFinished(ContainerBuilder& builder) {
  RegisterScreen<EventFinishedState, LeaderboardFinishedWindow, LeaderboardFinishedWindow>(builder);
  // Registered by its interfaces, so whoever gathers the prioritizing features finds it without
  // knowing this class, which is local to this unit.
  builder.Register<EventFinishedStateFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::events
