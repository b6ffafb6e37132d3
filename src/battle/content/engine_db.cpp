/*
 * Keeps one asset database and one rules object for the whole program, each built by the first
 * call that needs it.
 */
#include "battle/content/engine_db.h"

#include "battle/content/battle_content.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "simulation/flow/battle_rules.h"

namespace game::battle {
namespace {

const std::shared_ptr<lockstep::AssetDatabase>& Database() {
  // If loading throws, the static stays uninitialised and the next call tries again.
  static const auto s_assets = simulation::LoadBattleContent();
  return s_assets;
}

}  // namespace

const lockstep::AssetDatabase& EngineDB::Assets() { return *Database(); }

std::shared_ptr<const lockstep::Rules> EngineDB::Rules() {
  // The rules are built on the database that Assets returns, so references resolve alike in both.
  static const auto s_rules = std::make_shared<const simulation::BattleRules>(Database());
  return s_rules;
}

void EngineDB::ThrowMissing(std::uint64_t id) {
  throw KeyNotFoundException(Format("The battle content has no asset {0}.", lockstep::AssetIdText(id)));
}

}  // namespace game::battle
