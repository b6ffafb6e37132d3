/*
 * Checks the setup that a room's master proposes and runs the battle on the relay's inputs.
 * StartOnlineRunner puts the setup into the source, starts a runner whose time is given by hand,
 * and hangs components on its object. One of them advances the runner on each frame; the other,
 * added when peer rules are given, supplies missing player records. Both look at the verified
 * frame and do nothing while the runner isn't running.
 */
#include "battle/online/online_game.h"

#include <algorithm>
#include <chrono>
#include <set>

#include "battle/content/engine_db.h"
#include "battle/content/runtime_config_container.h"
#include "battle/contracts/game_recording.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/model/runtime_player.h"

namespace game::online {
namespace {

using lockstep::SessionRunner;
using simulation::RuntimeConfig;

// Gives the runner its time. A session keeps the lag that a hitch has left, and every order would feel it, so the
// battle runs a little faster for as long as each of the last ticks had lain ready for more than a frame.
class OnlinePace final : public Component {
 public:
  void Follow(std::shared_ptr<const lockstep::IInputSource> source) { _source = std::move(source); }

 protected:
  void OnFrame() override {
    constexpr int kTicksBeforeHurry = 60;
    const auto runner = GetComponent<SessionRunner>();
    if (!runner->IsRunning()) return;
    const auto before = runner->Game().VerifiedFrame().Number();
    const auto elapsed = std::chrono::duration_cast<TimeSpan>(GameTime::FrameDuration());
    // Hurrying gains 5 ms in every 100, so a lag of 100 ms is gone after about two seconds.
    runner->Advance(_ticksBehind >= kTicksBeforeHurry ? elapsed * 105 / 100 : elapsed);

    // Asked again, because the battle may have ended while it advanced.
    if (!runner || !runner->IsRunning()) return;
    const auto tick = runner->Game().VerifiedFrame().Number();
    // A tick lay ready if the source already knew it a frame ago. With 105 known then, going from
    // 102 to 103 adds one; with 102 known, the count falls back to zero. A frame without a new
    // tick changes nothing.
    if (tick != before) _ticksBehind = _lastKnown >= tick ? _ticksBehind + tick - before : 0;
    // Must come after the comparison, which needs the value of the frame before.
    _lastKnown = _source->LastTick();
  }

 private:
  std::shared_ptr<const lockstep::IInputSource> _source;
  std::int32_t _lastKnown = 0;  // a frame ago
  int _ticksBehind = 0;
};

// Sends the records of those who have gone before theirs were on the way. Without them the battle would never begin.
class RecordsOfAbsent final : public Component {
 public:
  void Follow(std::shared_ptr<const PeerRules> rules) { _rules = std::move(rules); }

 protected:
  void OnFrame() override {
    const auto runner = GetComponent<SessionRunner>();
    if (!runner->IsRunning()) return;
    const auto& frame = runner->Game().VerifiedFrame();
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
      const lockstep::PlayerRef player(i);
      // The insertion stands last, so that a player is marked only once he is both gone and
      // without a record. One who leaves later still gets his turn, and nobody is served twice.
      if (frame.IsConnected(player) || frame.PlayerData<simulation::RuntimePlayer>(player) || !_sent.insert(i).second)
        continue;
      if (auto record = _rules->RecordFor(player); !record.empty())
        runner->Game().SendPlayerData(player, std::move(record));
    }
  }

 private:
  std::shared_ptr<const PeerRules> _rules;
  std::set<std::int32_t> _sent;
};

// Applied to both setups before they are compared, so that these marks neither cause a refusal nor
// reach the battle.
void ClearMarks(RuntimeConfig& config) {
  config.isTutorial = config.isSoftTutorial = config.isNewTutorial = config.debugMode = false;
  config.currentTutorialId = 0;
}

bool IsBot(battle::AssetRefEntityPrototype prototype) {
  const auto& container = battle::RuntimeConfigContainerAsset::Of(battle::EngineDB::Assets());
  return std::ranges::count(container.botComplexityConfigurationData.Opponents(), prototype) > 0;
}

}  // namespace

std::optional<RuntimeConfig> CheckMastersConfig(std::span<const std::uint8_t> bytes, RuntimeConfig own) {
  RuntimeConfig masters;
  try {
    masters = dynamic_cast<const RuntimeConfig&>(*battle::EngineDB::Rules()->ReadSetup(bytes));
  } catch (const FormatException&) {
    return std::nullopt;
  }
  ClearMarks(masters);
  ClearMarks(own);
  // What the master may choose is copied into the player's own setup. Comparing the bytes then
  // covers all other written fields, including any added later.
  own.Seed = masters.Seed;
  own.botPrototypeRef = masters.botPrototypeRef;
  own.chosenBotBuildingOrderIndexes = masters.chosenBotBuildingOrderIndexes;
  // The bot is the master's choice, but must be one of the opponents in this device's own
  // container.
  if (!IsBot(masters.botPrototypeRef) || lockstep::ToBytes(own) != lockstep::ToBytes(masters)) return std::nullopt;
  return masters;
}

Ref<SessionRunner> StartOnlineRunner(std::shared_ptr<relay::RelayInputSource> source,
                                     const StartParameters& parameters) {
  // Comes first, so that the recording and the session both begin with this setup.
  source->ReplaceSetup(parameters.start.setup);
  battle::GameRecording::Follow(source);
  const auto runner = SessionRunner::StartGame(
      parameters.rules ? parameters.rules : battle::EngineDB::Rules(), source,
      {source->LocalPlayers(), parameters.snapshot, lockstep::GameMode::Multiplayer, parameters.log},
      lockstep::DeltaTimeType::Manual);
  runner->GetGameObject()->AddComponent<OnlinePace>()->Follow(std::move(source));
  if (parameters.rules) runner->GetGameObject()->AddComponent<RecordsOfAbsent>()->Follow(parameters.rules);
  return runner;
}

}  // namespace game::online
