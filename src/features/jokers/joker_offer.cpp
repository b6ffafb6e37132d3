/*
 * Offers jokers for tokens when a card can be completed with them, and carries out the purchase.
 * The service checks the feature flag, asks JokerRules for terms and starts a task that waits
 * until the UI is free before it runs the popup's state. That state keeps the terms in step with
 * the profile, has the currency checked, buys from the server and reports the outcome through the
 * callback. The service's answer therefore says that an offer was found, not that the player has
 * seen or accepted it.
 */
#include "features/jokers/joker_offer.h"

#include <algorithm>
#include <utility>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/storage/saved_time.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/storage/player_keys.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/reward_card.h"
#include "ui/popups/premise.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/purchases.h"
#include "ui/screens/screen_events.h"
#include "ui/states/overlay_state.h"
#include "ui/states/run_above.h"
#include "ui/visual/item_looks.h"

namespace game::jokers {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;
using protomodel::rpc::PurchaseJokerOfferResponse;

bool IsOn() { return GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::jokers); }

// When the offer last came by itself: units and generals each have their own time.
std::string LastShow(bool isUnit) {
  // The key belongs to the player, so accounts on one device don't share their delay.
  return KeyOfPlayer(isUnit ? "LastUnitJokerOfferShow" : "LastGeneralJokerOfferShow");
}

struct JokersOffer {
  std::string cardId;
  JokerRules::Offer terms;
  // May be empty, as it is for offers that come by themselves when a window opens.
  IJokerOfferService::Finished finished;
};

class JokersOfferPopup final : public LightUIWindow<JokersOfferPopup> {
 public:
  AsyncEvent<> YesClicked;

  // Runs again whenever the terms change while the window is open, so it must set everything that
  // depends on them.
  void SetUp(const JokerRules::Offer& offer) {
    // The item's id is the joker prefix followed by the rarity's name in lower case, and
    // offer.jokers is its amount.
    const auto joker = ItemParser::CreateItem(std::string(JokerItem::Prefix) + ToLower(ToString(offer.rarity)),
                                              offer.jokers, *MetaServer::Config());
    _rewardCard->Initialize(joker);
    _description->SetText(
        TranslateWith(offer.rarity == Rarity::Generals ? "Jokers/JOKER_OFFER_TEXT_GENERAL" : "Jokers/JOKER_OFFER_TEXT",
                      offer.jokers));
    _price->SetText(ToShortString(std::int64_t{offer.price}));
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_noButton", _noButton);
    fields("_yesButton", _yesButton);
    fields("_rewardCard", _rewardCard);
    fields("_price", _price);
    fields("_description", _description);
  }

 private:
  void OnAwake() override {
    _noButton->Clicked.PassTo(this, OnCloseClick);
    _yesButton->ClickedAsync.PassTo(this, YesClicked);
  }

  Ref<UIButton> _noButton;
  Ref<UIButton> _yesButton;
  Ref<UIRewardCard> _rewardCard;
  Ref<Label> _price;
  Ref<Label> _description;
};

class JokersOfferState final : public OverlayState<JokersOfferPopup, IStateController<JokersOffer>> {
 public:
  JokersOfferState(std::shared_ptr<Resolver> resolver, std::shared_ptr<ICurrencyRefillService> refill)
      : OverlayState(std::move(resolver)), _refill(std::move(refill)) {}

 private:
  Task<> Prepare(JokersOffer offer) override {
    _offer = std::move(offer);
    Window->SetUp(_offer.terms);
    Listen(Window->YesClicked, [this] { return Exchange(); });
    // Left alone while a payment runs, or a profile update could swap the price or close the
    // window in the middle of it. Exchange calls FollowTerms itself when the currency check
    // doesn't end in Enough.
    Hold(FollowProfile(this, [this] {
      if (!Payment.IsBusy()) FollowTerms();
    }));
    return CompletedTask();
  }
  // Another device may have changed the card, so that it may lack nothing any more, or a login brought another price.
  void FollowTerms() {
    const auto terms = JokerRules::FindOffer(_offer.cardId, nullptr, *MetaServer::Profile(), *MetaServer::Config());
    // Leaving this way goes through OnLeaving, so the callback hears a refusal.
    if (!terms) return End(StateMachineInstruction::GoBack);
    // The stored terms and the shown ones change in one step. Exchange charges by the stored ones,
    // so they must be what the player sees.
    Window->SetUp(_offer.terms = *terms);
  }
  // Covers every way out. After a purchase attempt the callback has already been taken from
  // _offer, and nothing is reported here.
  void OnLeaving() override { Finish(false); }

  void Finish(bool isExchanged) {
    if (_offer.finished) _offer.finished(isExchanged);
  }

