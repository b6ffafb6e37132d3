/*
 * Passes width, clearing and removal on to a trail renderer, which Validate looks up on the same
 * object if none is set.
 */
#include "battle/effects/tread_marks.h"

#include "platform/world/line_renderer.h"

namespace game::effects {

void TreadMarks::SetSize(float size) { trail->StartWidth = size; }
void TreadMarks::MarkToDestroy() { trail->AutoDestructs = true; }
void TreadMarks::Clear() { trail->Clear(); }
void TreadMarks::Visit(Fields& fields) { fields("trail", trail); }

void TreadMarks::Validate() {
  if (!trail) trail = GetComponent<TrailRenderer>();
}

}  // namespace game::effects
