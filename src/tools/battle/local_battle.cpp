/*
 * Runs a battle in this process, tick by tick, and records it so that it can be replayed. Whether
 * the battle is new or a replay, the simulation gets its inputs from the recording: in a new one,
 * NextInputs first appends what the drills and newcomers send, then takes out what is due. Advance
 * steps the simulation, notes the first defeat and says whether to go on. Checksums, times and
 * coverage are extras that have to be asked for before the ticks they are to cover.
 */
#include "tools/battle/local_battle.h"

#include "platform/core/format.h"
#include "platform/lockstep/bit_stream.h"
#include "simulation/flow/events.h"
#include "tools/battle/drill.h"
#include "tools/battle/newcomer.h"

namespace game::simulation {
namespace {

constexpr std::size_t kMostBytes = 1 << 16;
constexpr std::int32_t kTicksBetweenNotes = 10;

}  // namespace

LocalBattle::LocalBattle(std::shared_ptr<const BattleRules> rules, const RuntimeConfig& config,
                         const std::vector<Participant>& participants, Simulation::Log log)
    : _rules(std::move(rules)),
      _recording{{static_cast<std::int32_t>(participants.size()), ToBytes(config, kMostBytes)}, 0, {}},
      _isReplay(false),
      _simulation(_rules, _recording.start, std::move(log)),
      _frame(_simulation) {
  // The players' setups are inputs of the first tick, so a replay needs nothing but the recording
  // and the rules.
  for (std::int32_t i = 0; i < std::ssize(participants); ++i) {
    const auto& participant = participants[static_cast<std::size_t>(i)];
    _recording.inputs.push_back({.tick = 1,
                                 .player = PlayerRef(i),
                                 .kind = InputKind::PlayerData,
                                 .actor = i + 1,
                                 .bytes = ToBytes(participant.setup, kMostBytes)});
    // The shift comes before the exclusive or: the first player's seed differs from the battle's
    // in bit 24, the second one's in bit 25. So two drills in one battle don't draw the same
    // numbers.
    const auto seed = config.Seed ^ (i + 1) << 24;
    const auto add = [&](auto sender) {
      // The function owns its sender and is mutable, so the sender's state lasts from tick to
      // tick.
      _senders.emplace_back(PlayerRef(i), [sender](const Frame& frame) mutable { return sender.Next(frame); });
    };
    if (participant.playedBy == PlayedBy::Drill) add(Drill(PlayerRef(i), seed));
    if (participant.playedBy == PlayedBy::Newcomer) add(Newcomer(PlayerRef(i), seed));
  }
}

LocalBattle::LocalBattle(std::shared_ptr<const BattleRules> rules, const Recording& recording, Simulation::Log log)
    : _rules(std::move(rules)),
      _recording(recording),
      _isReplay(true),
      _simulation(_rules, _recording.start, std::move(log)),
      _frame(_simulation) {}

bool LocalBattle::Advance() {
  const auto inputs = NextInputs();
  // Taken after the inputs are gathered, so the first system isn't charged with the time that the
  // senders take.
  _lastTime = std::chrono::steady_clock::now();
  _simulation.Advance(_frame, inputs);
  if (_coverage && _frame.Number() % kTicksBetweenNotes == 0) _coverage->NoteState(_frame);
  _simulation.ForEachEvent([&](const FrameEvent& event) {
    if (_coverage) _coverage->Note(_frame, _rules->events, event);
    // Teams count from 1, and 0 means that nobody has lost yet. Later defeats don't replace the
    // first one.
    if (_rules->events.TypeOf(event.id) != Type::Of<EventOnPlayerDefeated>() || _loser != 0) return;
    const auto& defeat = static_cast<const EventOnPlayerDefeated&>(event);
    _loser = defeat.teamIdx;
    _reason = defeat.reason;
  });
  // A replay ends with its recording, even where the battle itself had been broken off before its
  // end.
  if (_isReplay && _frame.Number() >= _recording.lastTick) return false;
  if (!_isReplay) _recording.lastTick = _frame.Number();
  return _frame.Globals<Globals>().gameState < GameState::Ending;
}

void LocalBattle::NoteIn(Coverage& coverage) {
  // Keeps the address, so the coverage must live as long as the battle advances.
  _coverage = &coverage;
  coverage.Expect(*_rules->assets);
}

std::vector<Input> LocalBattle::NextInputs() {
  // Commands are stamped with the tick about to run and are therefore picked up again below, in
  // the same call.
  const auto tick = _frame.Number() + 1;
  if (!_isReplay && _frame.Globals<Globals>().gameState == GameState::Battle)
    for (const auto& [player, next] : _senders)
      if (const auto command = next(_frame)) {
        if (_coverage) _coverage->NoteSent(*command);
        _recording.inputs.push_back({.tick = tick, .player = player, .bytes = _rules->commands.Write(*command)});
      }
  std::vector<Input> inputs;
  // Relies on inputs sorted by tick: one for a tick already past would hold back all that follow
  // it.
  for (; _nextInput < _recording.inputs.size() && _recording.inputs[_nextInput].tick == tick; ++_nextInput)
    inputs.push_back(_recording.inputs[_nextInput]);
  return inputs;
}

void LocalBattle::WriteChecksums(std::ostream& out) {
  // One line after each system, so the first line in which two runs differ names the system where
  // they part. The stream must outlive the ticks.
  _simulation.OnSystemRan([this, &out](const System& system) {
    out << Format("tick {0} {1} {2:X16}\n", _frame.Number(), ClassNameOf(system), _frame.CalculateChecksum());
  });
}

void LocalBattle::MeasureSystems() {
  _simulation.OnSystemRan([this](const System& system) {
    const auto now = std::chrono::steady_clock::now();
    // A system is charged with the time since the one before it ended, or since the tick began,
    // summed over all ticks.
    _systemTimes[&system] += now - _lastTime;
    _lastTime = now;
  });
}

std::vector<std::pair<std::chrono::nanoseconds, std::string>> LocalBattle::SystemTimes() const {
  std::vector<std::pair<std::chrono::nanoseconds, std::string>> times;
  // Follows the order of the frame's systems, not their times. Systems that haven't been timed are
  // left out, so without MeasureSystems the list is empty.
  for (const auto* const system : _frame.Systems())
    if (const auto found = _systemTimes.find(system); found != _systemTimes.end())
      times.emplace_back(found->second, ClassNameOf(*system));
  return times;
}

}  // namespace game::simulation
