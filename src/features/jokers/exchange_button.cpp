/*
 * Shows how far the selected card has come towards its requirement and previews what the offered
 * jokers would add. Refresh stores the data and puts counters and bars at the owned amount,
 * ShowAnimated then raises the second counter and the bottom bar to owned plus jokers, and
 * AnimateExchange lets the top bar catch up. Both animations read the stored data, so Refresh has
 * to come before them.
 */
#include "features/jokers/exchange_button.h"

#include <algorithm>

#include "framework/scene/rich_text.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::jokers {
namespace {

// Without a positive requirement there is nothing to divide by, so any owned amount counts as
// full. Otherwise 12 of 60 gives 0.2, and 70 of 60 is held at 1.
float Share(int value, int required) {
  if (required <= 0) return value > 0 ? 1 : 0;
  return std::min(static_cast<float>(value) / static_cast<float>(required), 1.0f);
}

// The getter and the setter share one float on the heap, which outlives this call. The tag is the
// bar itself, the same target that ResetAnimation passes to KillAll.
Tween Fill(Ref<ProgressBar> bar, float from, float to, float seconds) {
  const auto value = std::make_shared<float>(from);
  return TweenTo([value] { return *value; },
                 [value, bar](float share) {
                   *value = share;
                   bar->SetValueImmediate(share);
                 },
                 to, seconds)
      .SetTag(bar)
      .BindTo(bar);
}

}  // namespace

void CardsCountWidget::Visit(Fields& fields) {
  fields("_label", _label);
  fields("_image", _image);
  fields("_group", _group, ".");
  fields("_valueColor", _valueColor);
  fields("_maxLocale", _maxLocale);
}

// A count still running would write its own numbers over the new text, so it is stopped first.
// _max is set before ShowValue, which reads it.
void CardsCountWidget::Setup(CardKind kind, int value, int max) {
  _count.Kill();
  _max = max;
  ShowValue(value);
  ShowWhenLoaded(_image, VisualConfigProvider::JokersVisualConfig().GetIcon(kind)).Forget();
}

void CardsCountWidget::SetupMax(CardKind kind) {
  _count.Kill();
  _label->SetText(Translate(_maxLocale));
  ShowWhenLoaded(_image, VisualConfigProvider::JokersVisualConfig().GetIcon(kind)).Forget();
}

void CardsCountWidget::ShowValue(int value) {
  _label->SetText(Format("{0}/{1}", ToBoldWithColor(Format("{0}", value), _valueColor), _max));
}

// A maximum of 0 leaves the widget as it is, without fading it in. Otherwise fade and count share
// one delay and duration.
void CardsCountWidget::ShowAnimated(int from, int to, float duration, float delay) {
  if (_max == 0) return;
  _count.Kill();
  FadeTo(_group, 1, duration).SetDelay(delay);
  const auto current = std::make_shared<float>(static_cast<float>(from));
  _count = TweenTo([current] { return *current; },
                   [this, current](float value) {
                     *current = value;
                     // Adding a half rounds to the nearest whole number: 12.6 is shown as 13,
                     // where the bare cast would give 12.
                     ShowValue(static_cast<int>(value + 0.5f));
                   },
                   static_cast<float>(to), duration);
  _count.SetDelay(delay).BindTo(Ref(this));
}

void CardsCountWidget::Hide() {
  // A fade that is still waiting out its delay would bring the group back after this.
  Tween::KillAll(_group);
  _group->SetAlpha(0);
}

void ExchangeButtonView::Visit(Fields& fields) {
  fields("_arrow", _arrow);
  fields("_applyButton", _applyButton);
  fields("_lockedButton", _lockedButton);
  fields("_cardsCount", _cardsCount);
  fields("_withJokersCount", _withJokersCount);
  fields("_topProgress", _topProgress);
  fields("_bottomProgress", _bottomProgress);
  fields("_maxLevelTooltip", _maxLevelTooltip);
  fields("_maxLevelText", _maxLevelText, "_maxLevelTooltip/");
  fields("_arrowDuration", _arrowDuration);
  fields("_arrowWidthPercent", _arrowWidthPercent);
  fields("_counterDuration", _counterDuration);
  fields("_counterDelay", _counterDelay);
  fields("_progressDuration", _progressDuration);
  fields("_progressDelay", _progressDelay);
}

