/*
 * Answers questions about the battles' data and the battle that runs, asking the battle's services
 * afresh at each call and keeping no state itself. RegisterBattleFacts puts one shared instance
 * into the container under its interfaces, so users never see the class.
 */
#include "battle/facts/battle_facts.h"

#include "battle/content/engine_db.h"
#include "battle/content/nation_containers.h"
#include "battle/contracts/rts_game.h"
#include "battle/facts/battle_price_pair.h"
#include "platform/core/container.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/component_classes.h"
#include "ui/items/higher_services.h"

namespace game::facts {
namespace {

class BattleFacts final : public Implements<IBattleFacts> {
 public:
  const lockstep::AssetDatabase& Assets() const override { return battle::EngineDB::Assets(); }

  lockstep::AssetRef<simulation::RecruiterConfig> GetRecruiterConfigRef(
      protomodel::cards::Nation nation) const override {
    return battle::RecruiterConfigContainer::Of(Assets()).GetRecruiterConfigRef(nation, false, {});
  }

  // A default session runner is enough here, while RunningBattle also asks for a game that is
  // running, so this can be true when that one is empty.
  bool IsBattleRun() const override { return lockstep::SessionRunner::Default() != nullptr; }

  std::optional<LocalPlayer> RunningBattle() const override {
    std::shared_ptr<battle::IRTSGame> game;
    // The order matters: `game` is read once TryGet has succeeded.
    if (!BattleServices::TryGet(game) || !game->IsRunning()) return std::nullopt;
    return LocalPlayer{game->SimGame()->VerifiedFrame(), game->Player()};
  }
};

}  // namespace

void RegisterBattleFacts(ContainerBuilder& builder) {
  ComponentClasses::Register<UiBattlePricePair>();
  builder.Register<BattleFacts>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::facts
