/*
 * Works out how far the player is within the current level and shows it, on the experience bar and
 * on the main menu's button. LevelProgress::OfPlayer turns the pass's running total into points
 * since the level began, and both views draw from that. The bar remembers the progress it showed
 * last and animates the difference, while the button is simply redrawn whenever the profile
 * changes. A player without a known season is a normal case that each of them has to get through.
 */
#include "features/battle_pass/battle_pass_progress.h"

#include <algorithm>
#include <cmath>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/player_numbers.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"

namespace game::battle_pass {
namespace {

const LoggerOf<BattlePassMainMenuButton> s_log;

}  // namespace

// Builds a localisation key with the family in capitals: "winter" gives "Battlepass/WINTER". Only
// the letters a to z change, by their distance of 32 in ASCII; digits and other characters pass
// through.
std::string NameTermOf(const protomodel::battlepass::BattlePassConfig& season) {
  std::string term = "Battlepass/";
  for (const char c : std::string_view(season.family)) term += c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
  return term;
}

// Gives null when there is no config for the player's pass, so callers check before they read it.
std::shared_ptr<const protomodel::battlepass::BattlePassConfig> SeasonOfPlayer() {
  return BattlePassOps::GetConfig(*MetaServer::Config(), MetaServer::Profile()->battlePass.OrEmpty().id);
}

// 30 of 120 points give 0.25. The clamp keeps the bar full when points exceed the need, and empty
// when they are below zero.
float LevelProgress::Part() const {
  return IsLast() ? 1 : std::clamp(static_cast<float>(points) / static_cast<float>(needed), 0.f, 1.f);
}

// The first level begins at 0, whatever its block says.
LevelProgress LevelProgress::OfPlayer() {
  // Blocks hold totals for the whole season, so the level's own start is subtracted from both
  // numbers. At level 3 with 260 points, where block 3 says 200 and block 4 says 350, the result
  // is 60 of 150. At the last level, or without a season, only the level is filled in.
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  const auto season = SeasonOfPlayer();
  if (!season || pass.level >= std::ssize(season->blocks)) return {.level = pass.level};
  const int begin = pass.level >= 2 ? season->blocks.Get(pass.level).OrEmpty().points : 0;
  return {pass.level, pass.points - begin, season->blocks.Get(pass.level + 1).OrEmpty().points - begin};
}

void BattlePassExperienceSlider::Visit(Fields& fields) {
  fields("_fakeExpSlider", _fakeExpSlider);
  fields("_expSlider", _expSlider);
  fields("_currentExpText", _currentExpText);
  fields("_blink", _blink);
  fields("_timeToFillSlider", _timeToFillSlider);
}

void BattlePassExperienceSlider::ShowTexts(const LevelProgress& progress) {
  _currentExpText->SetText(progress.IsLast() ? Translate("Battlepass/MAX_LEVEL")
                                             : Format("{0} / {1}", progress.points, progress.needed));
}

// Shows the change since the last call. Unchanged progress returns early and lets a running
// animation finish, unless the caller wants it immediately.
void BattlePassExperienceSlider::UpdateExperience(bool immediately) {
  const auto progress = LevelProgress::OfPlayer();
  const auto before = std::exchange(_shown, progress);
  if (before == progress && !immediately) return;
  // This also stops the sequence of an earlier call, which carries the bar as its tag. The bar
  // stays where it was, and the new animation starts from there.
  Tween::KillAll(_expSlider);
  const float part = progress.Part();
  // A level lower than before, as after a restart of the pass, and the last level are set without
  // animation.
  if (immediately || progress.level < before.level || progress.IsLast()) {
    ShowTexts(progress);
    _fakeExpSlider->SetFillAmount(part);
    _expSlider->SetFillAmount(part);
    return;
  }
  // Changes of up to 2% of the bar are too small for a blink.
  if (std::abs(part - _expSlider->FillAmount()) > 0.02f) {
    Tween::KillAll(_blink);
    _blink->SetAlpha(1);
    FadeTo(_blink, 0, 0.6f).BindTo(_blink);
  }
  // The number follows the bar's animation.
  const auto count = [text = _currentExpText](std::int64_t points, int needed) {
    text->SetText(FormatForPlayer("{0:N0} / {1}", points, needed));
  };
  // The time grows with the distance, so the bar moves at an even speed: from 0.25 to 1 takes
  // three quarters of _timeToFillSlider. The text is worked back from the bar, so half of 150
  // reads 75.
  const auto fill = [this, count](float from, float to, int needed) {
    return FillTo(_expSlider, to, std::abs(to - from) * _timeToFillSlider).OnUpdate([bar = _expSlider, count, needed] {
      count(std::lround(bar->FillAmount() * static_cast<float>(needed)), needed);
    });
  };
  Sequence run;
  // The bar first fills up by the old level's need, drops to 0 and then fills to the new part.
  // Several levels gained at once still give a single such round. The second bar jumps ahead to
  // each goal.
  if (progress.level > before.level) {
    _fakeExpSlider->SetFillAmount(1);
    run.Append(fill(_expSlider->FillAmount(), 1, before.needed));
    run.AppendCallback([fake = _fakeExpSlider, bar = _expSlider, part] {
      fake->SetFillAmount(part);
      bar->SetFillAmount(0);
    });
    run.Append(fill(0, part, progress.needed));
  } else {
    _fakeExpSlider->SetFillAmount(part);
    run.Append(fill(_expSlider->FillAmount(), part, progress.needed));
  }
  // Ends on the exact numbers, since those worked back from the fill are rounded.
  run.AppendCallback([count, progress] { count(progress.points, progress.needed); });
  run.SetTag(_expSlider).BindTo(_expSlider);
}

void BattlePassLevelElementController::Visit(Fields& fields) {
  fields("_indexText", _indexText);
  fields("_normalState", _normalState);
  fields("_premiumState", _premiumState);
}

// Both states are set each time, so exactly one is active even when the element is reused.
void BattlePassLevelElementController::Show(int level, bool isPremium) {
  SetText(_indexText, level);
  _normalState->SetActive(!isPremium);
  _premiumState->SetActive(isPremium);
}

void BattlePassMainMenuButton::Visit(Fields& fields) {
  fields("_battlePassLevelText", _battlePassLevelText);
  fields("_premiumState", _premiumState);
  fields("_expSlider", _expSlider);
  fields("_expText", _expText);
  fields("_prizes", _prizes);
}

void BattlePassMainMenuButton::OnWake() {
  _onProfile = FollowProfile(this, [this] { Refresh(); });
}

// A level that was reached and whose reward still waits fills the bar.
void BattlePassMainMenuButton::Refresh() {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  const auto& pass = profile->battlePass.OrEmpty();
  if (!SeasonOfPlayer()) {
    // Remembers the id that was reported, so repeated refreshes log the same missing pass once.
    if (std::exchange(_missingPass, pass.id) != pass.id) s_log.Error("BattlePass config is null");
    return GetGameObject()->SetActive(false);
  }

  // The badge adds up three kinds of waiting rewards: 2 from levels, 1 from daily quests and 3
  // from weekly ones show 6.
  _prizes->SetValue(BattlePassOps::GetAvailableRewardsCount(*profile, *config) +
                    profile->dailyQuestsSession.OrEmpty().GetReadyToTakeRewardCount(*profile, *config) +
                    BattlePassOps::GetCurrentNotClaimedWeeklyQuests(*profile, *config));
  const auto progress = LevelProgress::OfPlayer();
  _battlePassLevelText->SetText(TranslateWith("Battlepass/LEVEL", pass.level));
  SetVisible(_premiumState, pass.purchased);
  // An index of 3 at level 5 means that an earlier reward waits. This outranks the last level in
  // the text below, and the bar uses the same condition so that both agree.
  const bool isRewardWaiting = BattlePassOps::GetFirstRewardOrCurrentLevelIndex(*profile, *config) < pass.level;
  _expText->SetText(isRewardWaiting     ? Translate("Rewards/COLLECT")
                    : progress.IsLast() ? Translate("Battlepass/MAX_LEVEL")
                                        : Format("{0} / {1}", progress.points, progress.needed));
  _expSlider->SetFillAmount(isRewardWaiting ? 1 : progress.Part());
}

}  // namespace game::battle_pass
