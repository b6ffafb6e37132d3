/*
 * Registers the events of two separate buses, each under the base type of its own bus, together
 * with the bus for input.
 */
#include "battle/contracts/input_events.h"

#include "battle/contracts/skill_events.h"
#include "framework/utils/register_each.h"
#include "platform/core/container.h"

namespace game::battle {
void RegisterInputEvents(ContainerBuilder& builder) {
  RegisterEach<IInputEvent, SquadSelectionChangedEvent, BuildingSelectionChangedEvent, UnitAttackedEvent, AttackedEvent,
               MoveToEvent, CoverToEvent, RepairToEvent, RallyPointToEvent, GroupsUpdatedEvent, SingleTapEvent,
               DoubleTapEvent, GestureProcessEvent, GestureEndEvent>(builder);
  // A singleton, so that those who raise input events and those who listen share one bus.
  builder.Register<InputEventBus>(Lifetime::Singleton);
  // Only the events go in here, without a bus for them.
  RegisterEach<IUIControllerEvent, OnGeneralSkillUseClick, OnGeneralSkillCancelClick, OnGeneralSkillConfirmed,
               OnGeneralSkillEnoughBattlePoints, OnGeneralSkillReady, RecruitmentTargetingNeededEvent,
               RecruitmentTargetingCancelledEvent, RecruitmentTargetingConfirmedEvent>(builder);
}

}  // namespace game::battle
