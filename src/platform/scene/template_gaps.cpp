/*
 * Hands both findings to a field visitor under their names in data.
 */
#include "platform/scene/template_gaps.h"

namespace game {

void TemplateGaps::Visit(Fields& fields) {
  fields("isPlain", IsPlain);
  fields("emptyFields", EmptyFields);
}

}  // namespace game
