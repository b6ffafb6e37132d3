// Runs the client's battle along with the frame loop. There is one at most, which views and the HUD reach from
// anywhere:
//
//   if (const auto runner = SessionRunner::Default()) runner->Game().SendCommand(command);
#pragma once

#include <cstdint>
#include <memory>

#include "platform/lockstep/session.h"
#include "platform/scene/component.h"

namespace game::lockstep {

// Which time a battle goes by: that of the frames, or what its owner passes to Advance.
enum class DeltaTimeType : std::uint8_t { Real, Manual };

class SessionRunner final : public Component {
 public:
  // Shuts down the one that runs. The new one outlasts all scenes.
  static Ref<SessionRunner> StartGame(std::shared_ptr<const Rules> rules, std::shared_ptr<IInputSource> source,
                                      SessionOptions options, DeltaTimeType time = DeltaTimeType::Real);
  static Ref<SessionRunner> Default();  // null while no battle runs
  // Tells of the battles of all runners.
  static const std::shared_ptr<EventDispatcher>& Events();

  bool IsRunning() const { return _session != nullptr; }
  Session& Game() const;  // raises an error after the shutdown

  DeltaTimeType GetDeltaTimeType() const { return _time; }
  void SetDeltaTimeType(DeltaTimeType time) { _time = time; }
  void Advance(TimeSpan elapsed);
  // The battle ends at once or, where one of its listeners asks for it, after this tick.
  void Shutdown();

 protected:
  void OnFrame() override;
  void OnDestroy() override { Shutdown(); }

 private:
  std::shared_ptr<Session> _session;
  DeltaTimeType _time = DeltaTimeType::Real;
};

}  // namespace game::lockstep
