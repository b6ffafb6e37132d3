/*
 * Registers the answers to calls about a player's events: starting them, taking sprint rewards,
 * opening draws and gachas, buying an event pass, asking for leaderboards. StartEvents adds the
 * running events that the other handlers look for. The sprint, draw and gacha handlers look first
 * in the configuration, then among the running events, and use the expired ones to tell an event
 * that is over from one the player never had. Their checks come before payment and rewards, so a
 * refused call grants nothing.
 */
#include <algorithm>

#include "backend/answers.h"
#include "backend/draws.h"
#include "backend/leaderboards.h"
#include "backend/rewards.h"
#include "backend/store_purchases.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/lists.h"
#include "net/calls/event_calls.h"
#include "net/calls/quest_calls.h"
#include "protomodel/clock.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/gacha.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/leaderboard/leaderboard.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::events::InGameEvent;
using protomodel::events::SprintConfig;

// Whether an event that isn't running has been the player's.
bool HasEnded(std::string_view eventId, const Profile& profile) {
  return IsListed(eventId, profile.eventsCollection.OrEmpty().expiredEvents);
}

// The client says which events start, and when, but for none that is still to come: it would never end. Their progress
// is the backend's alone.
void StartEvents(const UpdateEventsCollectionRequest& request, const Config& config, Profile& profile) {
  auto& events = profile.eventsCollection.Set();
  for (const auto& [id, sent] : request.newEvents) {
    const auto& eventConfig = config.events.Get(id);
    // Events that are running or over are passed by, so a call sent twice neither resets progress
    // nor brings back one that has ended.
    if (!eventConfig || FindById(id, events.activeEvents) || IsListed(id, events.expiredEvents)) continue;
    const auto start = std::min(protomodel::InCalendar(sent.OrEmpty().startTime), Now());
    // CreateNew may return nothing; the event is then left out.
    if (auto event = InGameEventsOps::CreateNew(*eventConfig, start, config))
      events.activeEvents.emplace_back(std::move(*event));
  }
  // Comes after the loop, so that draws just added get their featured items within the same call.
  FeatureItems(config, profile);
}

// Takes the reward of one stage. points is both the stage's key and the progress it needs, so a
// stage at 300 is refused at 299. AddOnce has to be the last check because it also notes the stage
// as taken: any earlier, it would use up a reward that is then not granted.
TakeSprintRewardResponse::Result TakeStage(int points, bool isPremium, InGameEvent& event, const Config& config,
                                           Profile& profile, ItemTokens& addedItems) {
  using Result = TakeSprintRewardResponse::Result;
  // OnSprint has already turned down ids without a sprint, so At finds one.
  const auto& sprint = *config.sprintEvents.At(event.id);
  const auto& reward = (isPremium ? sprint.premiumRewards : sprint.rewards).Get(points);
  if (!reward) return Result::NoSuchStage;
  if (isPremium && !event.isPremium) return Result::PremiumNotActive;
  if (event.progress < points) return Result::NotAvailable;
  if (!AddOnce(points, isPremium ? event.collectedPremiumRewards : event.collectedRewards)) return Result::AlreadyTaken;
  std::ranges::move(Grant(reward->reward, config, profile), std::back_inserter(addedItems));
  return Result::Success;
}

// Answers a call about a running sprint. One whose rewards are then all taken gives way to the event that follows it.
void OnSprint(const auto& call, const Config& config, Answers& answers, auto take) {
  // take is held by value because the handler outlives this call. config is held by reference and
  // must live as long as the answers.
  answers.On(call, [&config, take](Player& player, const auto& request, auto& response) {
    using Result = decltype(response.result);
    auto& profile = player.profile;
    // Result comes from the response, so the codes named here must exist in the result type of
    // both sprint calls.
    if (!config.sprintEvents.Find(request.eventId)) return Result::NoSuchEvent;
    auto* const event = FindById(request.eventId, profile.eventsCollection.Set().activeEvents);
    if (!event) return HasEnded(request.eventId, profile) ? Result::SprintNotActive : Result::NoSuchEvent;
    const Result result = take(request, *event, profile, response.addedItems);
    // The order of the && matters: a refused take must not move the player on to the next event.
    response.newEventActivated =
        result == Result::Success && InGameEventsOps::TryActivateNextEvent(*event, profile, config);
    if (response.newEventActivated) player.eventPasses.erase(request.eventId);
    // The id comes from the request, since event may be gone by now or stand for the next one. A
    // sprint that still runs under its id isn't listed as expired.
    if (response.newEventActivated && !FindById(request.eventId, profile.eventsCollection->activeEvents))
      AddOnce(request.eventId, profile.eventsCollection->expiredEvents);
    return result;
  });
}

