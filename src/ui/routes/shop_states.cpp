/*
 * Answers questions about an offer from its model, the profile and the config, and picks the state
 * in which it opens. The model must be set, since its id is the key to both lookups.
 */
#include "ui/routes/shop_states.h"

#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "ui/routes/progress_states.h"

namespace game {

std::string OfferWrappedData::Id() const { return Model->id; }

bool OfferWrappedData::IsTimerActive() const { return Model->IsActive(); }

bool OfferWrappedData::IsInsideActiveCollection() const { return MetaServer::Profile()->GetOffer(Id()) != nullptr; }

// An offer that the config doesn't know ranks as 0.
int OfferWrappedData::GetPriority() const {
  const auto config = MetaServer::Config()->GetOfferConfig(Id());
  return config ? config->Priority() : 0;
}

InstructionPtr GoToOffer(const std::shared_ptr<Resolver>& resolver, OfferWrappedData offer) {
  // An offer that isn't sold any more has no way of its own, and its state turns back.
  const auto config = MetaServer::Config();
  if (!config->GetOfferConfig(offer.Id()) ||
      offer.Model->GetOfferWindowType(*config) != protomodel::shop::OfferVisualization::BattlePass)
    return GoTo<IOffersState>(resolver, std::move(offer));
  // Only these three values go along, so CallBeforeHideOfferView doesn't reach the battle pass.
  return GoTo<IBuyBattlePassState>(resolver, {offer.Placement, offer.Id(), offer.Navigation})->IgnoreInHistory();
}

}  // namespace game
