/*
 * Keeps one pooled marker on the map for each living squad that is still to appear, at its
 * leader's target point and in the colour of its owner's side. Every subscribed event ends in the
 * same full rebuild, so no marker has to be matched to its squad. The instantiator must have
 * loaded the template in Initialize before TryInstantiate can put a copy into a battle.
 */
#include "battle/views/delayed_appearing_target_display.h"

#include <algorithm>

#include "battle/contracts/battle_profile_holder.h"
#include "battle/views/game_appearance.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/targeted_recruitment_visual_zone.h"
#include "battle/views/view_helpers.h"
#include "framework/assets/asset_provider.h"
#include "framework/locators/find_service.h"
#include "meta/server/meta_server.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/template.h"
#include "protomodel/cards/card.proto.h"
#include "simulation/flow/players.h"
#include "simulation/model/entity_tag.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/squad.h"
#include "ui/visual/map_looks.h"

namespace game::views {

using namespace simulation;

namespace {

constexpr const char* kConfigKey = "DelayedAppearingTargetDisplay";

// A card id that the config doesn't know counts as not landing. The tag is one bit of the mask, so
// the card's other tags don't matter.
bool HasLandingTag(const std::string& cardId) {
  const auto config = MetaServer::Config();
  const auto* const card = config->cards.Find(cardId);
  return card && ((*card)->visibleTags & static_cast<std::int64_t>(EntityTag::Landing)) != 0;
}

}  // namespace

void DelayedAppearingTargetDisplay::Visit(Fields& fields) { fields("_pool", _pool); }

void DelayedAppearingTargetDisplay::OnWake() {
  using Self = DelayedAppearingTargetDisplay;
  auto& events = *lockstep::SessionRunner::Events();
  events.Subscribe(this, &Self::OnSquadRecruited);
  events.Subscribe(this, &Self::OnSquadAppeared);
  events.Subscribe(this, &Self::OnSquadDeath);
  events.Subscribe(this, &Self::OnGameStateChanged);
  // These two hand over the session itself, so Refresh can take them directly; the four events
  // above carry it as a field.
  events.started.Subscribe(this, &Self::Refresh);
  events.resynced.Subscribe(this, &Self::Refresh);
}

void DelayedAppearingTargetDisplay::Refresh(Session& game) {
  // Comes before the state check, so that leaving the battle state also clears the map instead of
  // keeping old markers.
  _pool->ReleaseAllActive();
  const auto& frame = game.VerifiedFrame();
  if (!IsInBattleState(frame)) return;
  for (const auto [entity, squad, arriving, owner] : frame.Filter<Squad, DelayedAppearingSquad, PlayerComponent>()) {
    const auto* const leader = frame.Get<DelayedAppearingUnit>(squad.leader);
    // The target point is stored with the leader, so a squad whose leader lacks the component gets
    // no marker, and neither does a dead one.
    if (!leader || !squad.isAlive) continue;
    const auto marker = _pool->GetOrCreate(GetTransform());
    marker->SetColor(GameAppearance::GetOwnerTypeUiColor(battle::GetOwnerType(game, owner.value)));
    marker->SetPosition(ToVector3(leader->targetPoint));
    marker->SetRotation(Quaternion::FromAxis(kVectorUp, ToAngle(MapViewDataResolver::GetMinimapRotation(game))));
    // Without the zone, the scale stays as the pool gave it.
    if (const auto zone = FindService<TargetedRecruitmentVisualZone>()) marker->SetLocalScale(zone->AimScale());
    marker->TrySetActive(true);
  }
}

Task<> DelayedAppearingTargetDisplayInstantiator::Initialize() {
  _template = co_await _assetProvider->LoadAsync<DelayedAppearingTargetDisplay>(kConfigKey);
}

// It stands with the battle's views, and so goes with their scene.
void DelayedAppearingTargetDisplayInstantiator::TryInstantiate(const battle::BattleProfileHolder& holder) const {
  // One landing card in one profile is enough for the whole battle.
  const auto hasLanding = [](const auto& profile) { return std::ranges::any_of(profile->cards, HasLandingTag); };
  if (!std::ranges::any_of(holder.CachedBattleProfiles(), hasLanding)) return;
  const auto updater = FindService<PooledEntityViewUpdater>();
  Instantiate(_template, updater ? updater->GetTransform() : nullptr);
}

}  // namespace game::views
