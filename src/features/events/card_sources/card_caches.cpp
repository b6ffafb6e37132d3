/*
 * Tells which offer, draw or sprint can give the player a card, and which cards no ordinary
 * lootbox holds. Filling unpacks the reward strings of the configuration into card ids, so that a
 * lookup needn't parse rewards again. Each cache fills itself in its constructor if the data is
 * there, and anew on every AuthenticatedEvent once StartCardCaches has subscribed it. The offer,
 * draw and sprint lookups then match their index with the player's profile, and
 * CardProposalFinderService asks them in that order and returns the first answer.
 */
#include "features/events/card_sources/card_caches.h"

#include <algorithm>

#include "features/events/card_sources/item_contents.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item_parser.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/core/stopwatch.h"
#include "platform/core/text.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/gacha.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/shop/dynamic_offer_config.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/offer_config.h"

namespace game::events {
namespace {

using protomodel::events::InGameEvent;

constexpr auto kFillingCompleted = "Filling completed. Took {0}.";
constexpr auto kFillingFailed = "Filling failed. {0} is null.";
constexpr auto kLookupFailed = "Lookup failed for id {0}. {1} is null.";

const LoggerOf<LimitedCardsCache> s_limitedLog;
const LoggerOf<DrawGuaranteedCardsCache> s_drawsLog;
const LoggerOf<OffersCardsCache> s_offersLog;
const LoggerOf<SprintEventCardsCache> s_sprintsLog;

std::string Elapsed(const Stopwatch& stopwatch) { return Format("{0} ms", stopwatch.ElapsedMilliseconds()); }

// The player's events that match, with the lowest priority first.
template <class Predicate>
std::vector<std::shared_ptr<const InGameEvent>> EventsByPriority(const Profile& profile, const Config& config,
                                                                 Predicate matches) {
  // The sort is stable, so equal priorities keep the order of the profile: priorities 2, 1, 1 for
  // a, b, c give b, c, a. The draw lookup reads the result from the front and the sprint lookup
  // takes the back, so both depend on this order.
  std::vector<std::shared_ptr<const InGameEvent>> events;
  for (const auto& event : profile.eventsCollection.OrEmpty().activeEvents)
    if (matches(*event)) events.push_back(event.Hold());
  StableSortBy(events, [&](const auto& event) { return config.events.Get(event->id).OrEmpty().priority; });
  return events;
}

// Jokers are known by the prefix of their id, whatever the case of its letters. An id shorter than
// the prefix is compared whole and so doesn't match.
bool ShouldCacheItem(const std::string& id, const Config& config) {
  return config.generalCards.Find(id) || config.cards.Find(id) ||
         EqualIgnoringCase(std::string_view(id).substr(0, JokerItem::Prefix.size()), JokerItem::Prefix);
}

// Without a lifetime, or with an end of -1, an offer never ends. The end itself counts as over:
// with endTime 1000 the offer is on at 999 and has ended at 1000.
template <class Offer>
bool HasEnded(const Offer& offer, std::int64_t now) {
  constexpr std::int64_t kNoEnd = -1;
  const auto& life = offer.conditions.OrEmpty().lifeTime;
  return life && life->endTime != kNoEnd && life->endTime <= now;
}

}  // namespace

// The getter isn't kept, because later fills take the configuration from the login event. Until a
// first fill the set is empty and IsCardLimited is false for every card.
LimitedCardsCache::LimitedCardsCache(const GetConfig& getConfig) {
  if (const auto config = getConfig()) FillLimitedCardIds(*config);
}

void LimitedCardsCache::SubscribeToServerEvents() {
  MetaServer::Subscribe<AuthenticatedEvent>(
      this, [this](const AuthenticatedEvent& event) { FillLimitedCardIds(*event.config); });
}

// Sets aside the lootboxes that gachas name as rewards, gathers the ids in all the others, and
// keeps the cards that are neither buildings nor among those ids. A card found only in a gacha's
// lootbox is therefore limited, and stops being so once another lootbox holds it too.
void LimitedCardsCache::FillLimitedCardIds(const Config& config) {
  const Stopwatch stopwatch;
  std::set<std::string> gachaLootboxes;
  for (const auto& [id, gacha] : config.gachaEvents)
    gachaLootboxes.insert({gacha->guarantReward, gacha->standardReward});

  std::set<std::string> unlimited;
  for (const auto& [id, lootbox] : config.lootboxes)
    if (!gachaLootboxes.contains(id))
      for (auto& item : IdsInLootbox(*lootbox, config)) unlimited.insert(std::move(item.id));

  _cardIds.clear();
  for (const auto& [id, card] : config.cards)
    if (!CardCollection::IsBuilding(*card) && !unlimited.contains(id)) _cardIds.insert(id);
  s_limitedLog.Information("Filling completed. Took {0}. Elements: \n {1}", Elapsed(stopwatch),
                           Join(std::vector(_cardIds.begin(), _cardIds.end()), "\n"));
}

DrawGuaranteedCardsCache::DrawGuaranteedCardsCache(GetConfig getConfig) : _getConfig(std::move(getConfig)) {
  if (const auto config = _getConfig()) Fill(*config);
}

void DrawGuaranteedCardsCache::SubscribeToServerEvents() {
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const auto&) {
    if (const auto config = _getConfig()) Fill(*config);
  });
}

