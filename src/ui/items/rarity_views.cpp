/*
 * Puts a rarity's look on the parts of a card. The Setup methods and SetRarity fetch what they
 * need for the given rarity and write it straight to their component, so a view keeps no rarity
 * and can be set up again at will. Skills go another way: the creator packs a name and a colour
 * into a model, and RarityView writes that to its label.
 */
#include "ui/items/rarity_views.h"

#include "platform/localisation/localisation.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using protomodel::cards::Rarity;

const RaritySettings& LookOf(Rarity rarity) {
  return VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(rarity);
}

// A rarity without a picture of its own colours the image's box.
void ShowPicture(Image& image, Ref<Sprite> picture, const RaritySettings& look) {
  image.SetSprite(picture);
  // The colour is set in both cases, because an earlier rarity without a picture may have left its
  // tint on the image.
  if (image.GetBox()) image.SetColor(picture ? Color() : look.glowSettings.color);
}

}  // namespace

void UIColorRarityView::Setup(Rarity rarity) {
  const auto& glow = LookOf(rarity).glowSettings;
  // Text has a colour of its own, apart from that of other graphics.
  _graphic->SetColor(_graphic->As<Label>() ? glow.nameColor : glow.color);
}

void UIGlowRarityView::Visit(Fields& fields) {
  fields("_image", _image, ".");
  fields("_transform", _transform, ".");
}

void UIGlowRarityView::Setup(Rarity rarity) {
  const auto& glow = LookOf(rarity).glowSettings;
  _image->SetColor(glow.color);
  _transform->SetLocalScale(glow.scale);
}

void UISpriteRarityView::Visit(Fields& fields) {
  fields("_image", _image, ".");
  fields("type", _type);
}

void UISpriteRarityView::Setup(Rarity rarity) {
  const auto& look = LookOf(rarity);
  ShowPicture(*_image, _type == Types::Fill ? look.fill : look.background, look);
}

void UITextRarityView::Setup(Rarity rarity) {
  _label->SetText(Translate(RarityResolver::GetRarityLabelLocKeyByCustomization(rarity)));
}

void RarityBackgroundView::SetRarity(Rarity rarity) {
  const auto& look = LookOf(rarity);
  ShowPicture(*_image, look.background, look);
}

RarityModel RarityModelCreator::CreateSkillRarityModel(Rarity rarity) const {
  return {LookOf(rarity).glowSettings.nameColor, RarityResolver::GetRarityTranslationForSkill(rarity)};
}

void RarityView::Init(const RarityModel& model) {
  _text->SetText(model.Name);
  _text->SetColor(model.Color);
}

}  // namespace game
