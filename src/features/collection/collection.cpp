/*
 * Registers the collection feature with the container by calling the registration functions of its
 * four parts: cards, troops, generals and nation.
 */
#include "features/collection/collection.h"

#include "features/collection/cards/cards.h"
#include "features/collection/generals/generals.h"
#include "features/collection/nation/nation.h"
#include "features/collection/troops/troops.h"

namespace game::collection {

void RegisterCollection(ContainerBuilder& builder) {
  RegisterCards(builder);
  RegisterTroops(builder);
  RegisterGenerals(builder);
  RegisterNation(builder);
}

}  // namespace game::collection
