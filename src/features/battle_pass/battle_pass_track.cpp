/*
 * Drives the reward track: it builds one column for each level of the pass plus a last one for
 * restarting, and passes clicks on to whoever listens to its events. What was last built is
 * remembered in _contents, and UpdateView compares that with the profile to choose between a light
 * refresh and a new build. While a level is being bought, _contents runs one level ahead of the
 * profile, and _purchase keeps other updates from undoing that. The arrows back to the present
 * level are checked on each frame.
 */
#include "features/battle_pass/battle_pass_track.h"

#include "features/battle_pass/battle_pass_progress.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/server/meta_server.h"
#include "platform/animation/tween.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/premise.h"
#include "ui/routes/purchases.h"

namespace game::battle_pass {
namespace {

using protomodel::common::CurrencyId;

// Yields 0 when the configuration doesn't know the player's season.
int LevelUpCost() {
  const auto season = SeasonOfPlayer();
  return season ? season->levelUpCost : 0;
}

}  // namespace

void UIBattlePassRewardsWidget::Visit(Fields& fields) {
  fields("_infiniteScroll", _infiniteScroll);
  fields("_progressItemsPool", _progressItemsPool);
  fields("_leftButton", _leftButton);
  fields("_rightButton", _rightButton);
  fields("_leftButtonText", _leftButtonText, "_leftButton/");
  fields("_rightButtonText", _rightButtonText, "_rightButton/");
  fields("_battlePassCollectAllButton", _battlePassCollectAllButton);
  fields("_scrollMaxTime", _scrollMaxTime);
  fields("_arrowFadeTime", _arrowFadeTime);
  fields("_levelUpSoundPath", _levelUpSoundPath);
}

void UIBattlePassRewardsWidget::OnWake() {
  // One set of callbacks is shared by the columns; the builder below holds it by value, so it
  // outlives this method.
  const auto actions = std::make_shared<const LevelActions>(LevelActions{
      .buyNextLevel = [this] { return OnBuyClicked(); },
      .takeReward = [this](bool isPremium, int level) { return TakeRewardClicked.Raise(isPremium, level); },
      .restart = [this] { RestartClicked.Raise(); },
  });
  _levels.Connect(_infiniteScroll, _progressItemsPool, [this, actions](int index, UIBattlepassProgressItem& item) {
    item.Connect(actions);
    // Indices start at 0 and levels at 1. With 30 blocks, indices 0 to 29 show levels 1 to 30, and
    // index 30 is the restart column.
    if (index < std::ssize(MetaServer::Profile()->battlePass.OrEmpty().blocks))
      item.Show(index + 1, _contents.level, false);
    else
      item.ShowRestart();
  });
  // Zero seconds makes Fade set the hidden state outright, whatever state the buttons were in
  // before.
  for (const auto& button : {_leftButton, _rightButton}) {
    button->Clicked.Subscribe(this, &UIBattlePassRewardsWidget::ScrollToCurrent);
    Fade(button->GetComponent<CanvasGroup>(), false, 0);
  }
  _battlePassCollectAllButton->ClickedAsync.PassTo(this, TakeAllRewardsClicked);
}

UIBattlePassRewardsWidget::Contents UIBattlePassRewardsWidget::Present() {
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  return {pass.id, pass.level, pass.purchased, Localisation::Language()};
}

void UIBattlePassRewardsWidget::UpdateView() {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  if (!SeasonOfPlayer()) return;
  // This comes before the early return below, so the button also follows the profile while the
  // widget is inactive or a level is being bought. A single waiting reward doesn't bring it up.
  SetVisible(_battlePassCollectAllButton, BattlePassOps::GetAvailableRewardsCount(*profile, *config) > 1);
  if (!IsActiveAndEnabled() || _purchase.IsBusy()) return;  // The level that is being bought is shown already.
  // Equal contents keep the columns and the scroll position's target; after BeginAnew the level is
  // -1, which differs from the player's, and the track is built again.
  if (_contents == Present()) return _levels.Refresh();
  _contents = Present();
  _levels.Show(static_cast<int>(profile->battlePass->blocks.size()) + 1,
               BattlePassOps::GetFirstRewardOrCurrentLevelIndex(*profile, *config));
}

void UIBattlePassRewardsWidget::UpdateScrollButtonsState() {
  // The level is -1 until the track has been built, so there is nothing to point at yet.
  if (_contents.level < 0) return;
  const int current = _contents.level - 1;
  for (const auto& text : {_leftButtonText, _rightButtonText}) SetText(text, _contents.level);
  Fade(_leftButton->GetComponent<CanvasGroup>(), _levels.IsBefore(current), _arrowFadeTime);
  Fade(_rightButton->GetComponent<CanvasGroup>(), _levels.IsBehind(current), _arrowFadeTime);
}

// Runs on each frame for both arrows, so the interactable flag also serves as the target: once it
// matches, a running fade is left alone instead of being restarted. A change of direction kills
// the old tween first, or two would pull at the same alpha.
void UIBattlePassRewardsWidget::Fade(Ref<CanvasGroup> button, bool isShown, float seconds) {
  if (seconds > 0 && button->IsInteractable() == isShown) return;
  button->SetInteractable(isShown);
  button->SetBlocksPointers(isShown);
  Tween::KillAll(button);
  if (seconds > 0)
    FadeTo(button, isShown ? 1 : 0, seconds).BindTo(button);
  else
    button->SetAlpha(isShown ? 1 : 0);
}

void UIBattlePassRewardsWidget::ScrollToCurrent() { ScrollRewardsToElement(_contents.level - 1); }

Task<> UIBattlePassRewardsWidget::OnBuyClicked() {
  const auto refill = GlobalServices::Get<ICurrencyRefillService>();
  // Only the pass, its level and the season's activity count. Buying the premium pass or changing
  // the language meanwhile doesn't call off the purchase.
  const Premise isNextLevel([before = Present()] {
    const auto now = Present();
    return now.passId == before.passId && now.level == before.level &&
           BattlePassOps::IsActive(*MetaServer::Config(), now.passId);
  });
  const auto result = co_await refill->CheckAndRefill(CurrencyId::Tokens, LevelUpCost(), true, isNextLevel.UntilOver());
  if (!isNextLevel.Holds()) co_return;
  // With enough tokens at hand the window asks for confirmation first, and its popup leads to
  // BuyLevelAsync. After a refill the level is bought without that question.
  if (result == CurrencyCheckResult::Enough) LevelPurchaseAsked.Raise();
  if (result == CurrencyCheckResult::EnoughRefilled) co_await BuyLevelAsync();
}

Task<> UIBattlePassRewardsWidget::BuyLevelAsync() {
  const auto config = MetaServer::Config();
  if (!BattlePassOps::IsActive(*config, MetaServer::Profile()->battlePass.OrEmpty().id)) co_return;
  // A second call during a purchase gets no turn and buys nothing. The turn ends with this if
  // statement, before UpdateView below, which would otherwise return early as busy.
  if (auto turn = _purchase.TryEnter()) {
    // Read before the wait, so that analytics gets the price at the time of the request.
    const int cost = LevelUpCost();
    ShowBoughtLevel();
    const auto isBought = co_await AwaitAnswer([] { return MetaServer::BuyBattlePassLevel(1); },
                                               SomethingWentWrongSeverity::BuyBattlePassLevelFailed);
    if (isBought) {
      ZellAnalytics::ItemSpent({.id = "Tokens", .amount = cost, .type = ItemSpendItemType::currency},
                               NonItemGainType::BattlePassLvl);
      Sound::PlayOneShot(_levelUpSoundPath);
    } else {
      // Takes back the step made by ShowBoughtLevel, so that UpdateView redraws the columns at the
      // old level.
      --_contents.level;
    }
  }
  UpdateView();
}

// The player sees the next level at once. If it can't be bought, the track steps back.
void UIBattlePassRewardsWidget::ShowBoughtLevel() {
  // Must be matched by the decrement in BuyLevelAsync when the purchase fails.
  ++_contents.level;
  _levels.ForEach([this](int index, UIBattlepassProgressItem& item) {
    // The last argument is true just for the column now reached: going from level 4 to 5, index 4
    // gets Show(5, 5, true). The restart column is passed over.
    if (index < std::ssize(MetaServer::Profile()->battlePass.OrEmpty().blocks))
      item.Show(index + 1, _contents.level, index + 1 == _contents.level);
  });
}

}  // namespace game::battle_pass