void AddSprints(const Config& config, Answers& answers) {
  OnSprint(calls::TakeSprintReward, config, answers,
           [&config](const auto& request, InGameEvent& event, Profile& profile, ItemTokens& addedItems) {
             return TakeStage(request.points, request.isPremium, event, config, profile, addedItems);
           });
  // The results of single stages are dropped: those not reached, already taken, or premium without
  // a pass add nothing. The call succeeds even when nothing was left to take, which still lets
  // OnSprint try the event that follows.
  OnSprint(calls::TakeAllSprintRewards, config, answers,
           [&config](const auto&, InGameEvent& event, Profile& profile, ItemTokens& addedItems) {
             const SprintConfig& sprint = *config.sprintEvents.At(event.id);
             for (const bool isPremium : {false, true})
               for (const auto& [points, reward] : isPremium ? sprint.premiumRewards : sprint.rewards)
                 TakeStage(points, isPremium, event, config, profile, addedItems);
             return TakeAllSprintRewardsResponse::Result::Success;
           });
}

// The timer lies under the event's id, the same key that BuyDraw writes when an ad has been
// watched.
bool IsAdOnCooldown(std::string_view eventId, const Profile& profile) {
  const auto& timer = profile.timers.Get(eventId).OrEmpty();
  return protomodel::EndOf(timer.started, timer.value) > Now();
}

// Opens a draw for currency or for a watched ad. The event, the number of openings, and then the
// ad or the price are checked in that order; only after that is anything opened.
BuyDrawResponse::Result BuyDraw(const BuyDrawRequest& request, const Config& config, Profile& profile,
                                BuyDrawResponse& response) {
  using Result = BuyDrawResponse::Result;
  const auto& draw = config.eventsCollection.OrEmpty().draws.Get(request.eventId);
  if (!draw) return Result::NoSuchEvent;
  auto* const event = FindById(request.eventId, profile.eventsCollection.Set().activeEvents);
  if (!event) return HasEnded(request.eventId, profile) ? Result::EventNotActive : Result::NoSuchEvent;
  // This also keeps zero and negative counts away from the price, as long as the configuration
  // lists none.
  if (!IsListed(request.openings, draw->openAtOnceOptions)) return Result::WrongOpeningsCount;
  if (request.adsWatched) {
    // An ad brings exactly one opening, even where the draw offers several at once.
    if (!draw->adsSlot || request.openings != 1) return Result::AdsOpeningNotAvailable;
    if (IsAdOnCooldown(request.eventId, profile)) return Result::AdsOpeningCooldown;
    auto& timer = profile.timers[request.eventId].Set();
    timer.started = Now();
    // Seconds become milliseconds, 300 giving 300000. Widening before the multiplication keeps a
    // long cooldown from overflowing 32 bits.
    timer.value = std::int64_t{draw->adsSlotCooldownSec} * 1000;
  } else if (!Pay(draw->currencyId, std::int64_t{draw->priceAmount} * request.openings, config, profile)) {
    // The whole order is paid in one go: ten openings at 100 ask for 1000, and without that not
    // even one is opened.
    return Result::NotEnoughResources;
  }
  // The openings run one after another on the same event, so each sees the counters that the last
  // one left. With a guarantee at 80 and drawCount at 75, the fifth of ten brings the main reward
  // for certain, unless chance has brought it just before.
  for (int i = 0; i < request.openings; ++i)
    response.openings.emplace_back().Set().addedItems = OpenDraw(*draw, *event, config, profile);
  return Result::Success;
}

// Goes the way of BuyDraw, but without ads or cooldown, and with two counts allowed: 1 or the
// gacha's openAtOnce. Here too the price of all openings is taken before the first.
BuyGachaResponse::Result BuyGacha(const BuyGachaRequest& request, const Config& config, Profile& profile,
                                  BuyGachaResponse& response) {
  using Result = BuyGachaResponse::Result;
  const auto& gacha = config.gachaEvents.Get(request.eventId);
  if (!gacha) return Result::NoSuchEvent;
  auto* const event = FindById(request.eventId, profile.eventsCollection.Set().activeEvents);
  if (!event) return HasEnded(request.eventId, profile) ? Result::EventNotActive : Result::NoSuchEvent;
  if (request.openings != 1 && request.openings != gacha->openAtOnce) return Result::WrongOpeningsCount;
  if (!Pay(gacha->currencyId, std::int64_t{gacha->priceAmount} * request.openings, config, profile))
    return Result::NotEnoughResources;
  for (int i = 0; i < request.openings; ++i)
    response.openings.emplace_back().Set().addedItems = OpenGacha(*gacha, *event, config, profile);
  return Result::Success;
}

