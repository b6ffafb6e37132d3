/*
 * Plays one side by a few plain rules, one order at a time. When a pause has run out, Next asks
 * Buy for a purchase and, if none comes back, SendTroops for a march to a capture point; that may
 * yield null as well. The frame is only read here: what changes the battle is the command handed
 * back. Pauses, coin tosses and picks share the one seeded _random, so an added, dropped or
 * reordered draw changes the orders after it.
 */
#include "tools/battle/newcomer.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "platform/lockstep/prototype.h"
#include "platform/lockstep/transform.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/commands.h"
#include "simulation/economy/resource_system.h"
#include "simulation/economy/tier_system.h"
#include "simulation/flow/teams.h"
#include "simulation/model/math.h"
#include "simulation/movement/squads_group.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"

namespace game::simulation {
namespace {

constexpr FP kShortestPause = 5;
constexpr FP kLongestPause = 8;
constexpr FP kIdleAfter = 2;
constexpr std::size_t kMostSquadsToAPoint = 3;

}  // namespace

std::unique_ptr<Command> Newcomer::Next(const Frame& frame) {
  if (frame.GameTime() < _nextOrder) return nullptr;
  // Set before it is known whether an order comes of it, so a turn with nothing to do costs a full
  // pause too: at 100 with a draw of 6, the next try is at 106.
  _nextOrder = frame.GameTime() + _random.Next(kShortestPause, kLongestPause);
  auto command = Buy(frame);
  return command ? std::move(command) : SendTroops(frame);
}

// Any squad that he can have now. With a fair army he saves for the next tier now and then.
std::unique_ptr<Command> Newcomer::Buy(const Frame& frame) {
  const auto entity = TryGetRecruiterRef(frame, _player);
  const auto* const recruiter = frame.Get<Recruiter>(entity);
  const auto* const state = TryGetPlayerState(frame, _player);
  if (!recruiter || !state) return nullptr;
  const auto tierPrice = TryGetNextTierPrice(frame, _player);
  // The wish outlasts this call: until he can pay for the tier he recruits nobody, though the null
  // lets SendTroops have its turn. With no next tier, or one under way, he recruits as usual.
  if (_savesForTier && tierPrice && !state->tierUpgrading) {
    if (!HasSupply(frame, _player, *tierPrice)) return nullptr;
    _savesForTier = false;
    return std::make_unique<TierUpgradeCommand>();
  }

  std::vector<std::int32_t> squads;
  std::vector<std::int32_t> conquerors;
  for (const auto hash : frame.Resolve(recruiter->recruitHashIndexes)) {
    // The result of Find is dereferenced at once, so a hash in recruitHashIndexes needs its entry
    // in recruits too.
    const auto* const config = frame.Find(*frame.Resolve(recruiter->recruits).Find(hash));
    if (config && config->info.tier <= state->tier && HasSupply(frame, _player, config->info.price.supply) &&
        *frame.Resolve(recruiter->recruitCooldowns).Find(hash) <= 0 &&
        HasFreeTeampoints(frame, _player, *frame.Resolve(recruiter->recruitTeampointsPriceCache).Find(hash))) {
      const auto* const squad = frame.Find(config->info.squadAsset);
      (squad && squad->Has<Conqueror>() ? conquerors : squads).push_back(hash);
    }
  }
  // Every other squad is one that takes points.
  if (squads.empty() || (!conquerors.empty() && _random.Next(0, 2) == 0)) squads = std::move(conquerors);
  if (squads.empty()) return nullptr;
  // Next leaves out its upper bound, so this is a coin toss, made above half of the maximum: with
  // 30, from 16 on. It takes effect at his next purchase.
  _savesForTier = state->teamPoints * 2 > state->teamPointsMax && _random.Next(0, 2) == 0;
  auto command = std::make_unique<RecruitSquadCommand>();
  command->creatorRef = entity;
  command->squadHash = squads[static_cast<std::size_t>(_random.Next(0, static_cast<int>(squads.size())))];
  return command;
}

// Sends those who stand about to a point: first to one that he is losing, then to the nearest that isn't his.
std::unique_ptr<Command> Newcomer::SendTroops(const Frame& frame) {
  std::vector<EntityRef> idle;
  std::vector<EntityRef> conquerors;
  for (const auto [entity, squad, idling, owner] : frame.Filter<Squad, SquadMovementIdlingTime, PlayerComponent>()) {
    const auto* const conqueror = frame.Get<Conqueror>(entity);
    if (owner.value != _player || idling.seconds < kIdleAfter ||
        (conqueror && conqueror->IsConqueringCapturePoint(frame)))
      continue;
    idle.push_back(entity);
    if (conqueror) conquerors.push_back(entity);
  }
  if (idle.empty()) return nullptr;
  const auto& leaders = conquerors.empty() ? idle : conquerors;
  const auto leader = leaders[static_cast<std::size_t>(_random.Next(0, static_cast<int>(leaders.size())))];
  const auto from = PositionOf(frame, leader);

  const FPVector3* target = nullptr;
  FP least = FP::kMax;
  for (const auto [entity, point, owner, place] : frame.Filter<CapturePoint, PlayerComponent, Transform3D>()) {
    const bool isOwn = owner.value && ArePlayersInSameTeam(frame, owner.value, _player);
    const bool isAttacked =
        isOwn && point.capturingPlayer && !ArePlayersInSameTeam(frame, point.capturingPlayer, _player);
    if (isOwn && !isAttacked) continue;
    // An own point under attack counts as distance 0 and so goes before those farther off; among
    // equals the first one found stays.
    const auto distance = isAttacked ? FP(0) : Distance(place.position, from);
    if (distance >= least) continue;
    least = distance;
    target = &place.position;
  }
  if (!target) return nullptr;

  // false sorts before true, so the leader comes first and survives the cut below; the index
  // settles equal distances, whose order the sort would otherwise leave open.
  std::ranges::sort(idle, {}, [&](EntityRef squad) {
    return std::tuple(squad != leader, SquaredDistance(PositionOf(frame, squad), from), squad.index);
  });
  idle.resize(std::min(idle.size(), kMostSquadsToAPoint));
  auto command = std::make_unique<MoveCommand>();
  command->selected = std::move(idle);
  command->target = *target;
  command->attackAllowed = true;
  return command;
}

}  // namespace game::simulation
