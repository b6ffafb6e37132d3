// For tests and benchmarks: a battle with all its views on the game's content, without a HUD, input or backend.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "battle/views/pooled_entity_view_updater.h"
#include "platform/assets/assets.h"
#include "platform/lockstep_view/session_runner.h"
#include "tools/battle/arena.h"

namespace game {
class VisualConfigProviderInitializer;
}

namespace game::views {

// The same battle runs a second time without views; its players' inputs are what the watched one gets.
class WatchedBattle {
 public:
  struct Options {
    simulation::Matchup matchup;
    bool wearsSkins = false;  // tanks, guns and infantry of the first two players
    bool isOnline = false;
  };

  explicit WatchedBattle(const Options& options);
  ~WatchedBattle();

  // One rendered frame. Returns whether the battle goes on.
  bool RunFrame(std::chrono::nanoseconds duration = std::chrono::milliseconds(100));
  // Returns false when the battle has ended before it came to that.
  bool RunUntil(const std::function<bool()>& isSo, std::chrono::nanoseconds frame = std::chrono::milliseconds(100));
  void RunFor(float seconds, std::chrono::nanoseconds frame = std::chrono::milliseconds(100));
  // Ends the game and clears the pool, as the launch does. The scene stays until this object goes.
  void Unload();

  lockstep::Session& Game() const { return _runner->Game(); }
  const lockstep::Frame& State() const { return Game().VerifiedFrame(); }
  // To put things there by hand. From then on the two battles differ.
  lockstep::Frame& Stage() const { return const_cast<lockstep::Frame&>(State()); }
  const lockstep::Frame& Unwatched() const;
  PooledEntityViewUpdater& Updater() const { return *_updater; }
  Ref<GameObject> Root() const { return _root; }

  // As a line does that brings nothing for a while.
  void HoldInputs(bool isHeld);

  // To tell what the two simulations cost from what the views cost.
  void AroundTicks(std::function<void()> before, std::function<void()> after);

  // A squad of the card, standing there.
  lockstep::EntityRef AddSquad(const std::string& card, int player, const Vector3& position) const;

 private:
  class Inputs;

  void WarmUp(bool wearsSkins);

  std::shared_ptr<VisualConfigProviderInitializer> _visuals;
  AssetHandle<GameObject> _template;
  Ref<GameObject> _root;
  Ref<PooledEntityViewUpdater> _updater;
  std::shared_ptr<Inputs> _inputs;
  Ref<lockstep::SessionRunner> _runner;
};

}  // namespace game::views
