/*
 * Works out what mastery gives a parameter and draws the figures on a unit's screen.
 * MasteredParameter::Of searches for the next improving level; a mastery row keeps the result in
 * _value, which feeds its text, its next-level mark and its tooltip. Such a row needs its type
 * before UpdateView, and it remembers the card's id so that only a change on the same card is
 * animated. The row for damage or health gets finished values from its caller, compares them and
 * formats them.
 */
#include "features/mastery/parameter_rows.h"

#include "framework/scene/view_extensions.h"
#include "meta/figures/card_figures.h"
#include "platform/core/player_numbers.h"
#include "platform/localisation/localisation.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/unit_parameters.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::mastery {

// A level improves the parameter when its currentMasteryLevel differs from the present one; a
// listed bonus alone is not enough, as it may be repeated. With parameter levels 0, 1, 1, 2 at the
// mastery levels 0 to 3, a card at 1 skips 2 and stops at 3. Without a hit, `next` stays equal to
// `current` and nextMasteryLevel stays 0.
MasteredParameter MasteredParameter::Of(const CombatValues& base, UnitParameter type, const CardConfig& card,
                                        int masteryLevel) {
  const auto valueAt = [&](int level) {
    return CardFigures::ValueOf(CardFigures::WithMastery(base, card, level), type);
  };
  const auto& levels = card.unitParameters.OrEmpty().bonusesByMasteryLevel;
  const auto parameterLevelAt = [&](int level) -> const protomodel::mastery::UnitParameterBonusConfig* {
    const auto& bonus = levels.Get(level).OrEmpty().bonusByParameterType.Get(type);
    return bonus ? &*bonus : nullptr;
  };
  MasteredParameter result{.current = valueAt(masteryLevel), .next = valueAt(masteryLevel)};
  // A level without a bonus for this type leaves parameterLevel at 0, so the first bonus found
  // with a higher one counts as the next improvement.
  if (const auto* const bonus = parameterLevelAt(masteryLevel)) result.parameterLevel = bonus->currentMasteryLevel;
  // Relies on the keys running from 0 without gaps: four entries mean that 3 is the last level.
  for (int level = masteryLevel + 1; level < std::ssize(levels); ++level) {
    const auto* const bonus = parameterLevelAt(level);
    if (!bonus || bonus->currentMasteryLevel == result.parameterLevel) continue;
    result.next = valueAt(level);
    result.nextMasteryLevel = level;
    break;
  }
  return result;
}

void UIUnitInfoBasicParameter::Visit(Fields& fields) {
  fields("_type", _type);
  fields("_animatedProgress", _animatedProgress, ".");
}

void UIUnitInfoBasicParameter::UpdateView(bool isInitial, const CombatValues& current, const CombatValues* next) {
  const auto value = _type == BasicParameterType::Damage ? &CombatValues::TotalDamage : &CombatValues::Health;
  if (isInitial)
    _animatedProgress->ApplyValue(FormatForPlayer("{0:F1}", current.*value));
  else
    _animatedProgress->ApplyValueAnimated(static_cast<float>(current.*value));
  // Zero covers both a missing `next` and a card at its maximum level, for which the caller passes
  // equal values. A loss brings its own minus sign.
  const auto gain = next ? next->*value - current.*value : 0;
  _animatedProgress->IncrementSetActive(gain != 0);
  if (gain != 0) _animatedProgress->ApplyIncrement(FormatForPlayer("{0}{1:F1}", gain > 0 ? "+" : "", gain));
}

void UIUnitInfoMasteryParameter::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_bg", _bg, ".");
  fields("_defaultColor", _defaultColor);
  fields("_nextLevelColor", _nextLevelColor);
  fields("_text", _text);
  fields("_normalColor", _normalColor);
  fields("_incrementColor", _incrementColor);
  fields("_duration", _duration);
  fields("_type", _type);
  fields("_tooltipButton", _tooltipButton, ".");
  fields("_newFlag", _newFlag, "");
  fields("_incValueText", _incValueText, "");
  fields("_masteryNameText", _masteryNameText, "");
}

void UIUnitInfoMasteryParameter::OnWake() {
  _tooltipButton->Clicked.Subscribe(this, &UIUnitInfoMasteryParameter::ShowTooltip);
  ShowIcon();
}

// A row from the pool may still have its former type; the icon is loaded again only if that
// differs.
void UIUnitInfoMasteryParameter::SetType(UnitParameter type) {
  if (std::exchange(_type, type) != type) ShowIcon();
}

void UIUnitInfoMasteryParameter::ShowIcon() {
  if (auto* const look = VisualConfigProvider::UnitParameterVisualConfig().TryGetConfig(_type))
    ShowWhenLoaded(_icon, look->icon.LoadAsync()).Forget();
}

void UIUnitInfoMasteryParameter::UpdateView(const CombatValues& base, int cardMasteryLevel, const CardConfig& card) {
  // Has to be compared before _cardId is overwritten. A pooled row that moves to another card must
  // not animate, since the difference between two cards is no upgrade.
  const bool isNewCard = _cardId != card.id;
  _cardId = card.id;
  const auto before = std::exchange(_value, MasteredParameter::Of(base, _type, card, cardMasteryLevel));
  ShowValue(!isNewCard && _value.parameterLevel != before.parameterLevel);

  const auto gain = _value.next - _value.current;
  // The mark needs an improvement at the very next mastery level, and one that survives the
  // rounding of the display. At mastery 1 with the next improvement at 3 there is none.
  const bool isNext = _value.nextMasteryLevel == cardMasteryLevel + 1 &&
                      FormatUnitParameter(_type, _value.next) != FormatUnitParameter(_type, _value.current);
  SetVisible(_newFlag, isNext);
  _bg->SetColor(isNext ? _nextLevelColor : _defaultColor);
  SetVisible(_incValueText, isNext);
  if (_incValueText && isNext) _incValueText->SetText((gain > 0 ? "+" : "") + FormatUnitParameter(_type, gain));
  const auto* const look = VisualConfigProvider::UnitParameterVisualConfig().TryGetConfig(_type);
  SetVisible(_masteryNameText, look != nullptr);
  if (_masteryNameText && look) _masteryNameText->SetText(Translate(look->nameLocKey));
}

// Runs to the new value in a colour of its own.
void UIUnitInfoMasteryParameter::ShowValue(bool isAnimated) {
  // A count still running would go on writing its old values over the new one.
  _count.Kill();
  const auto write = [this](float value) {
    _shownValue = value;
    _text->SetText(FormatUnitParameter(_type, value));
  };
  _text->SetColor(isAnimated ? _incrementColor : _normalColor);
  const auto value = static_cast<float>(_value.current);
  if (!isAnimated) return write(value);
  // Starts from the number last written, so an interrupted count goes on from what the player
  // sees. It is bound to this row because its callbacks use `this`.
  _count = TweenTo([this] { return _shownValue; }, write, value, _duration)
               .OnComplete([this] { _text->SetColor(_normalColor); })
               .BindTo(Ref(this));
}

void UIUnitInfoMasteryParameter::ShowTooltip() {
  TooltipExtensions::ShowMasteryParameterTooltip({.type = _type,
                                                  .currentValue = _value.current,
                                                  .nextValue = _value.next,
                                                  .level = _value.parameterLevel,
                                                  .nextMasteryUpgrade = _value.nextMasteryLevel},
                                                 GetTransform()->Position());
}

}  // namespace game::mastery
