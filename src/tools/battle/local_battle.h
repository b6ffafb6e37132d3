// A whole battle in one go, without views.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <ostream>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/lockstep/input.h"
#include "platform/lockstep/simulation.h"
#include "simulation/flow/battle_rules.h"
#include "simulation/flow/globals.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "tools/battle/coverage.h"

namespace game::simulation {

enum class PlayedBy { Bot, Drill, Newcomer };  // see drill.h and newcomer.h

struct Participant {
  RuntimePlayer setup;
  PlayedBy playedBy = PlayedBy::Bot;
};

class LocalBattle {
 public:
  LocalBattle(std::shared_ptr<const BattleRules> rules, const RuntimeConfig& config,
              const std::vector<Participant>& participants, Simulation::Log log = {});
  // Runs again what was recorded.
  LocalBattle(std::shared_ptr<const BattleRules> rules, const Recording& recording, Simulation::Log log = {});

  // Says whether it goes on.
  bool Advance();

  const Frame& State() const { return _frame; }
  Frame& Stage() { return _frame; }  // to put things there by hand; the recording knows nothing of them
  std::size_t BytesOfState() const { return _simulation.Save(_frame).size(); }
  const Recording& Record() const { return _recording; }
  std::int32_t Winner() const { return _loser == 0 ? 0 : 3 - _loser; }  // of the two teams; 0 while there is none
  DefeatReason Reason() const { return _reason; }

  // The state's after each system that runs from now on, one a line.
  void WriteChecksums(std::ostream& out);
  void MeasureSystems();
  // What each has taken since then.
  std::vector<std::pair<std::chrono::nanoseconds, std::string>> SystemTimes() const;
  // The coverage must outlive the battle.
  void NoteIn(Coverage& coverage);

 private:
  std::vector<Input> NextInputs();

  const std::shared_ptr<const BattleRules> _rules;
  Recording _recording;
  const bool _isReplay;
  std::size_t _nextInput = 0;
  std::vector<std::pair<PlayerRef, std::function<std::unique_ptr<Command>(const Frame&)>>> _senders;
  Simulation _simulation;
  Frame _frame;
  std::chrono::steady_clock::time_point _lastTime;
  std::unordered_map<const System*, std::chrono::nanoseconds> _systemTimes;
  Coverage* _coverage = nullptr;
  std::int32_t _loser = 0;
  DefeatReason _reason = DefeatReason::None;
};

}  // namespace game::simulation
