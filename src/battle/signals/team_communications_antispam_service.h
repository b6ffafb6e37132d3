#pragma once

#include "battle/contracts/team_signals.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game::signals {

// Counts the player's signals in fixed windows of time, and starts a cooldown when one window holds too many. It looks
// ten times a second, until it is disposed.
class TeamCommunicationsAntispamService final
    : public Implements<battle::ITeamCommunicationsAntispamService, IDisposable> {
 public:
  TeamCommunicationsAntispamService(battle::ITeamSignalizationService& signals,
                                    const battle::AntispamSettings& settings);
  void Dispose() override;

  bool IsProtecting() const { return _antispamActive; }

 private:
  void OnSignalSent(SignalType /*signalType*/) { ++_messageCount; }
  Task<> Run(CancellationToken token);
  void Tick();
  void StartWindow() { _messageCount = _ticks = 0; }
  float CurrentTime() const;

  const battle::AntispamSettings _settings;
  CancellationTokenSource _end;
  int _messageCount = 0;
  int _ticks = 0;  // of the window, or of the cooldown
  bool _antispamActive = false;
};

}  // namespace game::signals
