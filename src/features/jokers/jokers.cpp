/*
 * Registers the components of the joker card slots, and then passes the container builder on to
 * the conversion popup, the joker exchange and the joker offer.
 */
#include "features/jokers/jokers.h"

#include "features/jokers/conversion_popup.h"
#include "features/jokers/exchange.h"
#include "features/jokers/joker_offer.h"
#include "features/jokers/joker_slots.h"

namespace game::jokers {

void RegisterJokers(ContainerBuilder& builder) {
  ComponentClasses::Register<JokersUnitCardSlot, JokersGeneralCardSlot, JokersHighlightedUnitCardSlotStateView,
                             JokersHighlightedGeneralCardSlotStateView>();
  RegisterConversionPopup(builder);
  RegisterJokerExchange(builder);
  RegisterJokerOffer(builder);
}

}  // namespace game::jokers
