/*
 * Runs the exchange of jokers for cards, with the same code for both joker types. The
 * prioritization asks a state whether more jokers are owned than were kept back; if so, the state
 * requests the server's offer, shows what was converted already, then opens the exchange screen
 * for the rest. That screen works through a JokerQueue: pick a card, convert, animate, go on to
 * the next joker, until none is left. KeptJokers remembers the leftovers between runs, so the same
 * jokers do not bring the screen up again.
 */
#include "features/jokers/exchange.h"

#include <algorithm>

#include "features/hangar/hangar_slot_loader.h"
#include "features/jokers/conversion_popup.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "framework/state_machine/state_runner.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/storage/player_keys.h"
#include "protomodel/player/inventory/inventory.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/reward_details.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/jokers.h"
#include "ui/routes/social.h"
#include "ui/windows/register_screen.h"
#include "ui/windows/ui_service.h"

namespace game::jokers {
namespace {

using protomodel::cards::JokerCollection;
using protomodel::cards::JokerConversion;
using protomodel::cards::JokerConversionType;

const LoggerOf<JokersExchangeViewController> s_log;

constexpr int kWaitingScreenDelay = 100;  // milliseconds

PlayerPrefsWrapBool InfoTooltipShown() { return {KeyOfPlayer("JokerButtonInfoTooltipShowed"), false, nullptr, true}; }

std::string TextOf(const JokerCollection& jokers) {
  std::string text;
  for (const auto& [rarity, count] : jokers.byRarity)
    text += Format("{0}{1} {2}", text.empty() ? "" : ", ", static_cast<Rarity>(rarity), count);
  return text;
}

std::string TextOf(const ShopOperations::Jokers& jokers) {
  std::string text;
  for (const auto& target : jokers.targets)
    text += Format("{0} {1} for {2} cards; ", target->rarity, target->amount, target->cardIds.size());
  for (const auto& conversion : jokers.converted)
    text += Format("{0} {1} amount: {2} reward: {3}; ", conversion->conversionType, conversion->rarity,
                   conversion->convertedAmount, conversion->reward);
  return text;
}

// Only new cards are reported: shards and coins have their own events.
void SendNewUnitReceivedAnalyticsEvent(const std::vector<protomodel::Part<JokerConversion>>& conversions,
                                       JokerType type) {
  ItemGainedEvent event;
  event.gainedSourceType =
      type == JokerType::Mastery ? ItemSource::SourceType::MasteryJokerExchange : ItemSource::SourceType::JokerExchange;
  for (const auto& conversion : conversions) {
    // Two filters apply: the conversion has to have brought a new card, and of its reward only
    // shards and mastery points are reported.
    if (conversion->conversionType != JokerConversionType::NewCard) continue;
    for (const auto& item : ItemParser::Parse(conversion->reward, *MetaServer::Config()))
      if (item->As<CardShardItem>() || item->As<MasteryPointItem>()) event.gainedItems.push_back(item);
  }
  ZellAnalytics::ItemGain(event);
}

JokerCollection OwnedJokers(JokerType type) {
  // A missing inventory or collection counts as no jokers. The result is a copy, so it does not
  // follow later profile changes.
  const auto profile = MetaServer::Profile();
  const auto& inventory = profile->inventory.OrEmpty();
  return (type == JokerType::Mastery ? inventory.masteryJokers : inventory.jokers).OrEmpty();
}

// The jokers that no card could take, or whose exchange has failed. They are offered again when more have come, or at
// the next start.
template <JokerType kType>
struct KeptJokers final : Object {
  // Another device may have spent them: all of a rarity at once, so that those there are now have come since.
  KeptJokers() {
    MetaServer::Subscribe<ProfileChangedEvent>(this, [this](const auto&) {
      const auto owned = OwnedJokers(kType);
      // A count that has shrunk goes to 0, not to the new number. With 3 kept and 1 owned now, the
      // kept count becomes 0 and ShouldControllerRun sees 1 > 0; lowering it to 1 would hide the
      // joker that has come since.
      for (auto& [rarity, count] : jokers->byRarity)
        if (owned.byRarity.Get(rarity) < count) count = 0;
    });
  }
  OfPlayer<JokerCollection> jokers;
};

template <JokerType kType>
class JokersExchangeStateOf final : public virtual IJokersExchangeStateOf<kType> {
 public:
  JokersExchangeStateOf(std::shared_ptr<Resolver> resolver, std::shared_ptr<KeptJokers<kType>> kept,
                        std::shared_ptr<IFeatureFlags> featureFlags, std::shared_ptr<ISocialWidgetsInviteMuter> invites)
      : _resolver(std::move(resolver)),
        _kept(std::move(kept)),
        _featureFlags(std::move(featureFlags)),
        _invites(std::move(invites)) {}

