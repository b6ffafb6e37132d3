/*
 * Fills the small views of a card from the visual configs: ribbon, footer, level, unit name, tier
 * and mastery. The caller passes plain values or a card's config, and each view looks up the
 * sprites, colours and text keys that belong to them. Where a look isn't configured, the ribbon,
 * the unit name and the tier log it and carry on without it. The mastery stars are the one part
 * that loads its sprites asynchronously.
 */
#include "ui/items/card_parts.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/mastery/mastery.proto.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using protomodel::cards::CardConfig;

// Null if the type isn't configured, which is logged here, so callers only have to check.
const ShopFlagAppearance* AppearanceOf(ShopFlagType type) {
  const auto* const appearance = ShopVisualConfig::GetShopFlagAppearance(type);
  if (!appearance)
    LoggerOf<UICardFlag>().Error(
        "There is no appearance matching '{0}' in ShopVisualConfig. Maybe you forgot to configure it?", type);
  return appearance;
}

}  // namespace

void UICardFlag::Visit(Fields& fields) {
  fields("DefaultType", DefaultType);
  fields("_body", _body, ".");
  fields("_label", _label);
  fields("_localizer", _localizer, "_label");
}

void UICardFlag::Setup(const std::string& text, ShopFlagType type) {
  // The localizer goes off first, since it would otherwise put its own term over the given text.
  // Without an appearance the text still changes and the ribbon keeps its colour.
  _localizer->SetEnabled(false);
  _label->SetText(text);
  if (const auto* const appearance = AppearanceOf(type)) _body->SetColor(appearance->bodyColor);
}

void UICardFlag::Setup(ShopFlagType type) {
  const auto* const appearance = AppearanceOf(type);
  if (!appearance) return;
  // The term is set before the localizer comes on, so that it doesn't start with the term of an
  // earlier use. Without an appearance the ribbon stays entirely as it was.
  _localizer->SetTerm(appearance->localizationKey);
  _localizer->SetEnabled(true);
  _body->SetColor(appearance->bodyColor);
}

void UICardFooterGroup::Visit(Fields& fields) {
  fields("_type", _type);
  fields("_valueLabel", _valueLabel, "");
  fields("_iconImage", _iconImage, "");
}

// A footer without a label or an icon ignores the call, so callers can set both without asking for
// its type.
void UICardFooterGroup::TrySetText(const std::string& text) {
  if (_valueLabel) _valueLabel->SetText(text);
}

void UICardFooterGroup::TrySetIcon(Ref<Sprite> sprite) {
  if (_iconImage) _iconImage->SetSprite(sprite);
}

void UICardLevel::Visit(Fields& fields) {
  fields("_image", _image);
  fields("_label", _label);
  fields("_localized", _localized);
  fields("_levelKey", _levelKey);
}

// The sub-level shows in the sprite alone, and not at all on a locked card. The level is written
// in either case.
void UICardLevel::Setup(int levelMain, int levelSub, bool isLocked, const std::string& cardId) {
  const auto& looks = VisualConfigProvider::CardSubLevelResourcesConfig();
  _image->SetSprite(isLocked ? looks.GetLockedSprite() : looks.GetSprite(levelMain, levelSub, cardId));
  // Nothing is put between word and number, so the translation has to bring its own space.
  _label->SetText((_localized ? Translate(_levelKey) : "") + std::to_string(levelMain));
  SetVisible(this, true);
}

void UICardLevel::Hide() { SetVisible(this, false); }

void UICardUnitInfo::Visit(Fields& fields) {
  fields("_nameLocalizer", _nameLocalizer);
  fields("_iconImage", _iconImage);
  fields("_background", _background, "");
  fields("_holder", _holder, "");
}

void UICardUnitInfo::Setup(const CardConfig& cardConfig) {
  SetName(&cardConfig);
  _iconImage->SetSprite(VisualConfigProvider::CardTypeResourcesConfig().GetCardTypeInfo(cardConfig.type).icon);
}

// Without a config, or without a name key for the unit, the previous name stays.
void UICardUnitInfo::SetName(const CardConfig* cardConfig) {
  if (!cardConfig) return;
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().GetResource(cardConfig->id);
  if (look && !look->shieldNameLocKey.empty())
    _nameLocalizer->SetTerm(look->shieldNameLocKey);
  else
    LoggerOf<UICardUnitInfo>().Warning("There is no SquadResourceConfig for '{0}'", cardConfig->id);
}

