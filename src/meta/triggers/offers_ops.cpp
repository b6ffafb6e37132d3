/*
 * Decides at each trigger which offers the player gets, and keeps the timers of those he has. An
 * update first removes what has ended, then collects the suitable offers by slot, lets the
 * prediction service fill slots if it is enabled, draws the rest by weight, and uploads the
 * changed collection. Triggers and the periodic timer update share one lock, since both change the
 * same collection in the profile. The checks rely on that first tidying, because they look at
 * whether a timer exists and not at when it ends.
 */
#include "meta/triggers/offers_ops.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/rules/lists.h"
#include "meta/rules/unit_skins.h"
#include "meta/rules/weighted_draw.h"
#include "meta/server/meta_server.h"
#include "meta/server/operations/operation.h"
#include "meta/triggers/offers_prediction_facade.h"
#include "net/calls/shop_calls.h"
#include "platform/core/text.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/dynamic_offer_config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/offer_config.h"

namespace game {
namespace {

using protomodel::EndOf;
using protomodel::SynchronizedNow;
using protomodel::shop::IOfferConfig;
using protomodel::shop::Offer;
using protomodel::shop::OffersCollection;
using Offers = std::vector<std::shared_ptr<const IOfferConfig>>;
using Candidates = protomodel::Map<int, Offers>;

constexpr std::string_view kLocalGroup = "localGenerated";

const LoggerOf<OffersOps> s_log;

// Who may get an offer

bool HasSlot(const IOfferConfig& offer) { return offer.Slot() != OffersOps::UndefinedSlotIndex; }

// An offer is held back by itself and by another one in its slot. Offers without a slot can stand
// side by side, and an active offer that the configuration no longer knows blocks only its own id.
bool SuiteByActiveOffers(const IOfferConfig& offer, const OffersCollection& offers, const Config& config) {
  return std::ranges::none_of(offers.activeOffers, [&](const auto& active) {
    const auto other = config.GetOfferConfig(active->id);
    return active->id == offer.Id() || (HasSlot(offer) && other && other->Slot() == offer.Slot());
  });
}

// The mere presence of a timer counts, even if its end has passed. UpdateTimers must have removed
// the elapsed ones before this is asked.
bool IsCoolingDown(const IOfferConfig& offer, const OffersCollection& offers) {
  return offers.offersTimers.Find(offer.Id()) || (HasSlot(offer) && offers.slotsTimers.Find(offer.Slot()));
}

// The counts by family are read under the offer's own id here.
bool IsSoldOut(const IOfferConfig& offer, const Profile& profile) {
  // The higher of the two counts decides. With a quantity of 3 and counts of 2 and 3, the offer is
  // sold out unless it is repeatable.
  const int bought = std::max(profile.purchasedOfferAmountById.Get(offer.Id()),
                              profile.offersCollection.OrEmpty().purchasedAmountByFamily.Get(offer.Id()));
  return !offer.Repeatable() && bought >= offer.Quantity();
}

// What was bought of the family counts only beside another offer that is shown, so that one comes back in the end.
bool SuiteByFamily(const IOfferConfig& offer, const OffersCollection& offers, const Config& config) {
  if (offer.Family().empty()) return true;
  const auto* const bought = offers.purchasedAmountByFamily.Find(offer.Family());
  const bool isSoldOut = bought && *bought >= offer.Quantity();
  // With no active offers this is true even for a family that is bought out. Active dynamic offers
  // aren't found in this section, so they hold nothing back.
  return std::ranges::none_of(offers.activeOffers, [&](const auto& active) {
    const auto& other = config.offers.Get(active->id);
    return other && (isSoldOut || other->family == offer.Family());
  });
}

// An offer never comes while one of its excepting offers is shown, or after that was bought out or has run out.
bool SuiteByExceptingOffers(const IOfferConfig& offer, const Profile& profile, const Config& config) {
  const auto& offers = profile.offersCollection.OrEmpty();
  return std::ranges::none_of(offer.ExceptingOfferIds(), [&](const auto& id) {
    const auto* const bought = profile.purchasedOfferAmountById.Find(id);
    const auto other = config.GetOfferConfig(id);
    // An excepting offer that has left the configuration counts with a quantity of 0, so an entry
    // among the purchases is enough to block.
    return FindById(id, offers.activeOffers) || offers.expiredOffersById.Find(id) ||
           (bought && *bought >= (other ? other->Quantity() : 0));
  });
}

// Holds only while the other offer is active. Unlike an excepting offer, one that has ended no
// longer matters here.
bool SuiteByBlockedOffers(const IOfferConfig& offer, const OffersCollection& offers) {
  return std::ranges::none_of(offer.BlockedByActiveOffers(),
                              [&](const auto& id) { return FindById(id, offers.activeOffers) != nullptr; });
}

// Both limits belong to the range, and a limit of 0 or less is open. With a minimum of 10 and a
// maximum of 0, 9 points fail and 10 or more pass.
bool SuiteOfferPointsRange(const IOfferConfig& offer, const Profile& profile) {
  const auto& range = offer.Conditions().OrEmpty().offerPoints.OrEmpty();
  const int points = profile.gameInfo.OrEmpty().offerPoints;
  return (range.min <= 0 || points >= range.min) && (range.max <= 0 || points <= range.max);
}

// Choosing among the suitable offers

Candidates FindCandidates(const auto& isSuitable, const Config& config) {
  // Offers without a slot gather under the undefined index. The shared pointers keep the offers
  // alive if the configuration is replaced while the prediction service is asked.
  Candidates candidates;
  const auto add = [&](const auto& section) {
    for (const auto& [id, offer] : section)
      if (isSuitable(*offer)) candidates[offer->slot].push_back(offer.Hold());
  };
  add(config.offers);
  add(config.dynamicOffers);
  return candidates;
}

// What was chosen in this round isn't among the active offers yet, so the checks against those
// miss it. This one covers blocking and families within the round.
bool IsExclusiveInGenerated(const IOfferConfig& offer, const Offers& generated) {
  return std::ranges::none_of(generated, [&](const auto& other) {
    return IsListed(other->Id(), offer.BlockedByActiveOffers()) ||
           (!offer.Family().empty() && offer.Family() == other->Family());
  });
}

// Offers without a slot all come if they go together with those chosen before them, while a real
// slot gets one at most. Each choice narrows the later ones, so the order of the slots matters.
void GenerateFromCandidates(Candidates candidates, Offers& generated, const Profile& profile, const Config& config) {
  for (auto& [slot, offers] : candidates) {
    if (slot == OffersOps::UndefinedSlotIndex) {
      for (const auto& offer : offers)
        if (IsExclusiveInGenerated(*offer, generated)) generated.push_back(offer);
      continue;
    }
    // Done before the draw, so that an offer that can't come doesn't win the slot and leave it
    // empty.
    std::erase_if(offers, [&](const auto& offer) { return !IsExclusiveInGenerated(*offer, generated); });
    const auto drawn = DrawByWeight(offers, [&](const auto& offer) { return offer->GetWeight(profile, config); });
    // The end stands for no winner, and the slot then stays free.
    if (drawn != offers.end()) generated.push_back(*drawn);
  }
}

// Active dynamic offers aren't listed.
std::map<int, std::string> GetCurrentOfferIdsInSlots(const Offers& generated, const Profile& profile,
                                                     const Config& config) {
  // One id per slot: an active offer replaces a generated one, and offers without a slot share a
  // single entry, of which the last stays.
  std::map<int, std::string> ids;
  for (const auto& offer : generated) ids[offer->Slot()] = std::string(offer->Id());
  for (const auto& active : profile.offersCollection.OrEmpty().activeOffers)
    if (const auto& offer = config.offers.Get(active->id)) ids[offer->slot] = std::string(offer->id);
  return ids;
}

// Cooldowns count from the moment at which the offer comes.
void SetupTimers(const IOfferConfig& offer, OffersCollection& offers, std::int64_t now) {
  // A cooldown of 0 must leave no entry, because an entry alone already blocks.
  if (HasSlot(offer) && offer.SlotCooldown() != 0) offers.slotsTimers[offer.Slot()] = EndOf(now, offer.SlotCooldown());
  if (offer.OfferCooldown() != 0) offers.offersTimers[offer.Id()] = EndOf(now, offer.OfferCooldown());
}

// The keys are gathered first, so that the map isn't changed while it is walked. A timer that ends
// exactly now is elapsed: at 100, ends of 99 and 100 go and 101 stays.
template <class Key>
bool RemoveElapsed(protomodel::Map<Key, std::int64_t>& timers, std::int64_t now) {
  std::vector<Key> elapsed;
  for (const auto& [key, end] : timers)
    if (end <= now) elapsed.push_back(key);
  for (const auto& key : elapsed) timers.Remove(key);
  return !elapsed.empty();
}

// Returns whether an offer has ended or was repaired.
bool TidyUp(Profile& profile, const Config& config) {
  // Kept in a variable so that both steps run; the repair stands first in the next line because ||
  // would skip it after a true value.
  const bool hasExpired = OffersOps::UpdateTimers(profile, config);
  return OffersOps::RepairRewards(profile, config) || hasExpired;
}

}  // namespace

Task<> OffersOps::Update(TriggerType trigger, TriggerParameters param) {
  return RunLocked([=, this] { return UpdateOffers(trigger, param); });
}

Task<> OffersOps::UpdateTimers(CancellationToken line) {
  // The count includes updates that wait for the lock. They tidy the timers themselves, so another
  // pass would add nothing.
  if (_updates > 0) return CompletedTask();
  // This lambda is a coroutine that reads its captured token after waiting. RunLocked keeps the
  // function in its own frame until the task has ended, which keeps the capture alive.
  return RunLocked([line = std::move(line)]() -> Task<> {
    const auto profile = MetaServer::Profile();
    const auto config = MetaServer::Config();
    if (!profile || !config || !UpdateTimers(*profile, *config)) co_return;
    const auto message = calls::UpdateOfferCollection.Message(profile->offersCollection);
    if (co_await AskWith(calls::UpdateOfferCollection, message, line)) RaiseProfileChanged();
  });
}

Task<> OffersOps::RunLocked(std::function<Task<>()> update) {
  ++_updates;
  // Lowers the count on each way out. It is declared before the lock and so ends after it: once
  // the count is 0, the lock is free again.
  const Subscription count([this] { --_updates; });
  const auto lock = co_await _lock.Acquire();
  try {
    co_await update();
  } catch (const std::exception&) {
    // A cancellation, for example by a broken line, is no error and isn't logged. Either way the
    // caller's task ends normally.
    if (!IsCancellation(std::current_exception()))
      s_log.Error("Unable to update offers: {0}", std::current_exception());
  }
}

Task<> OffersOps::UpdateOffers(TriggerType trigger, TriggerParameters param) {
  auto profile = MetaServer::Profile();
  auto config = MetaServer::Config();
  if (!profile || !config) {
    s_log.Warning("Unable to generate offers: {0} is null", profile ? "config" : "profile");
    co_return;
  }
  const auto now = SynchronizedNow();
  // Refers to the variables profile and config, not to the objects they point at now. After the
  // prediction it therefore checks against the latest ones, while the time stays that of the
  // trigger.
  const auto isSuitable = [&](const IOfferConfig& offer) {
    return IsOfferSuitable(trigger, param, now, offer, *profile, *config);
  };
  // Comes before the search, because ended offers and elapsed timers would still block candidates.
  bool isChanged = TidyUp(*profile, *config);
  Choice choice{.candidates = FindCandidates(isSuitable, *config)};

  if (_prediction->IsFeatureEnabled()) {
    // A copy, since the profile may be replaced during the wait. If another player is there
    // afterwards, the choice is dropped.
    const std::string player = profile->Id();
    choice = co_await TryGenerateOffersViaPrediction(std::move(choice));
    // The backend may have replaced the profile meanwhile. What goes up must be based on the latest one.
    profile = MetaServer::Profile();
    if (profile->Id() != player) co_return;
    config = MetaServer::Config();
    // TidyUp stands first so that it runs on the new profile even if the old one had changes.
    // Those changes still call for an upload.
    isChanged = TidyUp(*profile, *config) || isChanged;
    const auto isOutdated = [&](const auto& offer) { return !isSuitable(*offer); };
    // The predicted offers and the remaining candidates were found suitable for the earlier
    // profile, so both are checked again. A slot whose predicted offer falls out here stays empty
    // this time.
    std::erase_if(choice.generated, isOutdated);
    for (auto& [slot, offers] : choice.candidates) std::erase_if(offers, isOutdated);
  }
  GenerateFromCandidates(std::move(choice.candidates), choice.generated, *profile, *config);

  auto& collection = profile->offersCollection.Set();
  std::vector<std::shared_ptr<Offer>> newOffers;
  for (const auto& offerConfig : choice.generated) {
    // The group is empty if the service wasn't asked about the slot or named none, and the offer
    // is then marked as local. A slot that the service answered without filling keeps the group it
    // named.
    const auto& group = choice.groups[offerConfig->Slot()];
    auto offer = offerConfig->GenerateOffer(*profile, *config, now, group.empty() ? kLocalGroup : group);
    // No offer came of it, so no cooldown may start either.
    if (!offer) continue;
    SetupTimers(*offerConfig, collection, now);
    newOffers.push_back(collection.activeOffers.emplace_back(std::move(*offer)).Hold());
  }
  // Ended or repaired offers are reason enough for an upload, even with an empty list of new ones.
  if (isChanged || !newOffers.empty())
    co_await MetaServer::UpdateOfferCollection(std::move(newOffers), profile->offersCollection.Hold());
}

// Asks for one slot after the other, because each question names the offers chosen for the slots
// before it. Slots without a usable answer go back as candidates for the draw.
Task<OffersOps::Choice> OffersOps::TryGenerateOffersViaPrediction(Choice choice) {
  Candidates remaining;
  std::vector<std::string> servedSlots;
  std::vector<std::string> remainingSlots;
  for (const auto& [slot, offers] : choice.candidates) {
    std::vector<std::string> available;
    for (const auto& offer : offers) available.push_back(offer->Id());
    // Profile and configuration are read anew for each slot, as either may have been replaced
    // during the last wait.
    auto current = GetCurrentOfferIdsInSlots(choice.generated, *MetaServer::Profile(), *MetaServer::Config());
    const auto answer = co_await _prediction->TryGetPredictedOfferForSlot(slot, available, std::move(current), {});
    choice.groups[slot] = answer.PredictionGroup;

    // Only an offer that was among the suitable ones is accepted. Another id is logged, an empty
    // one is simply no prediction, and in both cases the slot is left to the draw.
    const auto predicted = std::ranges::find(offers, answer.OfferId, &IOfferConfig::Id);
    if (predicted != offers.end()) {
      choice.generated.push_back(*predicted);
      servedSlots.push_back(std::to_string(slot));
      continue;
    }
    if (!answer.OfferId.empty())
      s_log.Error("The predicted offer {0} is none of these: {1}", answer.OfferId, Join(available, ", "));
    remaining.Set(slot, offers);
    remainingSlots.push_back(std::to_string(slot));
  }
  if (!remaining.empty())
    s_log.Warning("The prediction service didn't fill every slot, likely for an A/B test. Served: {0}. Remaining: {1}",
                  Join(servedSlots, ", "), Join(remainingSlots, ", "));
  // Served slots drop out here, so that the draw can't add a second offer to them.
  choice.candidates = std::move(remaining);
  co_return choice;
}

bool OffersOps::UpdateTimers(Profile& profile, const Config& config) {
  if (!profile.offersCollection) return false;
  auto& offers = *profile.offersCollection;
  const auto now = SynchronizedNow();
  const auto hasEnded = [&](const auto& offer) { return offer->HasEnded(now); };
  // Must come before the removal, which loses the ids. Only offers of this section that aren't
  // repeatable are noted as expired, and IsOfferSuitable never lets those come again.
  for (const auto& offer : offers.activeOffers) {
    const auto& offerConfig = config.offers.Get(offer->id);
    if (hasEnded(offer) && offerConfig && !offerConfig->repeatable)
      offers.expiredOffersById[offer->id].Set().expiredTime = now;
  }
  // Each result goes into a variable, or the call stands first, so that || can't skip one of the
  // three removals.
  const bool hasOfferEnded = std::erase_if(offers.activeOffers, hasEnded) > 0;
  const bool isSlotFree = RemoveElapsed(offers.slotsTimers, now);
  return RemoveElapsed(offers.offersTimers, now) || isSlotFree || hasOfferEnded;
}

// Fills in offers that lack a reward or a product, from the first part of their composition.
// Offers without a configured composition stay as they are.
bool OffersOps::RepairRewards(Profile& profile, const Config& config) {
  bool isChanged = false;
  for (auto& offer : profile.offersCollection.Set().activeOffers) {
    if (!IsBlank(offer->reward) && !IsBlank(offer->productId)) continue;
    const auto& composition = config.offers.Get(offer->id).OrEmpty().composition;
    if (composition.empty() || !config.subOffers.Find(composition.front())) continue;
    const auto& subOffer = *config.subOffers.At(composition.front());
    std::vector<std::string> items;
    for (const auto& [slot, item] : subOffer.slots) items.push_back(item);
    const auto before = *offer;
    // Items go into one text separated by commas: slots with a and b give "a,b".
    offer->reward = Join(items, ",");
    offer->productId = subOffer.productId;
    offer->bonusPercent = subOffer.bonus;
    offer->discountPercent = subOffer.discount;
    // An offer for the game's own currency never has a product, and is no reason for an upload at every trigger.
    if (*offer != before) isChanged = true;
  }
  return isChanged;
}

// Expects a profile whose timers are up to date. One matching trigger of the two is enough, but
// the other checks must all pass.
bool OffersOps::IsOfferSuitable(TriggerType trigger, const TriggerParameters& param, std::int64_t now,
                                const IOfferConfig& offer, const Profile& profile, const Config& config) {
  const auto& offers = profile.offersCollection.OrEmpty();
  if (!SuiteByActiveOffers(offer, offers, config) || offers.expiredOffersById.Find(offer.Id())) return false;
  if (IsCoolingDown(offer, offers) || IsSoldOut(offer, profile)) return false;
  if (!ConditionChecker::SuitableTrigger(trigger, offer.Trigger(), param, offer.TriggerParams()) &&
      !ConditionChecker::SuitableTrigger(trigger, offer.TriggerSecondary(), param, offer.TriggerSecondaryParams()))
    return false;
  // An empty list of platforms admits every platform.
  if (!offer.Platforms().empty() && !IsListed(profile.clientInfo.OrEmpty().platform, offer.Platforms())) return false;
  const auto& conditions = offer.Conditions().OrEmpty();
  return ConditionChecker::SuiteConditions(conditions, now, profile, config) &&
         SkinConditionsChecker::SuiteSkinConditions(conditions.offerSkinConditions, profile, config) &&
         SuiteByFamily(offer, offers, config) && SuiteByExceptingOffers(offer, profile, config) &&
         SuiteByBlockedOffers(offer, offers) && SuiteOfferPointsRange(offer, profile);
}

}  // namespace game
