/*
 * Shows a nation's level and waiting rewards on a button and passes clicks from any of its
 * UIButtons to one callback.
 */
#include "features/collection/nation/nation_info_button.h"

#include <algorithm>

#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"

namespace game::collection {

void NationInfoButtonView::Visit(Fields& fields) {
  fields("_buttons", _buttons, ".");
  fields("_nationLevelTexts", _nationLevelTexts);
  fields("_rewardsText", _rewardsText);
  fields("_hasRewardsState", _hasRewardsState);
  fields("_defaultState", _defaultState, "");
}

void NationInfoButtonView::OnWake() {
  for (const auto& button : _buttons) button->Clicked.Subscribe(this, &NationInfoButtonView::OnClick);
}

void NationInfoButtonView::OnClick() {
  // A click before Init finds no callback, and calling an empty std::function would throw.
  if (_onClicked) _onClicked();
}

// Init can be repeated: it replaces the callback, while the subscriptions from OnWake stay as they
// are.
void NationInfoButtonView::Init(NationInfoButtonModel model) {
  _onClicked = std::move(model.OnClicked);
  const auto level = TranslateWith("TroopsManagment/NATION_LEVEL_WITH_LEVEL", std::max(model.NationLevel, 1));
  for (const auto& text : _nationLevelTexts) text->SetText(level);
  _rewardsText->SetText(TranslateWith("TroopsManagment/REWARDS_WITH_AMOUNT", model.RewardsAmount));
  // With 0 rewards the default state shows, with 1 or more the other, so the two don't overlap.
  SetVisible(_hasRewardsState, model.RewardsAmount > 0);
  SetVisible(_defaultState, model.RewardsAmount == 0);
}

}  // namespace game::collection
