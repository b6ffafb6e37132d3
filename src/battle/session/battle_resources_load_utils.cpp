/*
 * Loads view templates picked by the parts of their paths, and fills the pools of entity views for
 * a battle's players. The handles of loaded templates gather in one static list, which every
 * preload shares and Release empties. The warm-up goes through the pooled view updater instead, in
 * awaited steps that build on each other.
 */
#include "battle/session/battle_resources_load_utils.h"

#include <algorithm>

#include "battle/content/engine_db.h"
#include "battle/content/runtime_player_data_container.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/assets/assets.h"
#include "platform/lockstep/links.h"
#include "platform/tasks/combine.h"
#include "protomodel/cards/nation_name.h"
#include "protomodel/config/config.h"

namespace game::session {
namespace {

using battle::EngineDB;

const LoggerOf<BattleResourcesLoadUtils> s_log;

std::vector<AssetOperation> s_handles;

}  // namespace

Task<> BattleResourcesLoadUtils::PreloadAssets(std::vector<std::string> labels, bool additive,
                                               bool assetShouldContainAllLabels) {
  if (!s_handles.empty() && !additive) {
    s_log.Error("Previous objects have not been released. Don't forget to use BattlePreloader.Release");
    Release();
  }
  for (const auto* const asset : EngineDB::Assets().All()) {
    const auto* const view = lockstep::AssetAs<lockstep::EntityViewAsset>(asset);
    if (!view) continue;
    // The slashes at both ends make a label match whole parts only: in "/Units/Tank/", "Tank" is
    // found but "Tan" isn't.
    const auto path = "/" + view->Path() + "/";
    const auto has = [&path](const std::string& label) { return path.find("/" + label + "/") != std::string::npos; };
    // Without labels, asking for all of them takes every view, and asking for any takes none.
    if (assetShouldContainAllLabels ? std::ranges::all_of(labels, has) : std::ranges::any_of(labels, has))
      s_handles.push_back(Assets::Load<GameObject>(view->address));
  }
  // Waits for the whole list, so an additive call also waits for loads that an earlier one began.
  return WhenAll(StartAll(s_handles, [](const AssetOperation& handle) { return handle.End(); }));
}

void BattleResourcesLoadUtils::Release() { s_handles.clear(); }

Task<> BattleResourcesLoadUtils::PreloadAndWarmup(battle::BattleProfiles players,
                                                  const simulation::EntityPrewarmConfig* additivePrewarmConfig,
                                                  bool isTutorial) {
  const auto updater = BattleServices::Get<views::PooledEntityViewUpdater>();
  updater->ClearLookUp(static_cast<int>(players.size()));
  std::vector<std::string> nations;
  CardLabels cards;
  for (const auto& player : players) {
    nations.push_back(NationName(player->nation));
    // One map serves all players, so their counts add up: two decks with two of the same card give
    // 4.
    CollectCardsLabels(player->cards, player->generalId, cards);
  }
  co_await updater->Warmup(&EngineDB::Assets(), nations, {cards.begin(), cards.end()}, isTutorial);
  if (additivePrewarmConfig) co_await updater->WarmupAdditive(&EngineDB::Assets(), additivePrewarmConfig);
  // Tutorials and battles with an additive configuration get no look-up by player. Elsewhere the
  // index is the player's position in the list, within the size given to ClearLookUp.
  if (isTutorial || additivePrewarmConfig) co_return;
  for (int index = 0; const auto& player : players)
    co_await updater->BuildLookUp(index++, player->cards, player->skins);
}

void BattleResourcesLoadUtils::CollectCardsLabels(const std::vector<std::string>& deck, const std::string& generalId,
                                                  CardLabels& cards) {
  const auto config = MetaServer::Config();
  for (const auto& id : deck)
    if (config->cards.Find(id)) ++cards[id];
  // A card already counted twice stays at 2; a squad known only from a skill gets 1.
  for (const auto& id : battle::GetLabelsFromSkillSpawnSquad(generalId, *config, EngineDB::Assets()))
    cards.try_emplace(id, 1);
}

}  // namespace game::session
