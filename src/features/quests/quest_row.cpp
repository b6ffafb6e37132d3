/*
 * Turns a QuestRowModel into what one row displays. A page builds the model and hands it to Show,
 * which stores it and sets the widgets from it; the button handlers subscribed in OnWake later
 * read their callbacks back out of the stored model. That lets a pooled row move on to another
 * quest without new subscriptions. Since the row may still look like its former quest, Show has to
 * switch each state part off as well as on.
 */
#include "features/quests/quest_row.h"

#include <algorithm>

#include "features/quests/watch_ads_button.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/pointer.h"
#include "ui/visual/visual_config.h"

namespace game::quests {

void QuestRow::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_lockedIcon", _lockedIcon);
  fields("_titleText", _titleText);
  fields("_descriptionText", _descriptionText);
  fields("_progressFill", _progressFill);
  fields("_completedText", _completedText);
  fields("_reward", _reward);
  fields("_rewardIcon", _rewardIcon);
  fields("_amountText", _amountText);
  fields("_premiumMark", _premiumMark);
  fields("_flagNew", _flagNew);
  fields("_readyFrame", _readyFrame);
  fields("_collectedState", _collectedState);
  fields("_lockedState", _lockedState);
  fields("_collectButton", _collectButton);
  fields("_buyBattlePassButton", _buyBattlePassButton);
  fields("_skipQuestButton", _skipQuestButton);
  fields("_watchAdsButton", _watchAdsButton);
}

void QuestRow::OnWake() {
  _collectButton->ClickedAsync.Subscribe(this, &QuestRow::Collect);
  _buyBattlePassButton->Clicked.Subscribe(this, &QuestRow::BuyPass);
  _skipQuestButton->Clicked.Subscribe(this, &QuestRow::Skip);
}

void QuestRow::Show(QuestRowModel model) {
  using enum QuestRowState;
  // Has to come before _model is overwritten, because it compares the old id with the new. A press
  // begun on the former quest is dropped, while a refresh of the same quest leaves it alone.
  if (_model.questId != model.questId) PointerInput::ForgetPress(GetGameObject());
  _model = std::move(model);
  const auto state = _model.state;
  _icon->SetSprite(_model.icon.empty()
                       ? _lockedIcon
                       : VisualConfigProvider::DailyQuestResourcesConfig().GetIconResource(_model.icon).icon);
  _titleText->SetText(Translate(_model.title));
  _descriptionText->SetText(Translate(_model.description));
  const auto progress = static_cast<float>(_model.progress);
  // The bar is capped but the text below isn't: 7 of 5 fills it to 1 and reads 7/5, while 2 of 5
  // gives 0.4. A need of zero counts as full, which also avoids dividing by it.
  _progressFill->SetFillAmount(_model.need > 0 ? std::min(1.0f, progress / static_cast<float>(_model.need)) : 1);
  _completedText->SetText(Format("{0}/{1}", ToShortString(_model.progress), ToShortString(_model.need)));

  _reward->SetActive(_model.reward.item != nullptr);
  // Not awaited, so the rest of the row is filled without waiting for the picture.
  if (_model.reward.item) _rewardIcon->Init(_model.reward.item, -1).Forget();
  _amountText->SetText(ToShortString(_model.reward.amount));

  SetVisible(_premiumMark, _model.isPremium);
  SetVisible(_flagNew, _model.isNew);
  SetVisible(_readyFrame, state == Ready);
  SetVisible(_collectedState, state == Collected);
  SetVisible(_lockedState, state == Locked);
  SetVisible(_collectButton, state == Ready);
  // The state alone isn't enough: a page that leaves the callback empty gets no button, so a click
  // can't lead nowhere.
  SetVisible(_buyBattlePassButton, state == NeedsPass && _model.onBuyPass);
  SetVisible(_skipQuestButton, state == InProgress && _model.onSkip);
  _watchAdsButton->Initialize(_model.questId, state == InProgress);
}

// Each function is copied, because the row may be given another quest while it runs.
Task<> QuestRow::Collect() {
  if (const auto collect = _model.onCollect) co_await collect();
}

void QuestRow::BuyPass() {
  if (const auto buy = _model.onBuyPass) buy();
}

void QuestRow::Skip() {
  if (const auto skip = _model.onSkip) skip();
}

}  // namespace game::quests
