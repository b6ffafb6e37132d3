/*
 * Ties the fields of signals and of the spam limits to their keys, and tells whether a signal is
 * being dragged.
 */
#include "battle/contracts/team_signals.h"

#include "platform/core/fields.h"

namespace game::battle {

void SerializableVector2::Visit(Fields& fields) {
  fields("_x", _x);
  fields("_y", _y);
}

void SerializableEntityRef::Visit(Fields& fields) {
  fields("_index", _index);
  fields("_version", _version);
}

void SignalEventData::Visit(Fields& fields) {
  fields("signalType", signalType);
  fields("position", position);
  fields("entityRef", entityRef);
}

void AntispamSettings::Visit(Fields& fields) {
  fields("_messageCount", MessageCount);
  fields("_secondsLimit", SecondsLimit);
  fields("_cooldownSeconds", CooldownSeconds);
}

// The lookup comes first, so the pointer is followed only when the battle has the service;
// otherwise the answer is false.
bool ITeamSignalDragTargetingService::IsDragInProgress() {
  std::shared_ptr<ITeamSignalDragTargetingService> service;
  return BattleServices::TryGet(service) && service->IsDragging();
}

}  // namespace game::battle