  bool ShouldControllerRun() override {
    if (kIsMastery && !_featureFlags->IsActive(FeatureNames::masteryJokers)) return false;
    // One rarity above its kept count is enough: with 2 kept, owning 2 does not run the state and
    // owning 3 does.
    return std::ranges::any_of(Owned().byRarity, [this](const auto& entry) {
      return entry.second > _kept->jokers->byRarity.Get(entry.first);
    });
  }
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }

  Task<> OnStart(EmptyPayloadType, ResourcesPtr resources, ChildrenPtr, CancellationToken token) override {
    _invites->SetIncomingInviteMuteness(true);
    // Attached right after muting, so the invites come back when the resources are released, also
    // after the early return below. The lambda holds its own pointer and does not need this state
    // to be alive.
    resources->Attach([invites = _invites] { invites->SetIncomingInviteMuteness(false); });
    s_log.Information("{0} before request= {1}", kIsMastery ? "MasteryJokers" : "Jokers", TextOf(Owned()));
    // Cancelling this source calls off a waiting screen that has not appeared yet, and Hide
    // removes one that has. An answer after 60 ms shows none; one after 300 ms finds it up since
    // 100.
    CancellationTokenSource untilAnswer(token);
    UIWaitingScreen::ShowAfterDelay(kWaitingScreenDelay, untilAnswer.Token());
    _jokers = kIsMastery ? co_await MetaServer::ConsumeAndGetAvailableMasteryJokers()
                         : co_await MetaServer::ConsumeAndGetAvailableJokers();
    untilAnswer.Cancel();
    UIWaitingScreen::Hide().Forget();
    if (token.IsCancelled()) co_return;
    // A failed request is not the end: Execute goes on with the lists in the answer, and with
    // empty ones returns at once.
    if (!_jokers.success)
      s_log.Warning("Request {0} isn't success.",
                    kIsMastery ? "ConsumeAndGetAvailableMasteryJokers" : "ConsumeAndGetAvailableJokers");
    s_log.Information("{0}={1}", kIsMastery ? "MasteryJokers" : "Jokers", TextOf(_jokers));
    SendNewUnitReceivedAnalyticsEvent(_jokers.converted, kType);
  }

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    // One popup for each type, one after another, because a payload has a single type for its
    // conversions. A list of Currency, NewCard, Currency gives two popups: first the one new card,
    // then both payouts.
    for (const auto type : {JokerConversionType::NewCard, JokerConversionType::Jokers, JokerConversionType::Currency}) {
      JokerConversionPayload payload{type};
      for (const auto& conversion : _jokers.converted)
        if (conversion->conversionType == type) payload.Conversions.push_back(*conversion);
      if (!payload.Conversions.empty())
        co_await RunToDispose(Create<IJokerConversionPopup>(children, _resolver), std::move(payload), token);
    }
    JokersExchangeViewPayload payload{kType};
    for (const auto& target : _jokers.targets) payload.Jokers.push_back(*target);
    // Closing the screen turns whatever is still owned into the kept counts, so these jokers alone
    // do not open it again. Without targets the counts stay as they were.
    if (!payload.Jokers.empty()) {
      co_await RunToDispose(Create<IJokersExchangeViewController>(children, _resolver), std::move(payload), token);
      MetaServer::Raise<ProfileChangedEvent>(MetaServer::Profile());  // The screens below don't know the new cards yet.
      *_kept->jokers = Owned();
    }
    co_return StateMachineInstruction::GoBack;
  }

 private:
  static constexpr bool kIsMastery = kType == JokerType::Mastery;

  static JokerCollection Owned() { return OwnedJokers(kType); }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<KeptJokers<kType>> _kept;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<ISocialWidgetsInviteMuter> _invites;
  ShopOperations::Jokers _jokers;
};