// The index is cleared before the check, so a configuration without an events collection leaves it
// empty instead of keeping the draws of the previous one.
void DrawGuaranteedCardsCache::Fill(const Config& config) {
  const Stopwatch stopwatch;
  _cardIdsByDrawId.clear();
  if (!config.eventsCollection) return s_drawsLog.Error(kFillingFailed, "EventsCollection");
  for (const auto& [id, draw] : config.eventsCollection->draws) {
    auto& cardIds = _cardIdsByDrawId[id];
    for (const auto& item : ItemParser::Parse(draw->guarantReward, config))
      for (auto& cardId : IdsInItem(item->Id, config)) cardIds.insert(std::move(cardId));
  }
  s_drawsLog.Information(kFillingCompleted, Elapsed(stopwatch));
}

// Returns the first draw, from the lowest priority value up, whose guaranteed ids include the
// card. A draw that the index doesn't know is passed over.
std::optional<std::string> DrawGuaranteedCardsCache::TryFindEventIdByCard(const std::string& cardId,
                                                                          const Profile& profile,
                                                                          const Config& config) const {
  if (!config.IsFeatureEnabled(FeatureNames::featureDraw)) return std::nullopt;
  if (!config.eventsCollection) {
    s_drawsLog.Error(kLookupFailed, cardId, "EventsCollection");
    return std::nullopt;
  }
  for (const auto& event : EventsByPriority(profile, config, [&](const InGameEvent& candidate) {
         return config.eventsCollection->draws.Find(candidate.id) != nullptr;
       })) {
    const auto cardIds = _cardIdsByDrawId.find(event->id);
    if (cardIds != _cardIdsByDrawId.end() && cardIds->second.contains(cardId)) return event->id;
  }
  return std::nullopt;
}

OffersCardsCache::OffersCardsCache(std::shared_ptr<ITimeService> timeService, GetConfig getConfig,
                                   GetProfile getProfile)
    : _timeService(std::move(timeService)), _getConfig(std::move(getConfig)), _getProfile(std::move(getProfile)) {
  FillCache();
}

void OffersCardsCache::SubscribeToServerEvents() {
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const auto&) { FillCache(); });
}