// Setup doesn't bring the holder and the background back, so a view prepared for mastery stays
// reduced to the name.
void UICardUnitInfo::SetupMastery(const CardConfig& cardConfig) {
  SetName(&cardConfig);
  SetVisible(_holder, false);
  if (_background) _background->SetEnabled(false);
}

void TierNumberView::Visit(Fields& fields) {
  fields("_image", _image, ".");
  fields("_tooltipEnabled", _tooltipEnabled);
}

// An unknown tier hides the view, and the next known one shows it again. The text keys are kept
// for the click, which translates them at that moment and so in the language then in use.
void TierNumberView::SetTier(int tier) {
  const auto* const settings = VisualConfigProvider::TierResourcesConfig().TryGetTierSettings(tier);
  if (!settings) {
    LoggerOf<TierNumberView>().Warning("The tier {0} isn't known, and is left out", tier);
    return Hide();
  }
  _nameLoc = settings->nameLoc;
  _descLoc = settings->descLoc;
  _image->SetSprite(settings->numberSprite);
  SetVisible(this, true);
}

void TierNumberView::Hide() { SetVisible(this, false); }

void TierNumberView::OnPointerClick(PointerEvent& /*event*/) {
  if (_tooltipEnabled)
    TooltipExtensions::ShowSimpleTooltip({Translate(_nameLoc), Translate(_descLoc)}, GetTransform()->Position());
}

void MetaCardTrainingView::Visit(Fields& fields) {
  fields("_background", _background);
  fields("_value", _value);
  fields("locked", _locked);
  fields("subLevels", _subLevels);
}

void MetaCardTrainingView::SetUp(bool isLocked, int level, int subLevel) {
  // Keeps the index within the pictures: with four of them, sub-level 6 gives 3 and -1 gives 0. An
  // unlocked card needs at least one picture, because at() throws on an empty list.
  const auto index = static_cast<std::size_t>(std::max(std::min(subLevel, MaxSubLevel() - 1), 0));
  _background->SetSprite(isLocked ? _locked : _subLevels.at(index));
  SetVisible(_value, !isLocked);
  SetText(_value, level);
}

void UnitCardMasteryWidget::Visit(Fields& fields) {
  fields("_hideInactive", _hideInactive);
  fields("_levels", _levels, "5");
}

// Splits the level into full rows and a rest. With five stars, level 7 is set 1 with 2 filled, and
// level 5 is set 0 with all 5 filled. Level 0 gives set 0 with none filled.
Task<> UnitCardMasteryWidget::Show(int level) {
  const auto highest = std::ssize(MetaServer::Config()->masterySettings.OrEmpty().masteryConfigByMasteryLevel);
  level = std::clamp(level, 0, static_cast<int>(highest));
  const auto stars = static_cast<int>(_levels.size());
  // The row's length is the divisor below, so an empty row has to leave here.
  if (stars == 0) co_return;
  // One is taken off so that a level that just fills the row still belongs to it: 4 / 5 is 0,
  // where 5 / 5 would already begin the next set.
  const auto set = std::max(level - 1, 0) / stars;
  const auto filled = level - set * stars;

  const auto load = _load.Begin(DestroyToken());
  auto& looks = VisualConfigProvider::MasteryConfig();
  const auto emptyStar = co_await looks.LoadEmptyStar();
  const auto filledStar = co_await looks.LoadMasteryLevelSprite(set);
  // Another level may have been asked for while the sprites were loading. The check comes after
  // both waits and before the first star is touched, so an outdated load changes nothing.
  if (load.IsCancelled()) co_return;
  for (int i = 0; const auto& star : _levels) {
    const bool isFilled = i++ < filled;
    // Unfilled stars are hidden or shown empty, depending on _hideInactive.
    SetVisible(star, isFilled || !_hideInactive);
    star->SetSprite(isFilled ? filledStar : emptyStar);
  }
}

void UnitCardTextMasteryWidget::SetLevel(int level) {
  SetVisible(this, level > 0);
  if (level > 0) SetText(_levelText, level);
}

}  // namespace game
