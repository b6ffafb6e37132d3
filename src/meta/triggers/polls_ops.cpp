/*
 * Starts polls when something happens to the player, and retires them when their time is over.
 * PollSubscriber turns three kinds of events into a trigger and calls PollsOps::Update, which
 * picks the suitable polls from the config, adds them to the active ones in the profile and then
 * checks the timers. The server hears of it only when a poll was started or retired. The active
 * and expired lists together are the memory that keeps a poll from starting twice.
 */
#include "meta/triggers/polls_ops.h"

#include <algorithm>

#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace protomodel::poll;
using protomodel::SynchronizedNow;
using protomodel::common::ConditionsConfig;

// A poll has its conditions in plain fields and in a record. What the record sets takes the place of the plain field.
// The record's other conditions don't apply to polls.
ConditionsConfig ConditionsOf(const PollConfig& poll) {
  const auto& own = poll.conditions.OrEmpty();
  ConditionsConfig conditions;
  conditions.ratings = own.ratings.empty() ? poll.ratings : own.ratings;
  conditions.cardLevels = own.cardLevels.empty() ? poll.cardLevels : own.cardLevels;
  conditions.currencies = own.currencies.empty() ? poll.currencies : own.currencies;
  conditions.countryExpression = own.countryExpression.empty() ? poll.countryExpression : own.countryExpression;
  const auto& registration = own.registrationTime.OrEmpty();
  // A registration record with neither bound above zero counts as not set.
  const bool hasRegistration = registration.timeMin > 0 || registration.timeMax > 0;
  conditions.registrationTime = hasRegistration ? own.registrationTime : poll.registrationTime;

  auto& window = conditions.lifeTime.Set() = own.lifeTime.OrEmpty();
  // The two times are replaced as a pair, and only when both are 0. A record with startTime 0 and
  // endTime 500 keeps 0 to 500, even if the poll's plain startTime is 100. The leagues and
  // purchases below follow the same rule.
  if (window.startTime == 0 && window.endTime == 0) {
    window = {};
    window.startTime = poll.startTime;
    window.endTime = poll.endTime;
  }
  auto& leagues = conditions.leagueRange.Set() = own.leagueRange.OrEmpty();
  if (leagues.min == 0 && leagues.max == 0) {
    leagues.min = poll.leagueMin;
    leagues.max = poll.leagueMax;
  }
  auto& purchases = conditions.purchasesRange.Set() = own.purchasesRange.OrEmpty();
  if (purchases.min == 0 && purchases.max == 0) {
    purchases.min = poll.priceOfPurchasesMin;
    purchases.max = poll.priceOfPurchasesMax;
  }
  return conditions;
}

}  // namespace

void PollsOps::Update(PollsTriggerType trigger, const TriggerParameters& parameters) {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  if (!profile || !config) return;
  // The collection has to be set before GeneratePolls runs, as IsPollSuitable turns down every
  // poll while the profile has none.
  auto& polls = profile->clientInfo.Set().pollsCollection.Set();
  std::vector<std::shared_ptr<Poll>> started;
  for (auto& poll : GeneratePolls(trigger, parameters, *profile, *config))
    started.push_back(polls.activePolls.emplace_back(std::move(poll)).Hold());
  // UpdateTimers must stay on the left: behind a true left side it would be skipped, and no poll
  // would be retired whenever one starts.
  if (UpdateTimers(polls, *config) || !started.empty()) MetaServer::UpdatePollCollection(std::move(started));
}

// Leaves the profile alone, so each poll is judged against those that were there before this
// trigger.
std::vector<Poll> PollsOps::GeneratePolls(PollsTriggerType trigger, const TriggerParameters& parameters,
                                          const Profile& profile, const Config& config) {
  const auto now = SynchronizedNow();
  std::vector<Poll> polls;
  for (const auto& [id, pollConfig] : config.polls) {
    if (!IsPollSuitable(trigger, parameters, now, *pollConfig, profile, config)) continue;
    auto& poll = polls.emplace_back();
    poll.id = id;
    poll.startTime = now;
    // The running poll keeps its own lifetime, and UpdateTimers reads that one, not the config's.
    poll.lifetime = pollConfig->lifeTime;
  }
  return polls;
}

bool PollsOps::UpdateTimers(PollsCollection& polls, const Config& config) {
  // The time is read once, so that the loop and the erasing below agree. Otherwise a poll could
  // end between them and vanish without being listed as expired, free to start again.
  const auto hasEnded = [now = SynchronizedNow()](const auto& poll) {
    return poll->lifetime != -1 && protomodel::EndOf(poll->startTime, poll->lifetime) <= now;
  };
  // Goes from the newest to the oldest: if A, B and C have all ended, C is listed first. Polls
  // that have left the config are removed without being remembered.
  for (auto poll = polls.activePolls.rbegin(); poll != polls.activePolls.rend(); ++poll)
    if (hasEnded(*poll) && config.polls.Find((*poll)->id)) polls.expiredPolls.push_back((*poll)->id);
  return std::erase_if(polls.activePolls, hasEnded) > 0;
}

bool PollsOps::IsPollSuitable(PollsTriggerType trigger, const TriggerParameters& parameters, std::int64_t now,
                              const PollConfig& poll, const Profile& profile, const Config& config) {
  const auto& polls = profile.clientInfo.OrEmpty().pollsCollection;
  if (!polls) return false;
  const auto hasRun = [&](std::string_view id) {
    return FindById(id, polls->activePolls) || IsListed(id, polls->expiredPolls);
  };
  if (hasRun(poll.id) || std::ranges::any_of(poll.exceptingPollIds, hasRun)) return false;
  // The trigger's values must equal the poll's own, so a poll for a league reward has to name the
  // record that OnLeagueReward passes on.
  if (trigger != poll.trigger || TriggerValues(parameters) != TriggerValues(poll.triggerParams.OrEmpty())) return false;
  const auto absence = now - protomodel::InCalendar(profile.GetPreviousSession());
  // lastLogin counts days of absence: with 7, a previous session exactly 7 * kDay ago is enough.
  // Zero or less turns the condition off.
  return ConditionChecker::SuiteConditions(ConditionsOf(poll), now, profile, config) &&
         (poll.lastLogin <= 0 || absence >= poll.lastLogin * protomodel::kDay);
}

void PollSubscriber::Subscribe(MetaEventBus& events) {
  events.Subscribe<AuthenticatedEvent>(this, &PollSubscriber::OnLogin);
  events.Subscribe<RatingReceivedEvent>(this, &PollSubscriber::OnRatingReceived);
  events.Subscribe<LeagueRewardEvent>(this, &PollSubscriber::OnLeagueReward);
}

void PollSubscriber::OnLogin(const AuthenticatedEvent&) { PollsOps::Update(PollsTriggerType::OnLogin, {}); }

void PollSubscriber::OnRatingReceived(const RatingReceivedEvent&) {
  PollsOps::Update(PollsTriggerType::OnRatingReceived, {});
}

void PollSubscriber::OnLeagueReward(const LeagueRewardEvent& event) {
  TriggerParameters parameters;
  parameters.first = protomodel::String(event.recordId);
  PollsOps::Update(PollsTriggerType::OnLeagueReward, parameters);
}

}  // namespace game