void OffersCardsCache::FillCache() {
  const auto config = _getConfig();
  // Returns before clearing, so a call without configuration or profile keeps the previous index.
  if (!config || !_getProfile()) return;
  const Stopwatch stopwatch;
  _offerIdsByCardId.clear();
  const auto now = ToEpochMilli(_timeService->GetCurrentUtcTime());
  for (const auto& [id, offer] : config->offers) {
    // One that ends after the fill stays in the index; the lookup turns it away by its remaining
    // time.
    if (HasEnded(*offer, now)) continue;
    for (const auto& subOfferId : offer->composition)
      for (const auto& [slot, reward] : config->subOffers.Get(subOfferId).OrEmpty().slots)
        ProcessSlotReward(id, reward, *config);
  }
  // Plain offers reach their rewards through sub-offers, while dynamic ones carry two lists of
  // their own. Both kinds share one map.
  for (const auto& [id, offer] : config->dynamicOffers) {
    if (HasEnded(*offer, now)) continue;
    for (const auto* const rewards : {&offer->fixedReward, &offer->dynamicReward})
      for (const auto& reward : *rewards) ProcessSlotReward(id, reward->id, *config);
  }
  s_offersLog.Information(kFillingCompleted, Elapsed(stopwatch));
}

// Lootboxes are handled here and not left to IdsInItem, because that drops the leagues. If offer o
// has a lootbox with card x for league 3, x maps to o with 3, and the lookup returns o only to
// players of league 3. Cards from lists and single items get nullopt, which fits every league.
void OffersCardsCache::ProcessSlotReward(const std::string& offerId, std::string_view reward, const Config& config) {
  const auto add = [&](const std::string& id, League league) {
    if (ShouldCacheItem(id, config)) _offerIdsByCardId[id].emplace(offerId, league);
  };
  for (const auto& item : ItemParser::Parse(reward, config)) {
    if (const auto& lootbox = config.lootboxes.Get(item->Id)) {
      for (const auto& [id, league] : IdsInLootbox(*lootbox, config)) add(id, league);
    } else {
      for (const auto& id : IdsInItem(item->Id, config)) add(id, std::nullopt);
    }
  }
}

std::optional<std::string> OffersCardsCache::TryFindOfferByCardIdInReward(const std::string& cardId) {
  const auto config = _getConfig();
  const auto profile = _getProfile();
  if (!config || !profile) return std::nullopt;
  const Stopwatch stopwatch;
  std::optional<std::string> found;
  if (const auto offers = _offerIdsByCardId.find(cardId); offers != _offerIdsByCardId.end()) {
    const auto league = profile->LeagueIdx(*config);
    int priority = 0;
    for (const auto& offer : profile->offersCollection.OrEmpty().activeOffers) {
      const auto offerConfig = config->TryGetOfferConfig(offer->id);
      if (!offerConfig || !offer->IsActive() || offer->TimeRemaining() <= TimeSpan::zero() ||
          profile->purchasedOfferAmountById.Get(offer->id) >= offerConfig->Quantity())
        continue;
      const auto giving = offers->second.find(offer->id);
      // A record without a league takes the player's own here and so passes.
      if (giving == offers->second.end() || giving->second.value_or(league) != league) continue;
      // The smallest value wins, and equal ones leave the earlier offer: priorities 5, 3, 3 return
      // the second. The initial 0 is never compared, since found is checked first.
      if (found && offerConfig->Priority() >= priority) continue;
      found = offer->id;
      priority = offerConfig->Priority();
    }
  }
  s_offersLog.Information("Card {0} lookup completed. Took {1}.", cardId, Elapsed(stopwatch));
  return found;
}

SprintEventCardsCache::SprintEventCardsCache(GetConfig getConfig, GetProfile getProfile)
    : _getConfig(std::move(getConfig)), _getProfile(std::move(getProfile)) {
  FillCache();
}

void SprintEventCardsCache::SubscribeToServerEvents() {
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const auto&) { FillCache(); });
}

