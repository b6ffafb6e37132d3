/*
 * Shows a skin's health bonus as a badge and passes its colour on to other texts. SetSkin stores
 * the id, Show works out the bonus and colour from the config, and only then does SkinBonusChanged
 * tell listeners to read them. UICustomizationMetaLabel feeds such a badge along with the skin's
 * name and rarity.
 */
#include "ui/items/skin_bonuses.h"

#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game {
namespace {

using protomodel::cards::Rarity;

const GlowSettings& GlowOf(Rarity rarity) {
  return VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(rarity).glowSettings;
}

CustomizationItemConfigContainer* LookOf(const std::string& cardId, const std::string& skinId) {
  return VisualConfigProvider::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(cardId, skinId);
}

}  // namespace

void SkinBonuses::Visit(Fields& fields) {
  fields("_mainPanel", _mainPanel);
  fields("_buffView", _buffView);
  fields("_buffText", _buffText, "_buffView/");
  fields("_icon", _icon, "");
  fields("_imagesForRarityColouring", _imagesForRarityColouring);
  fields("_hideIfSkinBonusIsNotPresent", _hideIfSkinBonusIsNotPresent);
}

void SkinBonuses::SetSkin(const std::string& skinId) {
  _skinId = skinId;
  // Show comes before the event because handlers read HasBonus and BonusColor, which it updates.
  Show();
  SkinBonusChanged.Raise();
}

void SkinBonuses::SetSkinByCard(const std::string& cardId) {
  // OrEmpty stands in for a missing inventory or card, so the chain still yields a skin id to pass
  // on.
  SetSkin(MetaServer::Profile()->inventory.OrEmpty().cards.Get(cardId).OrEmpty().skin);
}

void SkinBonuses::Show() {
  const auto config = MetaServer::Config();
  const auto& skin = config->GetAvailableUnitsSkins().Get(_skinId);
  const auto percentage = skin ? config->TryGetSkinHpBuffInPercentage(_skinId) : std::nullopt;
  _hasBonus = percentage.has_value();
  // A skin without a bonus keeps its panel and icon unless _hideIfSkinBonusIsNotPresent is set;
  // only the buff part goes.
  const bool isShown = skin && (_hasBonus || !_hideIfSkinBonusIsNotPresent);
  _mainPanel->SetActive(isShown);
  // Leaving here keeps the previous skin's colour. That does no harm to readers who ask HasBonus
  // first, since a bonus implies a shown panel and so a fresh colour.
  if (!isShown) return;
  _buffView->SetActive(_hasBonus);
  // A buff of 15 reads "+15%".
  if (percentage) _buffText->SetText(Format("+{0}%", *percentage));
  _skinEffectColor = GlowOf(skin->rarity).skinEffectColor;
  for (const auto& image : _imagesForRarityColouring) image->SetColor(_skinEffectColor);
  auto* const look = LookOf(skin->cardId, _skinId);
  if (look && _icon) ShowWhenLoaded(_icon, look->LoadCustomSmallIconAsync()).Forget();
}

void SkinBonusToTextColourApplier::Visit(Fields& fields) {
  fields("_skinBonuses", _skinBonuses);
  fields("_text", _text, ".");
}

void SkinBonusToTextColourApplier::OnWake() {
  // Must be read before the first Apply, which may overwrite it with the badge's colour.
  _defaultColor = _text->GetColor();
  _onChange = _skinBonuses->SkinBonusChanged.Subscribe([this] { Apply(); });
  // The badge may have been given its skin before this subscription, so its current state is
  // applied at once.
  Apply();
}

void SkinBonusToTextColourApplier::Apply() {
  _text->SetColor(_skinBonuses->HasBonus() ? _skinBonuses->BonusColor() : _defaultColor);
}

void UICustomizationMetaLabel::Visit(Fields& fields) {
  fields("_name", _name);
  fields("_rarityWithType", _rarityWithType, "");
  fields("_rarityWithTypeText", _rarityWithTypeText, "_rarityWithType");
  fields("_skinBonuses", _skinBonuses, "");
}

void UICustomizationMetaLabel::Init(const std::string& id) {
  if (id.empty()) return Fill("", "", Rarity::Common);
  // This looks in all unitSkins, while the badge looks only among the available ones, so a skin
  // can get its name here and still have its badge hidden.
  if (const auto& skin = MetaServer::Config()->unitSkins.Get(id)) Fill(skin->cardId, skin->id, skin->rarity);
}

void UICustomizationMetaLabel::Fill(const std::string& cardId, const std::string& skinId, Rarity rarity) {
  const auto* const look = LookOf(cardId, skinId);
  // Without a look nothing is touched, so name, rarity and badge stay together on the previous
  // skin.
  if (!look) return;
  _name->SetTerm(look->CustomNameKey());
  if (_rarityWithType) _rarityWithType->SetTerm(RarityResolver::GetRarityLocKeyByCustomization(rarity));
  _rarityWithTypeText->SetColor(GlowOf(rarity).nameColor);
  if (_skinBonuses) _skinBonuses->SetSkin(skinId);
}

}  // namespace game
