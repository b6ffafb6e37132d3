/*
 * Decides whether the player may start a ranked battle, and otherwise runs a popup whose result is
 * the next screen. RankedEntry::Check looks at the deck first and the tickets second, and creates
 * the matching runner under the given children. The ticket runner can also show an ad; the outcome
 * goes into adsWatchedForPlay of the shared RankedEntry, where the next Check finds it and can let
 * the player through without a ticket.
 */
#include "features/team_hub/ranked_popups.h"

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/state_machine/instruction.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/requests/requests.proto.h"
#include "services/ads/ads_manager.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/popup.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/card_states.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/shop_states.h"

namespace game::team_hub {

// Declared outside the unnamed namespace, as inside it the name would mean another type.
// RevealTicket needs no more than the name for Type::Of.
class BattlesManagerUIWindow;

namespace {

using protomodel::events::ContestMode;
using protomodel::events::IContestMatchModelProvider;

class WrongDeckPopupStateRunner final : public Implements<IWrongDeckPopupStateRunner> {
 public:
  explicit WrongDeckPopupStateRunner(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    const bool isAccepted = co_await Ask({.TitleText = Translate("BattlesManager/POPUP_INSUFFICIENT_DECK_TITLE"),
                                          .ContentText = Translate("BattlesManager/POPUP_INSUFFICIENT_DECK_DESC"),
                                          .AcceptButton = {Translate("BattlesManager/BTN_GO_TO_TROOPS_MANAGEMENT")}},
                                         std::move(token));
    co_return isAccepted ? GoTo<IMetaCardsState>(_resolver) : StateMachineInstruction::None;
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
};

// The buttons don't return a route: they leave it in _result, and Execute hands that over once the
// popup is done.
class NotEnoughRankedTicketsPopupStateRunner final : public Implements<INotEnoughRankedTicketsPopupStateRunner> {
 public:
  NotEnoughRankedTicketsPopupStateRunner(std::shared_ptr<IAdsManager> adsManager,
                                         std::shared_ptr<IContestMatchModelProvider> models,
                                         std::shared_ptr<Resolver> resolver, std::shared_ptr<RankedEntry> entry,
                                         std::shared_ptr<IRewardStateResolver> rewards)
      : _adsManager(std::move(adsManager)),
        _ranked(models->GetContestMatchModel(ContestMode::Ranked)),
        _resolver(std::move(resolver)),
        _entry(std::move(entry)),
        _rewards(std::move(rewards)) {}

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    ConfirmationStatePayload popup{.TitleText = Translate("BattlesManager/POPUP_NOT_ENOUGH_TICKETS_TITLE"),
                                   .ContentText = Translate("BattlesManager/POPUP_NOT_ENOUGH_TICKETS_DESC"),
                                   .AcceptButton = ButtonConfig::Of("BattlesManager/BTN_GET_BONUS_TICKETS", [this] {
                                     _result = GoTo<IShopState>(
                                         _resolver, {.source = "currency_tickets", .group = ShopGroup::Bank});
                                   })};
    // The ad button needs both an ad that is ready and a ranked model that still allows one;
    // otherwise CancelButton keeps its default. The callback holds the children weakly, so the
    // payload doesn't keep them alive.
    if (_adsManager->IsAdAvailable(AdsType::RewardedVideo) && _ranked->CanPlayForAds())
      popup.CancelButton = {Translate("BattlesManager/BTN_WATCH_AD"),
                            [this, parent = std::weak_ptr(children), token] { return WatchAd(parent.lock(), token); },
                            ButtonStyle::Ads};
    co_await RunToDispose(Create<ConfirmationState>(children, _resolver), std::move(popup), token);
    co_return _result;
  }

 private:
  // The ticket that is revealed exists only here: the permission travels with the next start.
  Task<> WatchAd(ChildrenPtr children, CancellationToken token) {
    const WatchAdParams ad{.placementId = _ranked->AdsPlacementId()};
    *_entry->adsWatchedForPlay = co_await _adsManager->Show(ad);
    // The outcome is already stored, so a failed ad also clears an earlier permission. _result
    // isn't set on this path, and the player gets the error popup instead of the way to the hub.
    if (!*_entry->adsWatchedForPlay) {
      co_await RunToDispose(Create<SomethingWentWrongController>(children, _resolver),
                            SomethingWentWrongPayload(SomethingWentWrongSeverity::FailedResultOfShowingAds), token);
      co_return;
    }
    if (const auto reveal = RevealTicket(); reveal != StateMachineInstruction::None)
      co_await RunToDispose(Create<StateMachineController>(children, _resolver), StateMachinePayload(reveal), token);
    // Reached only after a watched ad, so the hub opens in ranked mode with the permission already
    // set.
    _result = GoTo<ITeamHubState>(_resolver, {protomodel::requests::BattleMode::RankedMatches});
  }

  // Builds a reward of one standard ticket to show; Check goes by the entry's flag, not by this
  // item.
  InstructionPtr RevealTicket() {
    return _rewards->Show({.addedItems = {ItemParser::CreateItem("standardtickets", 1, *MetaServer::Config())},
                           .sourceWidget = Type::Of<BattlesManagerUIWindow>(),
                           .obtainSource = ObtainSource::BattlePass});
  }

  const std::shared_ptr<IAdsManager> _adsManager;
  const std::shared_ptr<protomodel::events::IContestMatchModel> _ranked;
  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<RankedEntry> _entry;
  const std::shared_ptr<IRewardStateResolver> _rewards;
  InstructionPtr _result = StateMachineInstruction::None;
};

}  // namespace

// With the flag set but CanPlayForAds() false this is false, and Check shows the ticket popup to a
// player who lacks tickets.
bool RankedEntry::IsPaidByAd() const {
  return *adsWatchedForPlay && _models->GetContestMatchModel(ContestMode::Ranked)->CanPlayForAds();
}

Task<InstructionPtr> RankedEntry::Check(ChildrenPtr children, std::shared_ptr<Resolver> resolver,
                                        CancellationToken token) {
  const auto ranked = _models->GetContestMatchModel(ContestMode::Ranked);
  // With 8 cards required, a deck of 7 stops here and the tickets aren't looked at; a deck of 8
  // goes on.
  if (std::ssize(MetaServer::Profile()->GetCurrentDeckCards()) < ranked->RequiredCardsInDeckCount())
    return RunToDispose(Create<IWrongDeckPopupStateRunner>(children, resolver), {}, token);
  if (!ranked->IsEnoughTicketsForPlay() && !IsPaidByAd())
    return RunToDispose(Create<INotEnoughRankedTicketsPopupStateRunner>(children, resolver), {}, token);
  // Null lets the battle start, unlike the None of a popup that was closed.
  return FromResult(InstructionPtr());
}

void RegisterRankedPopups(ContainerBuilder& builder) {
  // A singleton, because the ticket popup writes the flag and Check reads it: with two instances
  // the permission would be lost.
  builder.Register<RankedEntry>(Lifetime::Singleton);
  RegisterController<WrongDeckPopupStateRunner>(builder);
  RegisterController<NotEnoughRankedTicketsPopupStateRunner>(builder);
}

}  // namespace game::team_hub
