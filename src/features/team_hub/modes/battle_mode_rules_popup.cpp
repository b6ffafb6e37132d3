/*
 * Opens and closes the popup that explains the battle modes, and keeps a list of the current
 * what-if contest's modifiers up to date. The list view polls for a contest that can be played;
 * when its preset changes, it empties the pool of rows, loads the preset's modifiers and fills a
 * row for each one that has an effect. Each row then loads its own icon. One token runs through
 * all these steps and is tested after each load, so that a late result doesn't reach a disabled
 * view.
 */
#include "features/team_hub/modes/battle_mode_rules_popup.h"

#include <optional>

#include "framework/assets/asset_references.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/events/contest_match_provider.h"

namespace game::team_hub {
namespace {

using protomodel::events::ContestMode;
using protomodel::events::IContestMatchProvider;

const LoggerOf<WhatIfModeRuleView> s_log;

// Also bounds how long a change of contest goes unnoticed once the previous list has been loaded.
constexpr float kRefreshDelay = 0.5f;  // seconds

// The modifiers that change anything, flags first.
std::vector<Rule> RulesOf(const launch::ModeAndAssets& mode) {
  std::vector<Rule> rules;
  // Generic because it serves both asset maps. A modifier without an asset is logged and left out,
  // so the list can be shorter than the preset.
  const auto add = [&](const auto& assets, auto key) {
    if (const auto asset = assets.find(key); asset != assets.end())
      rules.push_back({Translate(asset->second.Locale), asset->second.IconRef});
    else
      s_log.Warning("There isn't modifierAsset for modifier key={0}", key);
  };
  for (const auto& flag : mode.modifiers.FlagModifiers)
    if (flag.Enabled) add(mode.flagModifierAssets, flag.Key);
  // Adding 0 and multiplying by 1 leave a number as it was. An addend of 0 with a multiplier of
  // 1.5 is listed, an addend of 0 with a multiplier of 1 is not.
  for (const auto& number : mode.modifiers.NumericModifiers)
    if (number.Addend != 0 || number.Multiplier != 1) add(mode.numericModifierAssets, number.Key);
  return rules;
}

// Empty for a preset that has no name.
std::string NameOf(const std::string& preset) {
  // A preset called X is looked up as BattleModifiers/MODE_X. Testing the term first keeps an
  // untranslated one from reaching the label.
  const auto term = Format("BattleModifiers/MODE_{0}", preset);
  return HasTranslation(term) ? Translate(term) : "";
}

}  // namespace

void BattleModeRulesPopup::Visit(Fields& fields) {
  fields("_animationEvents", _animationEvents, ".");
  fields("_uiBackButton", _uiBackButton);
  fields("_uiBackgroundButton", _uiBackgroundButton);
  fields("_controlledFeatures", _controlledFeatures);
}

// The buttons only start the closing animation. The object is switched off when the animation
// raises onHidden, so IsActive stays true until then.
void BattleModeRulesPopup::OnWake() {
  for (const auto& button : {_uiBackButton, _uiBackgroundButton})
    button->ClickedAsync.Subscribe(this, &BattleModeRulesPopup::Hide);
  _animationEvents->onHidden.Subscribe(this, &BattleModeRulesPopup::Deactivate);
}

Task<> BattleModeRulesPopup::Show() {
  GetGameObject()->SetActive(true);
  for (const auto& element : _controlledFeatures) element->UpdateView();
  // One frame passes between activation and the animation. The token ends the wait if the popup is
  // destroyed meanwhile.
  co_await NextFrame(DestroyToken());
  co_await _animationEvents->Show(false);
}

void RuleItem::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_text", _text);
}

Task<> RuleItem::Show(Rule rule, CancellationToken token) {
  _text->SetText(rule.text);
  // A row from the pool may still carry the sprite of its previous rule, so the image stays off
  // until the new one has come. The text doesn't wait for it.
  _icon->SetEnabled(false);
  // Held in a member and not in a local, because the image uses the sprite long after this
  // coroutine has ended.
  _iconRef = AssetReferenceSpriteAdapter(rule.icon.Address(), AssetReferenceLifeTimeScope::Meta);
  const auto icon = co_await _iconRef.LoadAsync();
  if (token.IsCancelled()) co_return;
  _icon->SetSprite(icon);
  _icon->SetEnabled(icon != nullptr);
}

void WhatIfModeRuleView::Visit(Fields& fields) {
  fields("_name", _name);
  fields("_modeUnavailable", _modeUnavailable);
  fields("_modeAvailable", _modeAvailable);
  fields("_itemPool", _itemPool);
  fields("_scrollRect", _scrollRect);
}

// The next contest may begin while the player looks.
Task<> WhatIfModeRuleView::ListRules(CancellationToken token) {
  const auto contests = GlobalServices::Get<IContestMatchProvider>();
  // An empty optional differs from every string, so the first pass updates the view even if no
  // contest can be played. Later passes act only on a changed preset. The loop has no exit of its
  // own and ends through the token.
  for (std::optional<std::string> shown;;) {
    const auto contest = contests->TryFindReadyToPlayContest(ContestMode::WhatIf);
    const std::string preset = contest ? std::string(contest->presetId) : "";
    if (shown != preset) {
      shown = preset;
      SetVisible(_modeUnavailable, !contest);
      SetActiveFast(_modeAvailable, contest != nullptr);
      if (contest && IsBlank(preset)) s_log.Warning("The contest {0} presetId is empty", contest->id);
      // Awaited, so the next poll starts only after this preset has been dealt with, and two lists
      // aren't filled at once.
      co_await ListRulesOf(preset, token);
    }
    co_await DelaySeconds(kRefreshDelay, token);
  }
}

// Clears before it loads, so the old rules are gone while the new ones are on their way. Without a
// contest the preset is blank and the work ends with an empty list.
Task<> WhatIfModeRuleView::ListRulesOf(std::string preset, CancellationToken token) {
  _itemPool->ReleaseAllActive();
  _scrollRect->SetVerticalNormalizedPosition(1);
  _name->SetText(NameOf(preset));
  if (IsBlank(preset)) co_return;
  const auto mode = co_await GlobalServices::Get<launch::IBattleModifiersConfig>()->GetModeAndAssets(preset);
  if (token.IsCancelled()) co_return;
  // The rows aren't awaited: their texts appear together, and each icon follows when it is ready.
  for (const auto& rule : RulesOf(mode)) _itemPool->GetOrCreate()->Show(rule, token).Forget();
}

}  // namespace game::team_hub
