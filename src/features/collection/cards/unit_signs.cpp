/*
 * Gathers a unit's marks and costs from its card configuration and puts them on widgets. Create
 * turns a card id into a model, and Init draws from that model alone. An unknown card yields the
 * default model, which is drawn with no marker, no tier and zero costs.
 */
#include "features/collection/cards/unit_signs.h"

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "simulation/model/entity_tag.h"
#include "ui/visual/visual_config.h"

namespace game::collection {
namespace {

const LoggerOf<UnitSignsModelCreator> s_log;

}  // namespace

UnitSignsModel UnitSignsModelCreator::Create(const std::string& cardId) const {
  const auto card = MetaServer::Config()->cards.Get(cardId).Hold();
  if (!card) {
    s_log.Error("Failed to find card config by id: {0}", cardId);
    return {};
  }
  const auto icon = VisualConfigProvider::CardTypeResourcesConfig().GetCardTypeInfo(card->type).icon;
  // A missing icon is only logged; the model still goes out with its other values and a null
  // sprite.
  if (!icon) s_log.Warning("Type icon is null for type: {0}", card->type);
  constexpr auto kConqueror = static_cast<std::int64_t>(simulation::EntityTag::Conqueror);
  const auto& combat = card->combatParameters.OrEmpty();
  // The values must follow the order of the struct's fields: tier and both costs fill int fields,
  // so a swap could go unnoticed.
  return {(card->visibleTags & kConqueror) != 0, combat.tier, icon, combat.supplyCost, combat.teamPointCost};
}

void UnitSignsView::Visit(Fields& fields) {
  fields("_conquerorMarker", _conquerorMarker);
  fields("_tierNumberView", _tierNumberView);
  fields("_cardTypeImage", _cardTypeImage);
  fields("_supplyCost", _supplyCost);
  fields("_teamPointsCost", _teamPointsCost);
}

void UnitSignsView::Init(const UnitSignsModel& model) {
  SetVisible(_conquerorMarker, model.IsConqueror);
  // Tier 0 means that there is no tier to show.
  if (model.Tier > 0)
    _tierNumberView->SetTier(model.Tier);
  else
    _tierNumberView->Hide();
  _cardTypeImage->SetSprite(model.CardTypeIcon);
  SetText(_supplyCost, model.SupplyCost);
  SetText(_teamPointsCost, model.TeamPointsCost);
}

void BattleRoleView::Init(const BattleRoleModel& model) { _text->SetText(Translate(model.Locale)); }

}  // namespace game::collection
