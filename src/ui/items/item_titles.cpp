/*
 * Builds the heading of a card or a skin and puts it on labels. ItemTitleModel::Of gathers
 * translated names, the colour of the rarity and whether the item is new to the player, from the
 * configuration, the visual configuration and the profile. ItemTitleView::Init then shows them and
 * hides the parts that are empty. The two steps share nothing but the model, so a title can be
 * built without a view.
 */
#include "ui/items/item_titles.h"

#include <algorithm>

#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using protomodel::cards::Rarity;

void SetType(ItemTitleModel& title, std::string name, Rarity rarity) {
  title.TypeName = std::move(name);
  title.TypeColor = VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(rarity).glowSettings.nameColor;
}

void SetUnitType(ItemTitleModel& title, const std::string& cardId) {
  // A card that the configuration doesn't know leaves the type empty, and thus hidden.
  if (const auto& card = MetaServer::Config()->cards.Get(cardId))
    SetType(title, RarityResolver::GetRarityTranslationByUnitType(card->rarity, card->type), card->rarity);
}

bool IsNewSkin(const protomodel::unitSkin::UnitSkinConfig& skin) {
  const auto profile = MetaServer::Profile();
  const auto& owned = profile->inventory.OrEmpty().unitSkins.Get(skin.cardId);
  // Without an entry for the skin's card the skin isn't new; with one, it is new if the entry's
  // list lacks it.
  return owned && std::ranges::count(owned->availableSkins, skin.id) == 0;
}

void ShowText(Ref<Label> label, const std::string& text) {
  SetVisible(label, !text.empty());
  if (label && !text.empty()) label->SetText(text);
}

}  // namespace

ItemTitleModel ItemTitleModel::Of(const Item& item) {
  ItemTitleModel title{.Name = VisualConfigUtils::GetName(item)};
  if (item.As<CardShardItem>()) {
    SetUnitType(title, item.Id);
    if (const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(item.Id))
      title.ShieldName = TranslateWith("Common/CALLSIGN", Translate(look->shieldNameLocKey));
    title.IsNew = !MetaServer::Profile()->IsCardInInventory(item.Id);
  } else if (item.As<UnitSkinItem>()) {
    // Set even for a skin that the configuration lacks; such a skin gets no type and isn't marked
    // as new.
    title.ShieldName = Translate("Shop/SELECTED");
    if (const auto& skin = MetaServer::Config()->unitSkins.Get(item.Id)) {
      SetType(title, Translate(RarityResolver::GetRarityLocKeyByCustomization(skin->rarity)), skin->rarity);
      title.IsNew = IsNewSkin(*skin);
    }
  }
  return title;
}

ItemTitleModel ItemTitleModel::Of(const std::string& cardId) {
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardId);
  // Both the looks and the configuration must know the card; otherwise the empty model hides the
  // whole title.
  if (!look || !MetaServer::Config()->cards.Get(cardId)) return {};
  // The bare call sign, whereas the overload for items wraps it in "Common/CALLSIGN".
  ItemTitleModel title{.Name = Translate(look->nameLocKey), .ShieldName = Translate(look->shieldNameLocKey)};
  SetUnitType(title, cardId);
  return title;
}

void ShowNation(Ref<Image> sign, protomodel::cards::Nation nation) {
  const bool hasNation = nation != protomodel::cards::Nation::NoNation;
  SetVisible(sign, hasNation);
  if (sign && hasNation)
    sign->SetSprite(VisualConfigProvider::NationResourcesConfig().GetResource(nation).SocialHubIcon);
}

void ItemTitleView::Init(const ItemTitleModel& model) {
  ShowText(_itemName, model.Name);
  ShowText(_unitShieldName, model.ShieldName);
  ShowText(_unitType, model.TypeName);
  if (_unitType) _unitType->SetColor(model.TypeColor);
  SetVisible(_newBadge, model.IsNew);
}

void ItemTitleView::Visit(Fields& fields) {
  fields("_itemName", _itemName);
  fields("_unitType", _unitType);
  fields("_unitShieldName", _unitShieldName, "");
  fields("_newBadge", _newBadge, "");
}

}  // namespace game