// Offers the exchange in the lobby while there are jokers.
template <JokerType kType, class TInterface>
class JokersPrioritization final : public Implements<TInterface> {
 public:
  explicit JokersPrioritization(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  std::string FeatureName() const override {
    return kType == JokerType::Mastery ? FeatureNames::masteryJokers : FeatureNames::jokers;
  }
  InstructionPtr TryGetStateMachineInstruction() override {
    using State = IJokersExchangeStateOf<kType>;
    return _resolver->Resolve<State>()->ShouldControllerRun() ? GoTo<State>(_resolver) : nullptr;
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
};
using JokersFeaturePrioritization = JokersPrioritization<JokerType::Shards, IJokersFeaturePrioritization>;
using MasteryJokersFeaturePrioritization = JokersPrioritization<JokerType::Mastery, IPrioritizingFeature>;

}  // namespace

bool JokersExchangeViewController::CanShow(const JokersExchangeViewPayload& payload) {
  // Must run before Prepare: the queue is made here, and the other methods use it without a check.
  // They also rely on this first step when they ask for the current joker; false means that there
  // was none to start with.
  _queue = std::make_unique<JokerQueue>(payload.Type, payload.Jokers);
  return _queue->TryInitializeNextJoker();
}

Task<> JokersExchangeViewController::Prepare(JokersExchangeViewPayload) {
  // The player can't go back at first. Exchange opens the way when a conversion has failed and the
  // jokers are still there.
  Window->SetWayBack(false);
  Listen(Window->InfoButtonClicked, [this] { OnInfoClicked(); });
  Listen(Window->ExchangeButtonClicked, [this] { Exchange().Forget(); });
  const auto list = Window->CardsListView();
  co_await list->Initialize(nullptr, UntilStop());
  list->Subscribe();
  Listen(list->NationClicked, [this](Nation nation) { OnNationClicked(nation); });
  Listen(list->CardSelected, [this](const std::string& cardId) { OnCardItemSelected(cardId); });
  RefreshList(Nation::NoNation, true);
}

Task<> JokersExchangeViewController::Show() {
  co_await OverlayState::Show();
  Window->CardsListView()->SelectCard(_selectedCardId);  // cards that weren't awake yet haven't heard of it
  RefreshMeta();
  co_await Window->AnimateShowWindow(UntilStop());
  // The arrow is for a player's first visit; the flag is stored as soon as it appears, whether or
  // not the info button is pressed.
  if (InfoTooltipShown()) co_return;
  Window->SetInfoArrow(true);
  InfoTooltipShown().SetValue(true);
}

void JokersExchangeViewController::OnLeaving() {
  Window->CardsListView()->UnSubscribe();
  Window->CardsListView()->Dispose();
}

Task<> JokersExchangeViewController::Hide() {
  co_await OverlayState::Hide();
  // The unit's resource is reset once the hiding is over, so it is not taken away while the screen
  // is still closing.
  hangar::HangarSlotLoader::Instance()->ResetPreviousUnitResource();
}

void JokersExchangeViewController::RefreshList(Nation nation, bool isAnimating) {
  const auto list = Window->CardsListView();
  list->Refresh({_queue->Kind(), MetaServer::Profile(), _queue->PossibleCards(nation), isAnimating}, UntilStop());
  list->RefreshToggles(nation, _queue->PossibleNations());
  // Callers refresh the rest with RefreshMeta afterwards, since the selected card may have
  // changed; Prepare leaves that to Show.
  _selectedCardId = list->SelectFirstCard();
}

JokersExchangeWindowData JokersExchangeViewController::WindowData() const {
  return {_selectedCardId, _queue->JokerItem(), _queue->Kind()};
}

void JokersExchangeViewController::RefreshMeta() {
  const auto progress = FindProgress(_selectedCardId, _queue->Kind(), *MetaServer::Profile(), *MetaServer::Config());
  if (!progress) return s_log.Error("Can't find config for card={0}", _selectedCardId);
  Window->Refresh(WindowData());
  Window->ExchangeButtonView()->Refresh({*progress, _queue->Kind(), _queue->Current().amount});
  Window->ShowCard(_selectedCardId, _queue->Kind(), UntilStop()).Forget();
}

void JokersExchangeViewController::OnCardItemSelected(const std::string& cardId) {
  // While a payment runs the choice is frozen, because Exchange reads _selectedCardId again for
  // the animation after the server has answered.
  if (cardId == _selectedCardId || Payment.IsBusy()) return;
  _selectedCardId = cardId;
  Window->CardsListView()->ScrollTo(cardId);
  RefreshMeta();
  Window->AnimateCardChanged(UntilStop());
}

void JokersExchangeViewController::OnNationClicked(Nation nation) {
  // RefreshList would select another card under a running payment.
  if (Payment.IsBusy()) return;
  RefreshList(nation, false);
  RefreshMeta();
  Window->AnimateCardChanged(UntilStop());
}

void JokersExchangeViewController::OnInfoClicked() {
  Window->SetInfoArrow(false);
  Start(this, [token = UntilStop()]() -> Task<> {
    const auto rules = co_await UIService::PreloadWindow<JokerPopupRulesWindow>();
    rules->ResetScroll();
    co_await rules->ShowView(token, true);
  }).Forget();
}

bool JokersExchangeViewController::HasJokers() const {
  const auto& jokers = _queue->Current();
  return OwnedJokers(_queue->Type()).byRarity.Get(jokers.rarity) >= jokers.amount;
}

Task<bool> JokersExchangeViewController::Convert() {
  // Held until the coroutine ends, so the waiting screen closes on both ways out.
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  const auto isDone = [this](const auto& answer) {
    if (answer.conversion) return true;
    s_log.Error("{0} conversation result: {1}", _queue->Type() == JokerType::Mastery ? "Mastery jokers" : "Jokers",
                answer.result);
    // An answer without a conversion can still count as done. With 3 jokers at stake and the
    // verdict Unknown, a profile that now has 0 gives true and one that still has 3 gives false;
    // with another verdict it is false either way.
    return answer.result.verdict == Verdict::Unknown && !HasJokers();  // Only the answer was lost.
  };
  const auto rarity = _queue->Current().rarity;
  if (_queue->Type() == JokerType::Mastery)
    co_return isDone(co_await MetaServer::ConvertMasteryJokers(rarity, _selectedCardId));
  co_return isDone(co_await MetaServer::ConvertJokersToCards(rarity, _queue->Kind(), _selectedCardId));
}

// Once the backend has said yes the jokers are gone, whatever becomes of the animation.
Task<> JokersExchangeViewController::Exchange() {
  // The turn lasts to the end of this coroutine, through animation and error popup. A second press
  // meanwhile gets none and returns, and IsBusy blocks the choice of cards.
  const auto turn = Payment.TryEnter();
  if (!turn) co_return;
  const auto token = UntilStop();
  if (co_await Convert()) {
    try {
      co_await Window->AnimateJokerExchange(WindowData(), token);
    } catch (const std::exception&) {
      if (!token.IsCancelled()) s_log.Error(std::current_exception(), "Something went wrong at jokers exchange");
    }
  } else {
    if (token.IsCancelled()) co_return;
    co_await RunSomethingWentWrong(SomethingWentWrongPayload(SomethingWentWrongSeverity::JokerExchangeFailed));
    // With the jokers still there, the same joker stays on offer and the player may try again or
    // leave. If they are gone, the code goes on to the next joker as after a success.
    if (HasJokers()) co_return Window->SetWayBack(true);  // Otherwise they were spent on another device.
  }
  if (token.IsCancelled()) co_return;
  if (!_queue->TryInitializeNextJoker()) {
    co_await Window->AnimateHideWindow(token);
    co_return End(StateMachineInstruction::GoBack);
  }
  // The next joker may fit other cards, so the list is built anew, and RefreshMeta follows because
  // it reads the card chosen there.
  RefreshList(Nation::NoNation, false);
  RefreshMeta();
  Window->AnimateJokerCardIdle();
  Window->AnimateCardChanged(UntilStop());
}

void RegisterJokerExchange(ContainerBuilder& builder) {
  ComponentClasses::Register<JokerAnimationCard, JokerCardAnimationPool, JokerCardMotion, ExchangeButtonView,
                             CardsCountWidget>();
  RegisterScreen<JokersExchangeViewController, JokersExchangeUIWindow, IJokersExchangeWindow>(builder);
  // The kept counts have to be singletons. The states below are transient, and one resolved just
  // for a check must see what an earlier run has left.
  builder.Register<KeptJokers<JokerType::Shards>>(Lifetime::Singleton);
  builder.Register<KeptJokers<JokerType::Mastery>>(Lifetime::Singleton);
  builder.Register<JokersExchangeStateOf<JokerType::Shards>>(Lifetime::Transient).As<IJokersExchangeState>();
  builder.Register<JokersExchangeStateOf<JokerType::Mastery>>(Lifetime::Transient).As<IMasteryJokersExchangeState>();
  builder.Register<JokersFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<MasteryJokersFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::jokers