  Task<> Exchange() {
    // Held until the coroutine ends, across its waits. A second tap in that time gets no turn and
    // returns, and the profile listener sees the payment as busy.
    const auto turn = Payment.TryEnter();
    if (!turn) co_return;
    // The price is copied because _offer.terms may be replaced while the check runs. If the player
    // agreed to 100 and the terms now say 120, or the card has no offer left, the premise is over
    // and the refill is told so through its token.
    const Premise isOffered(
        [id = _offer.cardId, price = _offer.terms.price] {
          const auto terms = JokerRules::FindOffer(id, nullptr, *MetaServer::Profile(), *MetaServer::Config());
          return terms && terms->price == price;
        },
        UntilStop());
    const auto check =
        co_await _refill->CheckAndRefill(CurrencyId::Tokens, _offer.terms.price, true, isOffered.UntilOver());
    if (check != CurrencyCheckResult::Enough) FollowTerms();  // They may have changed while the bank lay over them.
    // The wait may have changed everything, so payment, window and terms are tested again just
    // before buying. Without this the server could be asked for an offer the player no longer sees
    // or at a price not agreed to.
    if (!CanPay(check) || !IsOpen() || !isOffered.Holds()) co_return Finish(false);
    auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    const auto bought = co_await MetaServer::PurchaseJokerOffer(_offer.cardId);
    const bool isSuccess = bought.result == PurchaseJokerOfferResponse::Result::Success;
    // Reported once the server has confirmed, so a failed purchase doesn't count as tokens spent.
    if (isSuccess)
      ZellAnalytics::ItemSpent({ToString(CurrencyId::Tokens), _offer.terms.price, ItemSpendItemType::currency},
                               NonItemGainType::Jokers, {.jokerRarity = _offer.terms.rarity});
    const auto finished = std::exchange(_offer.finished, nullptr);  // closing the window would report a refusal
    End(StateMachineInstruction::GoBack);
    if (isSuccess)
      UIService::RaiseNew<CardLevelSilentChangedEvent>([this](auto& event) { event.UnitId = _offer.cardId; });
    // The waiting screen goes before the failure message, which would otherwise have to share the
    // screen with it.
    waiting.Dispose();
    if (!isSuccess) TellOfFailure(bought.result.verdict, SomethingWentWrongSeverity::JokerPurchaseFailed);
    // Comes last, when the popup has been told to close and the waiting screen is gone, so
    // whatever the callback opens isn't mixed up with them.
    if (finished) finished(isSuccess);
  }

  const std::shared_ptr<ICurrencyRefillService> _refill;
  JokersOffer _offer;
};

}  // namespace

bool JokerOfferService::IsPossibleToUpgrade(const std::string& cardId, const Config& config, const Profile& profile) {
  return IsOn() && JokerRules::FindOffer(cardId, nullptr, profile, config);
}

bool JokerOfferService::IsPossibleToUpgrade(const Card& card, const Config& config, const Profile& profile) {
  return IsOn() && JokerRules::FindOffer(card.id, &card, profile, config);
}

bool JokerOfferService::TryShowOfferOnWindowOpen(const std::string& cardId, const Config& config,
                                                 const Profile& profile) {
  if (!IsOn()) return false;
  // An id found among config.cards is a unit; any other is taken for a general.
  const auto key = LastShow(static_cast<bool>(config.cards.Get(cardId)));
  const auto last = LoadTime(key);
  const auto now = _timeService->GetCurrentUtcTime();
  // Without a saved time there is no delay. With a delay of 60 minutes and a last show at 12:00,
  // 12:59 is refused and 13:00 goes on.
  if (last && now - *last < std::chrono::minutes(config.common.OrEmpty().jokersOfferShowDelayMinutes)) return false;
  _wasShownOnWindowOpen = TryShowInternal(cardId, nullptr, config, profile, nullptr);
  // Saved only when an offer was found, so a card that lacks nothing doesn't use up the delay for
  // the next one.
  if (_wasShownOnWindowOpen) SaveTime(key, now);
  return _wasShownOnWindowOpen;
}

bool JokerOfferService::TryShowOfferByShards(const std::string& cardId, const Config& config, const Profile& profile,
                                             bool checkWindowShown, Finished success) {
  // With checkWindowShown set, the offer is held back if one already came when the window opened.
  // Without it, that earlier offer doesn't matter.
  return IsOn() && !(checkWindowShown && _wasShownOnWindowOpen) &&
         TryShowInternal(cardId, nullptr, config, profile, std::move(success));
}

bool JokerOfferService::TryShowOfferByShards(const Card& card, const Config& config, const Profile& profile,
                                             bool checkWindowShown, Finished success) {
  return IsOn() && !(checkWindowShown && _wasShownOnWindowOpen) &&
         TryShowInternal(card.id, &card, config, profile, std::move(success));
}

void JokerOfferService::WindowClosed() {
  _wasShownOnWindowOpen = false;
  // Drops an offer that is still waiting. One already open isn't reached, since Show doesn't pass
  // this token on to the state.
  _cardScreen.Cancel();
}

bool JokerOfferService::TryShowInternal(const std::string& cardId, const Card* card, const Config& config,
                                        const Profile& profile, Finished result) {
  const auto offer = JokerRules::FindOffer(cardId, card, profile, config);
  // The terms are copied into the task, because offer ends with this function while Show may still
  // be waiting.
  if (offer) Show(cardId, *offer, std::move(result)).Forget();
  return offer.has_value();
}

Task<> JokerOfferService::Show(std::string cardId, JokerRules::Offer offer, Finished result) {
  const auto cardScreen = _cardScreen.Begin();
  co_await WaitUntil([] { return !UIService::IsBusy(); });
  // The card's window may have closed during the wait. Then the offer is dropped without a call to
  // result.
  if (!cardScreen.IsCancelled()) co_await RunAbove<JokersOfferState>({std::move(cardId), offer, std::move(result)});
}

void RegisterJokerOffer(ContainerBuilder& builder) {
  ComponentClasses::Register<JokersOfferPopup>();
  RegisterController<JokersOfferState>(builder);
  // A singleton, so the flag and the pending offer are the same for whoever opens, closes or asks.
  builder.Register<JokerOfferService>(Lifetime::Singleton).As<IJokerOfferService>();
}

}  // namespace game::jokers
