// One client's battle: runs it as time goes by, and shows it to views.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/core/date_time.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep/simulation.h"

namespace game::lockstep {

enum class GameMode : std::uint8_t { Local, Multiplayer, Replay };

struct SessionOptions {
  std::vector<PlayerRef> localPlayers;  // the players that this client controls
  std::vector<std::uint8_t> snapshot;   // where to go on; without one the battle begins
  GameMode mode = GameMode::Local;
  Simulation::Log log;
};

class Session final {
 public:
  Session(std::shared_ptr<const Rules> rules, std::shared_ptr<IInputSource> source,
          std::shared_ptr<EventDispatcher> dispatcher, SessionOptions options);
  ~Session();
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

  // Runs the ticks that are due, and more of them while the battle is further than this client. To play faster or
  // slower than life, pass more or less time. The first call tells listeners that the battle has started.
  void Update(TimeSpan elapsed);
  FP TickProgress() const;  // from 0 to 1, for views that move between ticks
  // How many ticks have had their time on the screen. Others run at once, because the battle was shown further already
  // or has got further meanwhile: views don't jump by them, but come to their places little by little.
  std::int32_t StepCount() const { return _stepCount; }
  bool IsPaused() const { return _isPaused; }
  void SetPaused(bool isPaused) { _isPaused = isPaused; }
  bool IsStalling() const { return _isStalling; }  // stands still until the inputs of the next tick come
  bool IsOnline() const { return _options.mode == GameMode::Multiplayer; }
  bool IsReplay() const { return _options.mode == GameMode::Replay; }

  // The last tick whose inputs are all known: what has really happened.
  const Frame& VerifiedFrame() const { return _frame; }
  // Where things are by now. While inputs are late, an online battle goes on without them for a second and a half at
  // most, and those ticks run anew once they have come. Else, and whenever a listener hears of a verified tick, it is
  // that tick's.
  const Frame& PredictedFrame() const { return _isAhead ? *_predicted : _frame; }

  const std::vector<PlayerRef>& LocalPlayers() const { return _options.localPlayers; }
  void SendPlayerData(PlayerRef player, std::vector<std::uint8_t> data);
  void SendCommand(PlayerRef player, const Command& command);
  void SendCommand(const Command& command) { SendCommand(LocalPlayers().at(0), command); }

  std::vector<std::uint8_t> Snapshot() const { return _frame.Serialize(SerializeMode::Raw); }
  void Restore(std::span<const std::uint8_t> snapshot);
  // The checksum of one of the last ticks that can be divided by 60, which peers compare.
  std::optional<std::uint64_t> ChecksumAt(std::int32_t tick) const;

 private:
  struct KnownChecksum {
    std::int32_t tick = 0;
    std::uint64_t checksum = 0;
  };

  std::int32_t MostTicks(std::int32_t due) const;  // in one update
  void Tick(std::span<const Input> inputs);
  void Predict(std::int32_t shownTick, TimeSpan lengthOfTick);

  const std::shared_ptr<IInputSource> _source;
  const std::shared_ptr<EventDispatcher> _dispatcher;
  const SessionOptions _options;
  Simulation _simulation;
  Frame _frame;
  std::unique_ptr<Frame> _predicted;         // made when it is first needed
  std::array<KnownChecksum, 32> _checksums;  // newer ones take the places of the oldest
  TimeSpan _sinceTick{};
  std::int32_t _stepCount = 0;
  bool _hasStarted = false;
  bool _isPaused = false;
  bool _isStalling = false;
  bool _isAhead = false;     // the predicted frame is further than the verified one
  bool _isMakingUp = false;  // for inputs that have come late
};

}  // namespace game::lockstep
