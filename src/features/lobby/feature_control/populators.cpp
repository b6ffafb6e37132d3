/*
 * Fills the queues of offers and polls that wait to pop up. Initialize loads what the profile
 * already holds and then listens for newly generated entries, which AddToCollection puts in their
 * place by priority. Offers without a configuration and polls whose reward has been collected are
 * kept out. Whether a queued entry is still valid is decided later, when the base class cleans the
 * queue.
 */
#include "features/lobby/feature_control/populators.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/poll/poll.h"
#include "protomodel/shop/offer.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game::lobby {
namespace {

using protomodel::poll::Poll;
using protomodel::shop::Offer;

bool IsConfigured(const Offer& offer) {
  if (MetaServer::Config()->GetOfferConfig(offer.id)) return true;
  LoggerOf<OfferPopulator>().Error("Config for offer {0} in Profile.OffersCollection does not exist.", offer.id);
  return false;
}

}  // namespace

void OfferPopulator::Initialize() {
  Populate();
  // Initialize runs again at each authentication, so the former subscription is dropped first, or
  // the handlers would pile up.
  MetaServer::UnsubscribeListener(this);
  MetaServer::Subscribe<OfferGeneratedEvent>(this, [this](const auto& event) { AddToCollection(event.offers); });
}

void OfferPopulator::Populate() {
  const auto profile = MetaServer::Profile();
  if (!profile->offersCollection) return;
  triggeredPopups.clear();
  // Offers that have already been shown are queued here too. CanShowPopup removes them before it
  // answers.
  for (const auto& offer : profile->offersCollection->activeOffers)
    if (IsConfigured(*offer)) InsertByPriority({offer.Hold()});
}

void OfferPopulator::AddToCollection(const std::vector<std::shared_ptr<Offer>>& offers) {
  for (const auto& offer : offers) {
    // The check also keeps out offers that are already queued or were shown, and it comes before
    // the analytics call, so that an offer reported here is one that enters the queue.
    if (!IsConfigured(*offer) || NeedToSkip({offer})) continue;
    ZellAnalytics::OfferReceived(*offer);
    InsertByPriority({offer});
  }
}

std::string PollWrappedData::Id() const { return Poll->id; }

bool PollWrappedData::IsTimerActive() const { return Poll->IsActive(); }

// Polls may share a reward, and another device of the player may have collected it.
bool PollWrappedData::IsInsideActiveCollection() const {
  return !PollPopulator::IsPollCollected(*Poll) &&
         std::ranges::any_of(MetaServer::Profile()->clientInfo.OrEmpty().pollsCollection.OrEmpty().activePolls,
                             [this](const auto& active) { return active->id == Poll->id; });
}

// A poll without a configuration gets the priority of an empty one instead of failing.
int PollWrappedData::GetPriority() const { return MetaServer::Config()->polls.Get(Poll->id).OrEmpty().priority; }

bool PollPopulator::IsPollCollected(const Poll& poll) {
  // A poll counts as collected when its reward is among the one-time rewards of the profile. One
  // without a configuration counts as collected too, which keeps it out of the queue.
  if (const auto config = MetaServer::Config()->polls.Get(poll.id).Hold())
    return std::ranges::count(MetaServer::Profile()->collectedOneTimeRewards, config->reward) > 0;
  LoggerOf<PollPopulator>().Error("Poll config for id : {0} is missing", poll.id);
  return true;
}

void PollPopulator::Initialize() {
  Populate();
  MetaServer::UnsubscribeListener(this);
  MetaServer::Subscribe<PollGeneratedEvent>(this, [this](const auto& event) { AddToCollection(event.polls); });
}

void PollPopulator::Populate() {
  const auto profile = MetaServer::Profile();
  const auto& polls = profile->clientInfo.OrEmpty().pollsCollection;
  if (!polls) return;
  triggeredPopups.clear();
  for (const auto& poll : polls->activePolls)
    if (!IsPollCollected(*poll)) InsertByPriority({poll.Hold()});
}

void PollPopulator::AddToCollection(const std::vector<std::shared_ptr<Poll>>& polls) {
  // Polls that arrive later are sorted in among those waiting: a poll of priority 5 joins a queue
  // of 9, 5, 2 behind the 5 and before the 2.
  for (const auto& poll : polls)
    if (!IsPollCollected(*poll) && !NeedToSkip({poll})) InsertByPriority({poll});
}

}  // namespace game::lobby
