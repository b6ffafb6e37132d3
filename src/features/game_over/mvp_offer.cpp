/*
 * Finds an offer with shards of a player's most valuable unit and shows it on a panel.
 * RefreshMvpOffer takes the unit from the match statistics, searches the offers and raises
 * OfferChanged, after which the unit and the discount can be read and given to the view's Refresh.
 * A click on the panel's button is passed on as OnOfferClicked.
 */
#include "features/game_over/mvp_offer.h"

#include <algorithm>

#include "features/purchases/sales.h"
#include "framework/logging/log_manager.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::game_over {
namespace {

const LoggerOf<MVPOfferView> s_log;

std::shared_ptr<protomodel::shop::Offer> FindOfferWithShards(const std::string& cardId) {
  // Both the kind and the id must fit, so the whole card, or shards of another one, don't count.
  const auto isShards = [&](const auto& item) { return item->template As<CardShardItem>() && item->Id == cardId; };
  for (const auto& offer : MetaServer::Profile()->offersCollection.OrEmpty().activeOffers)
    if (purchases::IsStillOffered(offer->id) &&
        std::ranges::any_of(ItemParser::Parse(offer->reward, *MetaServer::Config()), isShards))
      return offer.Hold();
  return nullptr;
}

}  // namespace

int MvpOfferProvider::Discount() const { return _mvpOffer ? _mvpOffer->discountPercent : 0; }

void MvpOfferProvider::RefreshMvpOffer(const std::string& playerId,
                                       const protomodel::match::MatchAllStatistics& statistics) {
  const auto& units = statistics.unitsStatisticsByPlayer.Get(playerId);
  if (!units) return;
  _mvpUnitId = units->MostValuableCardId;
  // A search without a result clears the offer of an earlier call, and OfferChanged is raised in
  // that case too.
  _mvpOffer = FindOfferWithShards(_mvpUnitId);
  OfferChanged.Raise();
}

void MVPOfferView::Refresh(bool isActive, const std::string& unitId, int discount) {
  GetGameObject()->SetActive(isActive);
  if (!isActive || unitId.empty()) return;

  std::string name;
  // A missing look is logged only if the config knows the card. In either case the name stays
  // empty and the image is left as it was.
  if (auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(unitId)) {
    name = Translate(look->shieldNameLocKey);
    ShowWhenLoaded(_unitImage, look->LoadSquadPortrait()).Forget();
  } else if (MetaServer::Config()->cards.Find(unitId)) {
    s_log.Error("Mvp offer {0} resource is null", unitId);
  }
  _title->SetText(_titleLocale.empty() ? name : TranslateWith(_titleLocale, name));
  // Discount gives 0 when there is no offer, which hides the plate. A discount of 30 reads -30%.
  _discountPlate->SetActive(discount > 0);
  _discount->SetText(Format("-{0}%", discount));
}

void MVPOfferView::OnWake() { _showButton->Clicked.PassTo(this, OnOfferClicked); }

void MVPOfferView::Visit(Fields& fields) {
  fields("_title", _title);
  fields("_showButton", _showButton);
  fields("_unitImage", _unitImage);
  fields("_discountPlate", _discountPlate);
  fields("_discount", _discount, "_discountPlate/");
  fields("_titleLocale", _titleLocale);
}

}  // namespace game::game_over
