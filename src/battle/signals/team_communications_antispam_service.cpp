/*
 * Turns counted signals into a lock with a cooldown. Run turns frames into ticks of a tenth of a
 * second, and Tick does the rest with one tick counter, which measures the window while unlocked
 * and the cooldown while locked. The signal handler merely counts, so a lock starts with a later
 * tick and not within the sending.
 */
#include "battle/signals/team_communications_antispam_service.h"

#include <chrono>

#include "platform/tasks/frame_loop.h"

namespace game::signals {
namespace {

constexpr int kTicksPerSecond = 10;
constexpr auto kTick = std::chrono::milliseconds(1000 / kTicksPerSecond);

}  // namespace

TeamCommunicationsAntispamService::TeamCommunicationsAntispamService(battle::ITeamSignalizationService& signals,
                                                                     const battle::AntispamSettings& settings)
    : _settings(settings) {
  signals.OnSignalSent.Subscribe(this, &TeamCommunicationsAntispamService::OnSignalSent);
  if (_settings.MessageCount > 0) Run(_end.Token()).Forget();
}

void TeamCommunicationsAntispamService::Dispose() {
  _end.Cancel();
  ProtectionActivated.Clear();
  CooldownUpdated.Clear();
  ProtectionDeactivated.Clear();
}

Task<> TeamCommunicationsAntispamService::Run(CancellationToken token) {
  // The due time moves on by whole ticks, not from the present: with frames of 150 ms, the second
  // one at 300 ms brings the ticks of 200 and 300.
  for (auto due = GameTime::SinceStart() + kTick;;) {
    co_await Delay(kTick, token);
    for (; due <= GameTime::SinceStart(); due += kTick) Tick();  // A wait ends with a frame, and so mostly late.
  }
}

void TeamCommunicationsAntispamService::Tick() {
  ++_ticks;
  if (_antispamActive) {
    if (CurrentTime() < _settings.CooldownSeconds)
      return CooldownUpdated.Raise(_settings.CooldownSeconds - CurrentTime());
    _antispamActive = false;
    _ticks = 0;
    ProtectionDeactivated.Raise();
  }
  // Comes before the window's end, so a signal still counts on the very tick that reaches the
  // limit.
  if (_messageCount >= _settings.MessageCount && CurrentTime() <= _settings.SecondsLimit) {
    StartWindow();
    _antispamActive = true;
    ProtectionActivated.Raise(_settings.CooldownSeconds);
  } else if (CurrentTime() >= _settings.SecondsLimit) {
    StartWindow();
  }
}

float TeamCommunicationsAntispamService::CurrentTime() const { return static_cast<float>(_ticks) / kTicksPerSecond; }

}  // namespace game::signals
