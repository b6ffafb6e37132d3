/*
 * Names the two fields of a view that template data can set.
 */
#include "platform/lockstep_view/entity_view.h"

namespace game::lockstep {

void EntityView::Visit(Fields& fields) {
  fields("ManualDisposal", _manualDisposal);
  fields("MapEntityNumber", _mapEntityNumber);
}

}  // namespace game::lockstep
