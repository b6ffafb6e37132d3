/*
 * Names the fields of the marker components that hold data, so that a visitor can reach them;
 * empty markers need no Visit.
 */
#include "simulation/model/markers.h"

#include "platform/core/fields.h"

namespace game::simulation {

void AutoDestructable::Visit(Fields& fields) {
  fields("LifetimeSeconds", LifetimeSeconds);
  fields("LifetimeSecondsLeft", LifetimeSecondsLeft);
}

void KinematicBody::Visit(Fields& fields) {
  fields("Gravity", Gravity);
  fields("Velocity", Velocity);
}

void MapObject::Visit(Fields& fields) {
  fields("height", height);
  fields("width", width);
}

}  // namespace game::simulation
