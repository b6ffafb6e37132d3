/*
 * Hands the field of each link component to a Fields visitor, under the field's own name.
 */
#include "platform/lockstep/links.h"

#include "platform/core/fields.h"

namespace game::lockstep {

void EntityViewAsset::Visit(Fields& fields) { fields("address", address); }
void View::Visit(Fields& fields) { fields("asset", asset); }
void MapEntityLink::Visit(Fields& fields) { fields("number", number); }

}  // namespace game::lockstep