SelectFeaturedItemResponse::Result SelectFeaturedItem(const SelectFeaturedItemRequest& request, const Config& config,
                                                      Profile& profile) {
  using Result = SelectFeaturedItemResponse::Result;
  const auto& draw = config.eventsCollection.OrEmpty().draws.Get(request.eventId);
  if (!draw) return Result::NoSuchEvent;
  auto* const event = FindById(request.eventId, profile.eventsCollection.Set().activeEvents);
  if (!event) return HasEnded(request.eventId, profile) ? Result::EventNotActive : Result::NoSuchEvent;
  // Searching SelectableItems and not the whole pool keeps an item that is already in
  // generatedFeaturedItems from being chosen on top.
  for (const auto& token : SelectableItems(*draw, *event, config)) {
    const std::string_view text = token;
    // The request names a bare id while a token may carry an amount, so "unit" finds "unit#5". The
    // whole token is what gets stored.
    if (text.substr(0, text.find('#')) != std::string_view(request.itemId)) continue;
    event->selectedFeaturedItem = token;
    // The record of the draw's type gets the choice as well, so the next draw of this type takes
    // it over even if this one isn't opened again.
    profile.eventsCollection->drawInfos[draw->type].Set().selectedFeaturedItem = token;
    return Result::Success;
  }
  return Result::ItemNotSelectable;
}

void AddDraws(const Config& config, Answers& answers) {
  answers.On(calls::BuyDraw, [&config](Player& player, const auto& request, auto& response) {
    return BuyDraw(request, config, player.profile, response);
  });
  answers.On(calls::BuyGacha, [&config](Player& player, const auto& request, auto& response) {
    return BuyGacha(request, config, player.profile, response);
  });
  answers.Tell(calls::GetSelectableFeaturedItems, [&config](Player& player, const auto& request, auto& response) {
    using Result = GetSelectableFeaturedItemsResponse::Result;
    const auto& draw = config.eventsCollection.OrEmpty().draws.Get(request.eventId);
    if (!draw) return Result::NoSuchEvent;
    const auto* const event = FindById(request.eventId, player.profile.eventsCollection.Set().activeEvents);
    if (!event) return HasEnded(request.eventId, player.profile) ? Result::EventNotActive : Result::NoSuchEvent;
    // The same list that SelectFeaturedItem searches, so what the client is offered is also what
    // it may choose.
    response.items = SelectableItems(*draw, *event, config);
    return Result::Success;
  });
  answers.On(calls::SelectFeaturedItem, [&config](Player& player, const auto& request, const auto&) {
    return SelectFeaturedItem(request, config, player.profile);
  });
}

PurchaseEventPassResponse::Result PurchaseEventPass(const PurchaseEventPassRequest& request,
                                                    const std::optional<StorePayment>& payment, const Config& config,
                                                    Profile& profile) {
  using Result = PurchaseEventPassResponse::Result;
  // An event that is no sprint and a sprint without a product both end in an empty productId, and
  // so in the same answer.
  const std::string productId = config.sprintEvents.Get(request.eventId).OrEmpty().productId;
  if (productId.empty()) return Result::PassUnavailable;
  // With no payment the answer is that validation failed; a payment for some other product makes
  // the pass unavailable.
  if (!IsFor(productId, payment)) return payment ? Result::PassUnavailable : Result::FailedToValidate;
  auto* const event = FindById(request.eventId, profile.eventsCollection.Set().activeEvents);
  if (!event) return Result::PassUnavailable;
  if (event->isPremium) return Result::Failed;  // another payment has been applied
  event->isPremium = true;
  // Stands after all the checks, so a refused payment isn't booked here. IsFor has turned down a
  // missing payment by now, so there is one to read.
  BookPayment(*payment, request.eventId, {}, config, profile);
  return Result::Success;
}

}  // namespace

// The handlers keep config and players by reference, so both have to outlive answers.
void AddEventAnswers(const Config& config, Players& players, Answers& answers) {
  answers.On(calls::UpdateEventsCollection, [&config](Player& player, const auto& request, const auto&) {
    StartEvents(request, config, player.profile);
    return true;
  });
  AddSprints(config, answers);
  AddDraws(config, answers);
  OnPurchase(answers, calls::PurchaseEventPass,
             [&config](Profile& profile, const auto& request, const auto& payment, const auto&) {
               return PurchaseEventPass(request, payment, config, profile);
             });
  answers.Tell(calls::GetLeaderboardsStatuses,
               [&config, &players](const Player& player, const auto& request, auto& response) {
                 // A key that the request names twice is worked out once, since the first round
                 // has already put it into statuses.
                 for (const auto& key : request.leaderboards)
                   if (!response.statuses.Find(key))
                     response.statuses[key] = StatusOf(key, player, config, players.All());
                 return true;
               });
}

}  // namespace game
