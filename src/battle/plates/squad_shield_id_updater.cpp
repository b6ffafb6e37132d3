/*
 * Gives the plates of two kinds of squads their own UI ids until the tutorial of the fifth battle
 * is completed, choosing by the squad's card.
 */
#include "battle/plates/squad_shield_id_updater.h"

#include "battle/views/squad_view.h"
#include "battle/views/view_helpers.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/session.h"
#include "services/guidance/tutorial_controller.h"
#include "simulation/combat/entity_filter_checker.h"
#include "simulation/squads/unit.h"

namespace game::plates {

void SquadShieldUIObjectIdUpdater::UpdateObjectId(const UISquadShieldItem& plate) {
  const auto* const game = views::RunningGame();
  // The view is checked here because its entity is read right below.
  if (!game || !plate.View || TutorialController::IsCompleted(simulation::TutorialId::FifthBattle, true)) return;
  const auto& frame = game->VerifiedFrame();
  const auto squad = plate.View->Entity();
  const auto* const card = frame.Get<simulation::MetaInfo>(squad);
  if (!card) return;
  using enum UIElementId;
  // Cards are compared by hash with ids that come from the fields. A card that matches neither
  // leaves the id as it was.
  if (card->idHashcode == IdHash(_sdkfzId)) uiObject->UpdateId(SquadShield_Sdkfz222);
  // The filters are tested only at this moment, so the id follows the squad's state only when this
  // method is called again.
  if (card->idHashcode == IdHash(_flamethrowerId))
    uiObject->UpdateId(simulation::CheckFilters(frame, squad, _lowHPFlamethrowerOr) ? SquadShield_USAFlamethrower_LowHP
                                                                                    : SquadShield_USAFlamethrower);
}

void SquadShieldUIObjectIdUpdater::Visit(Fields& fields) {
  BaseDynamicUIObjectIdUpdater::Visit(fields);
  fields("_sdkfzId", _sdkfzId);
  fields("_flamethrowerId", _flamethrowerId);
  fields("lowHPFlamethrowerOr", _lowHPFlamethrowerOr);
}

}  // namespace game::plates
