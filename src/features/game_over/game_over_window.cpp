/*
 * Drives the result window, which has two pages: the verdict, and the rewards with their progress
 * bars. Fill has to come first, as it sets up both pages from the model and renews the
 * cancellation source that SwitchState relies on. SwitchState then hides one page, makes the other
 * current and plays its entry, while AnimateReopen goes straight to the rewards after a visit
 * elsewhere. Each page has an animator whose plays end when an animation event reports that the
 * page is shown or hidden. Clicks are only passed on through the window's own events, and Unload
 * cancels a switch that is under way.
 */
#include "features/game_over/game_over_window.h"

#include "features/game_over/game_over_reward_view.h"
#include "features/game_over/mvp_offer.h"
#include "features/game_over/progression_views.h"
#include "features/game_over/result_widgets.h"
#include "framework/scene/view_extensions.h"
#include "platform/audio/sound.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/label.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/features/controlled_features_ui_element.h"
#include "ui/widgets/button.h"

namespace game::game_over {

using namespace std::chrono_literals;

void GameOverWindowAnimator::SetCurrent(bool isCurrent) { GetGameObject()->SetActive(isCurrent); }

// The flags are set ahead of the trigger because Play makes the animator act on the trigger at
// once.
Task<> GameOverWindowAnimator::PlayShowAnimation() {
  _animator->SetBool("Victory", Victory);
  _animator->SetBool("Reopen", Reopen);
  _animator->SetBool("Tutorial", Tutorial);
  return Play("Show", true);
}

Task<> GameOverWindowAnimator::PlayHideAnimation() { return Play("Hide", false); }

Task<> GameOverWindowAnimator::Play(AnimationId trigger, bool endsShown) {
  const auto token = _playing.Begin(DestroyToken());
  // Set to the opposite of the goal, so that the wait below can't end on the state left by an
  // earlier play. For Show it starts as false and turns true with the Shown event.
  _shown = !endsShown;
  _animator->SetTrigger(trigger);
  // A step of zero time lets the animator take up the trigger now and not on its next regular
  // update.
  _animator->Update(0);
  co_await WaitUntil([&] { return _shown == endsShown; }, token);
}

// These two events end the wait in Play. If a clip doesn't raise its event, the wait lasts until
// its token is cancelled.
void GameOverWindowAnimator::VisitAnimation(AnimationEvents& events) {
  events("Shown", [this] { _shown = true; }, {"Show"});
  events("Hidden", [this] { _shown = false; }, {"Hide"});
}

void GameOverWindowAnimator::Visit(Fields& fields) { fields("_animator", _animator, "."); }

PlayerBlocksById AnimatedGameOverUIView::Fill(const GameOverModel& model) {
  // A fresh source, since Unload may have cancelled the last one, and a cancelled token would stop
  // each switch after the hiding animation.
  _operations = CancellationTokenSource(DestroyToken());
  _resultPage->Victory = _rewardsPage->Victory = model.result == GameResult::Victory;
  _resultPage->Reopen = false;
  _rewardsPage->Reopen = model.isReopen;
  _rewardsPage->Tutorial = !TutorialController::IsCompleted(simulation::TutorialId::ThirdBattle, true);
  for (const auto& label : _battleReasonTexts) label->SetText(model.reasonText);
  _gameOverRewardView->Initialize(model.addedItems, model.ratingDelta, model.nation);
  _progressionListView->CreateProgressionViews(model.progressions);
  _battleStatistics->ConfigureAndGetData(model.ratingDelta, model.ownSide);

  // The blocks come from the layout that fits both mode and result. They stay empty if none fits,
  // and the last one counts if several do.
  PlayerBlocksById blocks;
  for (const auto& layout : _playerBlocks) {
    const bool fits = layout.mode == model.mode && layout.result == model.result;
    SetVisible(layout.view, fits);
    if (fits) blocks = layout.view->FillPlayerBlocks(model.allies, model.enemies);
  }
  for (const auto& mark : _enemiesHaveWon) SetVisible(mark, model.haveEnemiesWon);
  SetVisible(_jointTotals, model.mode == GameMode::Double);
  // The details are switched on again in case the window last showed a chapter. ShowGains comes at
  // the end, so that what it hides for a chapter stays hidden.
  for (const auto& detail : _details) SetVisible(detail, true);
  for (const auto& element : GetComponentsInChildren<FeatureControlledUIElementBase>(true)) element->UpdateView();
  ShowGains(model.isChapter);

  SetState(Page::Result);
  // Not waited for: the caller gets the player blocks while the page is still coming in.
  _resultPage->PlayShowAnimation().Forget();
  return blocks;
}

// A chapter has no second page. Its result is the verdict, what it has brought, and the way on.
void AnimatedGameOverUIView::ShowGains(bool isChapter) {
  const auto gains = _gameOverRewardView->GetTransform();
  // The one reward view is moved between two parents. It is moved back for an ordinary match as
  // well, so a window that is filled again doesn't keep the chapter's layout.
  gains->SetParent(isChapter ? _chapterGains : _gains, Placement::Local);
  gains->SetSiblingIndex(0);
  SetVisible(_chapterGains, isChapter);
  if (!isChapter) return;
  for (const auto& detail : _details) SetVisible(detail, false);
  // A chapter never gets to the rewards page, where SwitchState would animate the gains, so they
  // are put in their final state here.
  _gameOverRewardView->SetStayState();
}

void AnimatedGameOverUIView::PlayJingle(GameResult result) {
  (result == GameResult::Victory ? _victoryJingle : _defeatJingle)->Play();
}

void AnimatedGameOverUIView::Unload() {
  // Cancelled before the views are unloaded, so that a switch still waiting for a page to hide
  // returns without touching them.
  _operations.Cancel();
  _gameOverRewardView->Unload();
  _progressionListView->Unload();
}

// Changes the current page without any animation; the callers play the entry themselves.
void AnimatedGameOverUIView::SetState(Page page) {
  _page = page;
  _resultPage->SetCurrent(page == Page::Result);
  _rewardsPage->SetCurrent(page == Page::Rewards);
}

Task<> AnimatedGameOverUIView::SwitchState(Page page) {
  // Taken before the wait, so that an Unload during the hiding animation is noticed afterwards.
  const auto token = _operations.Token();
  // The turn is held only while the old page hides. A second click in that time fails to enter and
  // returns, and a later one finds the page already current. Nothing waits between the end of the
  // hiding and SetState, so no other call slips in.
  if (const auto turn = _leavingPage.TryEnter(); turn && page != _page)
    co_await (page == Page::Rewards ? _resultPage : _rewardsPage)->PlayHideAnimation();
  else
    co_return;
  if (token.IsCancelled()) co_return;

  SetState(page);
  if (page == Page::Result) {
    _resultPage->Reopen = true;
    _socialActionSelectorView->SetCurrentSocialActionType(_socialActionSelectorView->CurrentSocialActionType());
    co_return co_await _resultPage->PlayShowAnimation();
  }
  // The page's entry and the rewards' animation run side by side; the progress bars start once the
  // rewards are done.
  ShowRewardsPage().Forget();
  co_await _gameOverRewardView->Animate(token);
  _progressionListView->Animate();
  // Set only now, after the entry has read the flag, so that the first visit plays in full and
  // later ones use the reopened form.
  _rewardsPage->Reopen = true;
}

// The second of two clicks on the result's button isn't meant for the one that takes its place. A page that has been
// seen before stands there at once.
Task<> AnimatedGameOverUIView::ShowRewardsPage() {
  _exitButton->SetInteractable(false);
  const auto animation = _rewardsPage->PlayShowAnimation();
  // The animation is already running, so the button stays locked for the longer of the two: 500 ms
  // for an animation of 300 ms, 800 ms for one of 800 ms.
  co_await Delay(500ms, DestroyToken());
  co_await animation.Ended();
  // The window may have been destroyed during the waits, and the button with it.
  if (_exitButton) _exitButton->SetInteractable(true);
}

// Skips the result page and its hiding animation. The rewards appear in their final state, not
// counted up again.
void AnimatedGameOverUIView::AnimateReopen() {
  SetState(Page::Rewards);
  _rewardsPage->Reopen = true;
  ShowRewardsPage().Forget();
  _gameOverRewardView->SetStayState();
  _progressionListView->Animate();  // the player may not have seen this page yet
}

void AnimatedGameOverUIView::TryShowGameOverState() {
  if (CanCloseByEsc()) SwitchState(Page::Result).Forget();
}

// False while the rewards page is still coming in, and on the result page, which has no page
// before it. TryShowGameOverState ignores the request in both cases.
bool AnimatedGameOverUIView::CanCloseByEsc() const { return _page == Page::Rewards && _rewardsPage->IsShown(); }

void AnimatedGameOverUIView::UpdateRewardsView(const Items& addedItems) {
  _gameOverRewardView->UpdateAddedItems(addedItems);
}

void AnimatedGameOverUIView::UpdateAdButtonState(bool isShown) { _gameOverRewardView->SetAdButtonActiveState(isShown); }

void AnimatedGameOverUIView::SetMVPOfferActive(bool isActive, const std::string& unitId, int discount) {
  _offerView->Refresh(isActive, unitId, discount);
}

void AnimatedGameOverUIView::SetGraphsNewMarkVisibility(bool isVisible) { SetVisible(_openGraphsNewMark, isVisible); }

void AnimatedGameOverUIView::SetCompletedQuestsCount(int count) { _questsButton->SetNotificatorValue(count); }

void AnimatedGameOverUIView::UpdateWaitingRewards(const std::vector<Progression>& progressions) {
  _progressionListView->UpdateRewards(progressions);
}

// A button is shown only if someone listens to its event, so this has to be called again after
// handlers are added or removed.
void AnimatedGameOverUIView::UpdateOfferedButtons() {
  SetVisible(_questsButton, OnQuestsClick.HasHandlers());
  SetVisible(_subscriptionButton, OnSubscriptionClick.HasHandlers());
}

// The buttons always have these forwarding handlers, which is why UpdateOfferedButtons asks the
// window's events and not the buttons whether anyone listens.
void AnimatedGameOverUIView::OnAwake() {
  _continueButton->Clicked.PassTo(this, OnContinueClick);
  _exitButton->Clicked.PassTo(this, OnCloseClick);
  _returnButton->Clicked.PassTo(this, OnReturnClick);
  _subscriptionButton->Clicked.PassTo(this, OnSubscriptionClick);
  _openGraphsButton->Clicked.PassTo(this, OnGraphsClick);
  _questsButton->OnClick.PassTo(this, OnQuestsClick);
  _playerStatisticsButton->Clicked.PassTo(this, OnPlayerStatisticsClick);
  _gameOverRewardView->WatchAdButton()->Clicked.PassTo(this, OnWatchAdClick);
  _offerView->OnOfferClicked.PassTo(this, OnMvpOfferClick);
}

void AnimatedGameOverUIView::PlayerBlock::Visit(Fields& fields) {
  fields("mode", mode);
  fields("result", result);
  fields("view", view);
}

void AnimatedGameOverUIView::Visit(Fields& fields) {
  // The base class has fields of its own to visit, which would be left out without this call.
  UIWindow::Visit(fields);
  fields("_continueButton", _continueButton);
  fields("_exitButton", _exitButton);
  fields("_returnButton", _returnButton);
  fields("_subscriptionButton", _subscriptionButton);
  fields("_openGraphsButton", _openGraphsButton);
  fields("_openGraphsNewMark", _openGraphsNewMark, "");
  fields("_questsButton", _questsButton);
  fields("_playerStatisticsButton", _playerStatisticsButton);
  fields("_battleReasonTexts", _battleReasonTexts);
  fields("_playerBlocks", _playerBlocks);
  fields("_enemiesHaveWon", _enemiesHaveWon);
  fields("_jointTotals", _jointTotals);
  fields("_victoryJingle", _victoryJingle);
  fields("_defeatJingle", _defeatJingle);
  fields("_socialActionSelectorView", _socialActionSelectorView);
  fields("_battleStatistics", _battleStatistics);
  fields("_resultPage", _resultPage);
  fields("_rewardsPage", _rewardsPage);
  fields("_gameOverRewardView", _gameOverRewardView);
  fields("_progressionListView", _progressionListView);
  fields("_offerView", _offerView);
  fields("_details", _details);
  fields("_gains", _gains);
  fields("_chapterGains", _chapterGains);
}

}  // namespace game::game_over
