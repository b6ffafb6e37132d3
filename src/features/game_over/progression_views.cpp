/*
 * Draws each progression as two fills and plays the way from the old state to the new one. Init
 * puts the bar into the old state and remembers both, and Animate builds its run from what Init
 * stored, so Init has to come first. The list takes its bars from a pool, starts them one after
 * another, and plays once for each time it is filled.
 */
#include "features/game_over/progression_views.h"

#include <algorithm>

#include "framework/scene/view_extensions.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"

namespace game::game_over {
namespace {

// A bar without a maximum is full.
float Fraction(int value, int maximum) {
  // The cast avoids integer division, and the clamp keeps values beyond the goal, or below zero,
  // within the bar.
  return maximum > 0 ? std::clamp(static_cast<float>(value) / static_cast<float>(maximum), 0.f, 1.f) : 1;
}

}  // namespace

void ProgressionView::Init(const Progression& progression) {
  // A view from the pool may still have a run in progress, which would go on writing to the fills
  // set below.
  _run.Kill();
  _id = progression.id;
  _before = progression.before;
  _now = progression.now;
  _title->SetText(progression.title);
  const float fill = Fraction(_before.value, _before.maximum);
  SetFills(fill, fill);
  // The number shows the new value at once; only the fills and the maximum wait for the run.
  _valueProgress->SetText(std::to_string(_now.value));
  ShowMaximum(_before.maximum);
  _progressSprite->SetSprite(progression.icon);
  SetVisible(_progressSprite, progression.icon != nullptr);
  SetVisible(_defaultSprite, progression.icon == nullptr);
  ShowRewardsAmount(progression.rewardsAmount);
}

void ProgressionView::ShowRewardsAmount(int amount) { _rewardsAmount->SetValue(amount); }

void ProgressionView::Animate(float delay, float duration) {
  const float onOldScale = Fraction(_now.value, _before.maximum);
  const float onNewScale = Fraction(_now.value, _now.maximum);
  // A goal counts as passed when the next one is higher or there is none left. From 90 of 100 to
  // 120 of 200, the bar fills up, starts again at 0 and runs to 0.6.
  const bool hasPassedGoal = _before.maximum > 0 && (_now.maximum == 0 || _now.maximum > _before.maximum);
  const bool hasAdvanced = _now.level > _before.level || hasPassedGoal;
  const auto beginNewScale = [this](float before) {
    SetFills(before, 0);
    ShowMaximum(_now.maximum);
  };

  Sequence run;
  run.AppendInterval(delay);
  if (hasAdvanced) {
    run.Append(FillTo(_progressAfter, 1, duration))
        .AppendCallback([=] { beginNewScale(0); })
        .Append(FillTo(_progressAfter, onNewScale, duration));
  } else {
    // A gain lengthens the second fill beyond the first. For a loss the second is emptied first,
    // or it would still show the old length while the first shrinks.
    if (_now.value >= _before.value)
      run.Append(FillTo(_progressAfter, onOldScale, duration));
    else
      run.AppendCallback([this] { _progressAfter->SetFillAmount(0); })
          .Append(FillTo(_progressBefore, onOldScale, duration));
    // The goal has changed without an advance, as after a loss. From 120 of 200 to 80 of 100, the
    // bar sinks to 0.4, starts again full with the maximum 100 and sinks to 0.8.
    if (_now.maximum != _before.maximum)
      run.AppendCallback([=] { beginNewScale(1); }).Append(FillTo(_progressBefore, onNewScale, duration));
  }
  _run = run.BindTo(Ref(this));
}

void ProgressionView::SetFills(float before, float after) {
  _progressBefore->SetFillAmount(before);
  _progressAfter->SetFillAmount(after);
}

void ProgressionView::ShowMaximum(int maximum) {
  // Without a maximum the label repeats the value, so that 120 reads as 120 of 120.
  _neededValueProgress->SetText(std::to_string(maximum > 0 ? maximum : _now.value));
}

void ProgressionView::Visit(Fields& fields) {
  fields("_title", _title);
  fields("_progressBefore", _progressBefore);
  fields("_progressAfter", _progressAfter);
  fields("_valueProgress", _valueProgress);
  fields("_neededValueProgress", _neededValueProgress);
  fields("_rewardsAmount", _rewardsAmount);
  fields("_progressSprite", _progressSprite);
  fields("_defaultSprite", _defaultSprite, "");
}

void ProgressionListView::CreateProgressionViews(const std::vector<Progression>& progressions) {
  Unload();
  _hasRun = false;
  for (const auto& progression : progressions)
    _views.emplace_back(_progressionViewPool->GetOrCreate(_progressionContainer))->Init(progression);
}

void ProgressionListView::Animate() {
  // Reads the flag and sets it in one step, so later calls do nothing until the list is filled
  // again.
  if (std::exchange(_hasRun, true)) return;
  const auto& look = VisualConfigProvider::ProgressionViewVisualConfig();
  float delay = 0;
  for (const auto& view : _views) {
    // The delay grows before its first use, so the first bar waits too: a step of 0.2 gives 0.2,
    // 0.4 and 0.6.
    delay += look.ProgressionElementStartAnimationDelay;
    view->Animate(delay, look.ProgressAnimationDuration);
  }
}

// Bars are matched by id and change nothing but their amount. Their order and fills stay, and a
// bar without a match keeps its number.
void ProgressionListView::UpdateRewards(const std::vector<Progression>& progressions) {
  for (const auto& view : _views)
    for (const auto& progression : progressions)
      if (progression.id == view->Id()) view->ShowRewardsAmount(progression.rewardsAmount);
}

void ProgressionListView::Visit(Fields& fields) {
  fields("_progressionViewPool", _progressionViewPool, ".");
  fields("_progressionContainer", _progressionContainer);
}

}  // namespace game::game_over
