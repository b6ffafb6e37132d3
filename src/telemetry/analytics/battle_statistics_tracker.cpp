/*
 * Turns the events of a running battle into numbers in the shared battle record. Five independent
 * trackers subscribe to the session runner's dispatcher in their constructors, and each writes its
 * own part of the record, so they don't depend on one another's order. Deck and zoom tracking
 * begin with the started event, which is why the trackers have to exist before it is sent. State
 * that the record or the current frame can't give, such as the recruited squads and the absent
 * players, stays in the trackers.
 */
#include "telemetry/analytics/battle_statistics_tracker.h"

#include <algorithm>
#include <set>

#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "simulation/combat/events.h"
#include "simulation/economy/events.h"
#include "simulation/flow/events.h"
#include "simulation/flow/teams.h"
#include "simulation/skills/events.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game {
namespace {

using namespace simulation;
using lockstep::Session;

lockstep::EventDispatcher& Events() { return *lockstep::SessionRunner::Events(); }

BattleAnalytics& Record() { return BattleAnalytics::BattleStats(); }

// Drops the 16 fraction bits: 3.75 has the raw value 245760 and gives 3.
int WholePart(FP value) { return static_cast<int>(value.raw >> 16); }

bool IsLocal(const Session& game, PlayerRef player) {
  return !game.LocalPlayers().empty() && game.LocalPlayers()[0] == player;
}

class DeckStatisticsTracker final : public Object {
 public:
  DeckStatisticsTracker() {
    Events().started.Subscribe(this, &DeckStatisticsTracker::OnGameStarted);
    Events().Subscribe(this, &DeckStatisticsTracker::OnSquadCreated);
    Events().Subscribe(this, &DeckStatisticsTracker::OnSquadEnded<EventOnSquadDeath>);
    Events().Subscribe(this, &DeckStatisticsTracker::OnSquadEnded<EventOnSquadDisband>);
    Events().Subscribe(this, &DeckStatisticsTracker::OnDamage);
    Events().Subscribe(this, &DeckStatisticsTracker::OnBattleEnded<EventOnPlayerDefeated>);
    Events().Subscribe(this, &DeckStatisticsTracker::OnBattleEnded<EventOnPlayerSurrendered>);
  }

 private:
  // Null for a card that the player doesn't own.
  static BattleAnalytics::CardStatsData* EntryOf(const std::string& cardId) {
    // A known card is returned first, so the levels and the skin stay as they were when the card
    // was first seen, and its counters aren't reset.
    if (const auto known = Record().deck.find(cardId); known != Record().deck.end()) return &known->second;
    const auto& card = MetaServer::Profile()->inventory.OrEmpty().cards.Get(cardId);
    if (!card) return nullptr;
    Record().skins[cardId] = card->skin;
    return &(Record().deck[cardId] = {card->level, card->subLevel, card->masteryLevel});
  }

  // Null unless the local player has recruited the squad.
  static BattleAnalytics::CardStatsData* EntryOf(const Session& game, EntityRef entity) {
    // Works only while the squad is in the verified frame; for a squad that has ended,
    // OnSquadEnded goes by the card id instead.
    const auto& frame = game.VerifiedFrame();
    const auto* const squad = frame.Get<Squad>(entity);
    const auto* const owner = frame.Get<PlayerComponent>(entity);
    if (!squad || !owner || squad->createdBySkill || !IsLocal(game, owner->value)) return nullptr;
    const auto* const data = frame.Find(squad->assetConf);
    return data ? EntryOf(data->metaConnector.id) : nullptr;
  }

  void OnGameStarted(Session&) {
    // Makes the entries up front, so an owned deck card that is never recruited is still reported,
    // with zero counters.
    for (const auto& cardId : MetaServer::Profile()->GetCurrentDeckCards()) EntryOf(cardId);
  }

  void OnSquadCreated(const EventOnSquadCreated& event) {
    auto* const entry = EntryOf(*event.session, event.entityRef);
    if (!entry) return;
    ++entry->rec;
    const auto& frame = event.session->VerifiedFrame();
    // The squad and its data were found by EntryOf just above, so neither pointer is null here.
    const auto* const squad = frame.Get<Squad>(event.entityRef);
    _recruited.push_back({event.entityRef, frame.Find(squad->assetConf)->metaConnector.id, squad->recruitTime});
  }

