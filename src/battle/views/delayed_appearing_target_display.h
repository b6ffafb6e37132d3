// Marks where the squads that are still in the air will land.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "battle/views/skill_aim.h"
#include "simulation/flow/events.h"
#include "simulation/squads/events.h"

namespace game {
class IAssetProvider;
}
namespace game::battle {
class BattleProfileHolder;
}

namespace game::views {

class DelayedAppearingTargetDisplay final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnSquadRecruited(const simulation::EventOnSquadRecruited& event) { Refresh(*event.session); }
  void OnSquadAppeared(const simulation::EventOnSquadAppeared& event) { Refresh(*event.session); }
  void OnSquadDeath(const simulation::EventOnSquadDeath& event) { Refresh(*event.session); }
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event) { Refresh(*event.session); }
  void Refresh(lockstep::Session& game);

  Ref<SkillAimPool> _pool;
};

// Puts the display into those battles in which some deck has a card that lands.
class DelayedAppearingTargetDisplayInstantiator final : public virtual Object {
 public:
  explicit DelayedAppearingTargetDisplayInstantiator(std::shared_ptr<IAssetProvider> assetProvider)
      : _assetProvider(std::move(assetProvider)) {}

  Task<> Initialize();  // at start-up
  void TryInstantiate(const battle::BattleProfileHolder& holder) const;

 private:
  const std::shared_ptr<IAssetProvider> _assetProvider;
  Ref<DelayedAppearingTargetDisplay> _template;
};

}  // namespace game::views
