#include "battle/contracts/input_events.h"

#include "battle/contracts/skill_events.h"
#include "platform/core/container.h"

namespace game::battle {
namespace {

template <class Family, class... Events>
void RegisterEvents(ContainerBuilder& builder) {
  (builder.Register<Events>(Lifetime::Singleton).template As<Family>(), ...);
}

}  // namespace

void RegisterInputEvents(ContainerBuilder& builder) {
  RegisterEvents<IInputEvent, SquadSelectionChangedEvent, BuildingSelectionChangedEvent, UnitAttackedEvent,
                 AttackedEvent, MoveToEvent, CoverToEvent, RepairToEvent, RallyPointToEvent, GroupsUpdatedEvent,
                 SingleTapEvent, DoubleTapEvent, GestureProcessEvent, GestureEndEvent>(builder);
  builder.Register<InputEventBus>(Lifetime::Singleton);
  RegisterEvents<IUIControllerEvent, OnGeneralSkillUseClick, OnGeneralSkillCancelClick, OnGeneralSkillConfirmed,
                 OnGeneralSkillEnoughBattlePoints, OnGeneralSkillReady, RecruitmentTargetingNeededEvent,
                 RecruitmentTargetingCancelledEvent, RecruitmentTargetingConfirmedEvent>(builder);
}

}  // namespace game::battle