  void OnDamage(const EventOnDamage& event) {
    const auto& frame = event.session->VerifiedFrame();
    const auto* const shooter = frame.Get<Unit>(event.customHit.shooterRef);
    auto* const entry = shooter ? EntryOf(*event.session, shooter->squad) : nullptr;
    if (!entry) return;
    // The fraction is dropped for each hit, not for the sum: two hits of 2.75 add 4, not 5.
    const int damage = WholePart(event.customHit.finalDamage);
    // A victim without a Unit component counts as a building, so the two parts add up to dmgTotal.
    entry->dmgTotal += damage;
    (frame.Has<Unit>(event.customHit.victimRef) ? entry->dmgUnit : entry->dmgBuilding) += damage;
  }

  template <class E>
  void OnSquadEnded(const E& event) {
    // Finds nothing for squads of other players or made by a skill, as OnSquadCreated left them
    // out.
    const auto squad = std::ranges::find(_recruited, event.entityRef, &RecruitedSquad::entity);
    if (squad == _recruited.end()) return;
    if (auto* const entry = EntryOf(squad->cardId))
      entry->totalLifetime += WholePart(event.session->VerifiedFrame().GameTime() - squad->time);
    // Comes last because the card id and the time are read through this iterator; once erased, a
    // second end of the same squad adds nothing.
    _recruited.erase(squad);
  }

  template <class E>
  void OnBattleEnded(const E& event) {
    // Squads still alive have sent no end event, so their ages are added here; AddLifetime passes
    // over entities that aren't squads of the local player.
    for (const auto entity : event.session->VerifiedFrame().Entities()) AddLifetime(*event.session, entity);
  }

  // Each further end of the battle adds the ages of those who live once more.
  static void AddLifetime(const Session& game, EntityRef squad) {
    auto* const entry = EntryOf(game, squad);
    if (!entry) return;
    const auto& frame = game.VerifiedFrame();
    entry->totalLifetime += WholePart(frame.GameTime() - frame.Get<Squad>(squad)->recruitTime);
  }

  struct RecruitedSquad {
    EntityRef entity;
    std::string cardId;
    FP time;
  };
  std::vector<RecruitedSquad> _recruited;  // The frame no longer has a squad whose end is told.
};

class ZoomTracker final : public Object {
 public:
  explicit ZoomTracker(std::function<float()> normalizedZoom) : _normalizedZoom(std::move(normalizedZoom)) {
    Events().started.Subscribe(this, &ZoomTracker::OnGameStarted);
    Events().Subscribe(this, &ZoomTracker::OnPlayerDefeated);
  }

 private:
  // The camera sets itself up on the same event, so the first sample waits for the next update.
  void OnGameStarted(Session&) {
    _nextSample = {};
    _frames = FrameLoop::AddListener(FramePhase::Update, [this] {
      if (GameTime::SinceStart() >= _nextSample) Sample();
    });
  }

  void OnPlayerDefeated(const EventOnPlayerDefeated&) { _frames.End(); }

  void Sample() {
    _nextSample = GameTime::SinceStart() + std::chrono::seconds(30);
    _sum += _normalizedZoom();
    // Stored after each sample, so the record holds the mean so far at any time: 0.2 and 0.6 give
    // 0.4. The count is raised first and can't be 0 in the division.
    Record().avgZoom = _sum / static_cast<float>(++_count);
  }

  const std::function<float()> _normalizedZoom;
  GameTime::Duration _nextSample{};
  float _sum = 0;
  int _count = 0;
  Subscription _frames;
};

class SkillUseStatisticsTracker final : public Object {
 public:
  SkillUseStatisticsTracker() { Events().Subscribe(this, &SkillUseStatisticsTracker::OnSkillActivated); }