// Files each general under its id, then the sprint, then the position of the reward. The flag
// belongs to the position because the profile keeps the collected points of free and premium
// rewards apart, so (100, false) and (100, true) are two rewards.
void SprintEventCardsCache::FillCache() {
  const auto config = _getConfig();
  if (!config || !_getProfile()) return;
  const Stopwatch stopwatch;
  _eventIdsByCardId.clear();
  for (const auto& [sprintId, sprint] : config->sprintEvents)
    for (const bool isPremium : {false, true})
      for (const auto& [points, reward] : isPremium ? sprint->premiumRewards : sprint->rewards)
        for (const auto& item : ItemParser::Parse(reward->reward, *config))
          for (const auto& id : IdsInItem(item->Id, *config))
            if (config->generalCards.Find(id)) _eventIdsByCardId[id][sprintId].emplace(points, isPremium);
  s_sprintsLog.Information(kFillingCompleted, Elapsed(stopwatch));
}

std::optional<std::string> SprintEventCardsCache::TryFindEventIdByCard(const std::string& cardId) const {
  const auto config = _getConfig();
  const auto profile = _getProfile();
  if (!config || !profile) return std::nullopt;
  if (!config->eventsCollection) {
    s_sprintsLog.Error(kLookupFailed, cardId, "EventsCollection");
    return std::nullopt;
  }
  const auto sprints = _eventIdsByCardId.find(cardId);
  if (sprints == _eventIdsByCardId.end()) return std::nullopt;

  // One position not yet collected is enough. With the card at 100 points free and 300 premium,
  // and 100 collected, the sprint still counts until 300 is in collectedPremiumRewards.
  const auto gives = [&](const InGameEvent& event) {
    const auto positions = sprints->second.find(event.id);
    return positions != sprints->second.end() && std::ranges::any_of(positions->second, [&](const Position& position) {
             const auto& [points, isPremium] = position;
             return !IsListed(points, isPremium ? event.collectedPremiumRewards : event.collectedRewards);
           });
  };
  // Events of other kinds may be active too; they have no entry under the card and fail in gives.
  const auto giving = EventsByPriority(*profile, *config, [&](const InGameEvent& event) {
    return !IsListed(event.id, profile->eventsCollection.OrEmpty().expiredEvents) && event.IsActive() &&
           event.TimeRemaining() > TimeSpan::zero() && gives(event);
  });
  if (giving.empty()) return std::nullopt;
  return giving.back()->id;  // the highest priority
}

// The order decides between sources: a card that both an offer and a sprint give is proposed with
// the offer.
std::optional<CardProposal> CardProposalFinderService::TryFindCardProposal(const std::string& cardId) {
  if (const auto offerId = _offers->TryFindOfferByCardIdInReward(cardId))
    return CardProposal{ProposalType::Offer, *offerId};
  const auto config = _getConfig();
  const auto profile = _getProfile();
  if (!config || !profile) return std::nullopt;
  if (const auto eventId = _draws->TryFindEventIdByCard(cardId, *profile, *config))
    return CardProposal{ProposalType::Draw, *eventId};
  if (const auto eventId = _sprints->TryFindEventIdByCard(cardId)) return CardProposal{ProposalType::Sprint, *eventId};
  return std::nullopt;
}

// Singletons, so that the instances which StartCardCaches subscribes are the ones that lookups
// read. AsSelf is needed beside the interfaces because StartCardCaches and the finder ask for the
// concrete classes.
void RegisterCardSources(ContainerBuilder& builder) {
  builder.Register<LimitedCardsCache>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<DrawGuaranteedCardsCache>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<OffersCardsCache>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<SprintEventCardsCache>(Lifetime::Singleton);
  builder.Register<CardProposalFinderService>(Lifetime::Singleton).AsImplementedInterfaces();
}

void StartCardCaches(Resolver& services) {
  services.Resolve<LimitedCardsCache>()->SubscribeToServerEvents();
  services.Resolve<DrawGuaranteedCardsCache>()->SubscribeToServerEvents();
  services.Resolve<OffersCardsCache>()->SubscribeToServerEvents();
  services.Resolve<SprintEventCardsCache>()->SubscribeToServerEvents();
}

}  // namespace game::events