void ExchangeButtonView::OnWake() {
  _applyButton->Clicked.PassTo(this, ExchangeClicked);
  _lockedButton->Clicked.Subscribe(this, &ExchangeButtonView::OnLocked);
}

// _data is replaced before ResetAnimation, which takes the bars' share from it. With 12 owned, 30
// jokers and 60 required, the counters read 12/60 and 42/60.
void ExchangeButtonView::Refresh(const ExchangeButtonViewData& viewData) {
  HideTooltip();  // it spoke of another card
  _data = viewData;
  const auto& progress = viewData.Progress;
  const bool isOpen = !progress.IsAtTop();
  SetVisible(_arrow, isOpen);
  SetVisible(_applyButton, isOpen);
  SetVisible(_withJokersCount, isOpen);
  SetVisible(_lockedButton, !isOpen);
  if (isOpen)
    _cardsCount->Setup(viewData.CardType, progress.Owned, progress.Required);
  else
    _cardsCount->SetupMax(viewData.CardType);
  _withJokersCount->Setup(viewData.CardType, progress.Owned + viewData.JokersCount, progress.Required);
  ResetAnimation();
}

// The arrow fades on the image but scales on its transform, so both are cleared.
void ExchangeButtonView::ResetAnimation() {
  Tween::KillAll(_arrow);
  Tween::KillAll(_arrow->GetTransform());
  Tween::KillAll(_topProgress);
  Tween::KillAll(_bottomProgress);
  _arrow->SetAlpha(0);
  _withJokersCount->Hide();
  _topProgress->SetValueImmediate(OwnedShare());
  _bottomProgress->SetValueImmediate(OwnedShare());
}

// With 12 owned, 30 jokers and 60 required, the bottom bar runs from 0.2 to 0.7 while the top one
// stays at 0.2.
void ExchangeButtonView::ShowAnimated() {
  ResetAnimation();
  const auto arrow = _arrow->GetTransform();
  arrow->SetLocalScale({_arrowWidthPercent, 1, 1});
  ScaleTo(arrow, 1, _arrowDuration);
  FadeTo(_arrow, 1, _arrowDuration);
  const auto owned = _data.Progress.Owned;
  _withJokersCount->ShowAnimated(owned, owned + _data.JokersCount, _counterDuration, _counterDelay);
  Fill(_bottomProgress, OwnedShare(), ShareWithJokers(), _progressDuration).SetDelay(_progressDelay);
}

// Moves only the visuals. _data keeps the old amounts until the next Refresh.
void ExchangeButtonView::AnimateExchange() {
  FadeTo(_arrow, 0, _arrowDuration);
  _withJokersCount->FadeOut(_arrowDuration);
  Fill(_topProgress, OwnedShare(), ShareWithJokers(), _arrowDuration);
}

float ExchangeButtonView::OwnedShare() const { return Share(_data.Progress.Owned, _data.Progress.Required); }

float ExchangeButtonView::ShareWithJokers() const {
  return Share(_data.Progress.Owned + _data.JokersCount, _data.Progress.Required);
}

// A second click closes the tooltip again. Every kind other than UnitCard shares the second text.
void ExchangeButtonView::OnLocked() {
  if (_maxLevelTooltip->IsActive()) return HideTooltip();
  _maxLevelText->SetText(Translate(_data.CardType == CardKind::UnitCard
                                       ? "Jokers/EXCHANGE_VIEW_MAX_LEVEL_TOOLTIP"
                                       : "Jokers/EXCHANGE_VIEW_MAX_LEVEL_GENERAL_TOOLTIP"));
  _maxLevelTooltip->SetActive(true);
}

void ExchangeButtonView::HideTooltip() { _maxLevelTooltip->SetActive(false); }

}  // namespace game::jokers