 private:
  void OnSkillActivated(const EventOnSkillActivated& event) {
    const auto general = MetaServer::Profile()->GetCurrentGeneral();
    if (!general || !IsLocal(*event.session, event.player)) return;
    const auto& ids = MetaServer::Config()->generalCards.Get(general->id).OrEmpty().skillIds;
    // The event carries only a hash, so the configured ids are hashed to compare. The position in
    // the list is the slot: the third id counts under 2, and a skill that isn't listed is ignored.
    const auto slot = std::ranges::find(ids, event.idHashcode, [](const auto& id) { return IdHash(id); });
    if (slot != ids.end()) ++Record().general.skills[static_cast<int>(slot - ids.begin())];
  }
};

class ConnectionTracker final : public Object {
 public:
  ConnectionTracker() {
    Events().Subscribe(this, &ConnectionTracker::OnConnected);
    Events().Subscribe(this, &ConnectionTracker::OnDisconnected);
  }

 private:
  static bool IsAlly(const Session& game, PlayerRef player) {
    return !game.LocalPlayers().empty() && ArePlayersInSameTeam(game.VerifiedFrame(), game.LocalPlayers()[0], player);
  }

  void OnConnected(const EventOnPlayerConnected& event) {
    const PlayerRef player = event.player;
    // Only a player who was noted as away lowers the count, so a first connection can't push it
    // below zero.
    if (std::erase(_away, player) > 0) --(IsAlly(*event.session, player) ? Record().allyLeft : Record().enemyLeft);
  }

  void OnDisconnected(const EventOnPlayerDisconnected& event) {
    const PlayerRef player = event.player;
    if (std::ranges::count(_away, player) > 0) return;
    _away.push_back(player);
    const int second = WholePart(event.session->VerifiedFrame().GameTime());
    auto& record = Record();
    if (IsAlly(*event.session, player)) {
      ++record.allyLeft;
      record.allyTimeLeft = second;
    } else {
      // enemyLeft goes down again on a return, while enemyDisconnectCount only grows: an enemy who
      // leaves at 61.8, returns and leaves at 90.2 gives 1, 2 and an enemyTimeLeft of 90.
      ++record.enemyLeft;
      ++record.enemyDisconnectCount;
      record.enemyTimeLeft = second;
    }
  }

  std::vector<PlayerRef> _away;
};

// Counts supply drops, and spells the first captures: D for a drop, and M, S or E for an own, a strategic or an enemy's
// point.
class CaptureTracker final : public Object {
 public:
  CaptureTracker() {
    Events().Subscribe(this, &CaptureTracker::OnDropCreated);
    Events().Subscribe(this, &CaptureTracker::OnDropCollected);
    Events().Subscribe(this, &CaptureTracker::OnPointCaptured);
    Events().Subscribe(this, &CaptureTracker::OnPlayerDefeated);
  }

 private:
  // A drop raises the total whoever collects it, so captured against total shows the local
  // player's share.
  void OnDropCreated(const EventOnResourcePackagePointCreated&) { ++Record().capturedStat.supplyDrops.total; }

  void OnDropCollected(const EventOnResourcePackagePointCollected& event) {
    if (!IsLocal(*event.session, event.player)) return;
    ++Record().capturedStat.supplyDrops.captured;
    Record().supplyGain.supplyGainDrop += event.reward;
    Append('D');
  }

  void OnPointCaptured(const EventOnCapturePointCaptured& event) {
    const int id = static_cast<int>(event.id);
    // Ids 3 to 5 give S, 6 to 8 give E, and the rest M; captures by others are left out.
    if (IsLocal(*event.session, event.invader)) Append(id < 3 || id > 8 ? 'M' : id <= 5 ? 'S' : 'E');
  }

  // Until a player is defeated captureOrder stays empty; a further defeat stores the order again
  // with what was added since.
  void OnPlayerDefeated(const EventOnPlayerDefeated&) { Record().captureOrder = _order; }

  void Append(char letter) {
    // Letters after the seventh are dropped, so the text shows how the battle opened.
    constexpr std::size_t kTrackerLimit = 7;
    if (_order.size() < kTrackerLimit) _order += letter;
  }

  std::string _order;
};

}  // namespace

BattleStatisticsTracker::BattleStatisticsTracker(std::function<float()> normalizedZoom)
    : _trackers{New<DeckStatisticsTracker>(), New<ZoomTracker>(std::move(normalizedZoom)),
                New<SkillUseStatisticsTracker>(), New<ConnectionTracker>(), New<CaptureTracker>()} {}

}  // namespace game
