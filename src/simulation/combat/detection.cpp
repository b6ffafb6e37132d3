/*
 * Names the fields of the detection components and assets to a Fields visitor, each under its own
 * key.
 */
#include "simulation/combat/detection.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void ViewRange::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("detected", detected);
  fields("occupyRadius", occupyRadius);
}

void DamagerLoSRaycast::Visit(Fields& fields) {
  fields("queryIndex", queryIndex);
  // Belongs to queryIndex, which keeps its old value in ticks without a query; only this flag
  // tells whether the index is of use now.
  fields("queryIndexValid", queryIndexValid);
  fields("updateEveryFrame", updateEveryFrame);
}

void SideRaycasts::Visit(Fields& fields) {
  fields("forwardRaycast", forwardRaycast);
  fields("backwardRaycast", backwardRaycast);
}

void Highlightable::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("timestamp", timestamp);
  fields("entityRef", entityRef);
  fields("highlighted", highlighted);
}

void LastCheckedSquadPosition::Visit(Fields& fields) { fields("position", position); }

// These are the plain values of the asset; GetModifiedRadius applies modifiers, buffs and height
// to them.
void ViewRangeData::Visit(Fields& fields) {
  fields("radius", radius);
  fields("damageDetectionDelay", damageDetectionDelay);
  fields("posYRadiusCoef", posYRadiusCoef);
}

void HighlightableData::Visit(Fields& fields) { fields("highlightTime", highlightTime); }

}  // namespace game::simulation
