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
#include "ui/states/register_screen.h"

namespace game::events {
namespace {

using protomodel::player::mail::Parcel;
using protomodel::player::mail::ParcelType;

const LoggerOf<class EventFinishedState> s_log;

// The message of a leaderboard's parcel. The place counts from 0.
struct LeaderboardRewardMailMessagePayload {
  std::string eventId;
  int place = 0;
  int points = 0;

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
  if (!message.eventId.empty()) return message;
  s_log.Error("Failed to deserialize mail. Error: {0}", parcel.message);
  return std::nullopt;
}

// The rewards are the player's already when the window opens: closing it in another way leads to them too.
class EventFinishedState final : public BasicViewState<LeaderboardFinishedWindow> {
 public:
  using Payload = EmptyPayloadType;
  EventFinishedState(std::shared_ptr<ISharedViewLoader<LeaderboardFinishedWindow>> viewLoader,
                     std::shared_ptr<IUIContainer> uiContainer, std::shared_ptr<Resolver> resolver,
                     std::shared_ptr<IMailFacade> mail, std::shared_ptr<IRewardStateResolver> rewards,
                     std::shared_ptr<IAssetProvider> assetProvider)
      : BasicViewState(std::move(viewLoader), std::move(uiContainer)),
        _resolver(std::move(resolver)),
        _mail(std::move(mail)),
        _rewards(std::move(rewards)),
        _assetProvider(std::move(assetProvider)) {}

  Task<> OnStart(EmptyPayloadType payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    resources->Attach(_assetProvider);
    if (co_await TryClaim())
      co_await BasicViewState::OnStart(payload, resources, children, token);
    else
      GoBack();
  }

 protected:
  Task<> SetInitialViewState(Ref<LeaderboardFinishedWindow> view, CancellationToken) override {
    view->Init(_model, _assetProvider);
    return CompletedTask();
  }
  void SubscribeOnInput(Ref<LeaderboardFinishedWindow> view) override {
    view->InfoClicked.Subscribe(this, &EventFinishedState::ShowTournamentInfo);
    view->ClaimClicked.Subscribe(this, &EventFinishedState::ClaimRewards);
  }
  void UnsubscribeOnInput(Ref<LeaderboardFinishedWindow> view) override {
    view->InfoClicked.Unsubscribe(this, &EventFinishedState::ShowTournamentInfo);
    view->ClaimClicked.Unsubscribe(this, &EventFinishedState::ClaimRewards);
  }
  Task<> HideView(CancellationToken token) override {
    return View ? BasicViewState::HideView(std::move(token)) : CompletedTask();
  }
  void OnCloseButtonPressed() override {
    if (!_isInfoShown) ClaimRewards().Forget();
  }

 private:
  Task<bool> TryClaim() {
    auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    const auto [parcel, gained] = co_await _mail->TryProcessNextLeaderboardMail();
    waiting.Dispose();
    _parcel = parcel;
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
    const auto& sprint = config->sprintEvents.Get(message->eventId);
    if (!sprint) co_return refuse("Failed find sprint event with id: {0}", message->eventId);
    const auto& leaderboard = config->leaderboards.Get(sprint->leaderboardId);
    if (!leaderboard) co_return refuse("Failed find leaderboard with id: {0}", sprint->leaderboardId);

    _eventId = message->eventId;
    _model = {.Place = message->place + 1,
              .BackgroundImageKey = leaderboard->eventCompletedPopupBackgroundImage,
              .RewardItems = ItemParser::MergeItems(ItemParser::Parse(parcel->items, *config), *config)};
    ZellAnalytics::ShowTournamentEndWindow(_eventId, _model.Place);
    if (!_model.RewardItems.empty())
      ZellAnalytics::ItemGain(ItemGainedEvent().Setup(
          _model.RewardItems, ItemSource{.gainedSourceType = ItemSource::SourceType::RatingEventComplete,
                                         .sourceTournamentEventInfo = {{_eventId, _model.Place}}}));
    co_return true;
  }

  Task<> ClaimRewards() {
    _mail->MarkAsShown(*_parcel);
    const auto reveal = _rewards->Show({.addedItems = _model.RewardItems,
                                        .sourceWidget = Type::Of<LeaderboardFinishedWindow>(),
                                        .obtainSource = ObtainSource::LeaderboardRewards});
    CompletionSource.TrySetResult(reveal == StateMachineInstruction::None ? StateMachineInstruction::GoBack : reveal);
    return CompletedTask();
  }

  Task<> ShowTournamentInfo() {
    _isInfoShown = true;
    const Subscription end([self = SharedOf(this)] { self->_isInfoShown = false; });
    co_await RunToDispose(Create<TournamentInfoState>(ControllerChildren, _resolver),
                          {TournamentInfoModel::PopupState::Finished, TournamentInfoModel::PopupTap::Rules, _eventId},
                          LifecycleCancellationToken());
  }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IMailFacade> _mail;
  const std::shared_ptr<IRewardStateResolver> _rewards;
  const std::shared_ptr<IAssetProvider> _assetProvider;
  LeaderboardFinishedWindowModel _model;
  std::string _eventId;
  ParcelPtr _parcel;
  bool _isInfoShown = false;
};

class EventFinishedStateFeaturePrioritization final : public Implements<IPrioritizingFeature> {
 public:
  EventFinishedStateFeaturePrioritization(std::shared_ptr<IMailGetter> mailGetter, std::shared_ptr<Resolver> resolver)
      : _mailGetter(std::move(mailGetter)), _resolver(std::move(resolver)) {}

  std::string FeatureName() const override { return FeatureNames::featureLeaderboardsEventEnd; }
  bool IgnoreInHistory() const override { return true; }  // the parcel is claimed, so no way leads back here
  InstructionPtr TryGetStateMachineInstruction() override {
    return _mailGetter->HasLeaderboardMail() ? GoTo<EventFinishedState>(_resolver) : nullptr;
  }

 private:
  const std::shared_ptr<IMailGetter> _mailGetter;
  const std::shared_ptr<Resolver> _resolver;
};

}  // namespace

void LeaderboardFinishedWindow::OnAwake() {
  _claimRewardButton->ClickedAsync.Subscribe(this, &LeaderboardFinishedWindow::RaiseClaim);
  _infoButton->ClickedAsync.Subscribe(this, &LeaderboardFinishedWindow::RaiseInfo);
}

void LeaderboardFinishedWindow::Init(const LeaderboardFinishedWindowModel& model,
                                     std::shared_ptr<IAssetProvider> assetProvider) {
  _placeText->SetText(Format(_placeFormat, model.Place));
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
  builder.Register<EventFinishedStateFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::events
