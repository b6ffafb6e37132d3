#include "features/team_hub/modes/battle_mode_rules_popup.h"

#include <string>

#include "framework/assets/asset_references.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/events/contest_match_provider.h"

namespace game::team_hub {
namespace {

const LoggerOf<WhatIfModeRuleView> s_log;

// The modifiers that change anything, flags first.
std::vector<launch::ModifierAsset> RulesOf(const launch::ModeAndAssets& mode) {
  std::vector<launch::ModifierAsset> rules;
  const auto add = [&](const auto& assets, auto key) {
    if (const auto asset = assets.find(key); asset != assets.end())
      rules.push_back(asset->second);
    else
      s_log.Warning("There isn't modifierAsset for modifier key={0}", key);
  };
  for (const auto& flag : mode.modifiers.FlagModifiers)
    if (flag.Enabled) add(mode.flagModifierAssets, flag.Key);
  for (const auto& number : mode.modifiers.NumericModifiers)
    if (number.Addend != 0 || number.Multiplier != 1) add(mode.numericModifierAssets, number.Key);
  return rules;
}

}  // namespace

void BattleModeRulesPopup::Visit(Fields& fields) {
  fields("_animationEvents", _animationEvents, ".");
  fields("_uiBackButton", _uiBackButton);
  fields("_uiBackgroundButton", _uiBackgroundButton);
  fields("_controlledFeatures", _controlledFeatures);
}

void BattleModeRulesPopup::OnWake() {
  for (const auto& button : {_uiBackButton, _uiBackgroundButton})
    button->ClickedAsync.Subscribe(this, &BattleModeRulesPopup::Hide);
  _animationEvents->onHidden.Subscribe(this, &BattleModeRulesPopup::Deactivate);
}

Task<> BattleModeRulesPopup::Show() {
  GetGameObject()->SetActive(true);
  for (const auto& element : _controlledFeatures) element->UpdateView();
  co_await NextFrame(DestroyToken());
  co_await _animationEvents->Show(false);
}

void RuleItem::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_text", _text);
}

Task<> RuleItem::Show(launch::ModifierAsset rule, CancellationToken token) {
  _text->SetText(Translate(rule.Locale));
  _icon->SetEnabled(false);
  _iconRef = AssetReferenceSpriteAdapter(rule.IconRef.Address(), AssetReferenceLifeTimeScope::Meta);
  const auto icon = co_await _iconRef.LoadAsync();
  if (token.IsCancelled()) co_return;
  _icon->SetSprite(icon);
  _icon->SetEnabled(icon != nullptr);
}

void WhatIfModeRuleView::Visit(Fields& fields) {
  fields("_modeUnavailable", _modeUnavailable);
  fields("_modeAvailable", _modeAvailable);
  fields("_itemPool", _itemPool);
  fields("_scrollRect", _scrollRect);
}

Task<> WhatIfModeRuleView::ListRules(CancellationToken token) {
  _itemPool->ReleaseAllActive();
  _scrollRect->SetVerticalNormalizedPosition(1);
  const auto contest = GlobalServices::Get<protomodel::events::IContestMatchProvider>()->TryFindReadyToPlayContest(
      protomodel::events::ContestMode::WhatIf);
  SetVisible(_modeUnavailable, !contest);
  SetActiveFast(_modeAvailable, contest != nullptr);
  if (!contest) co_return;
  const std::string preset = contest->presetId;
  if (preset.find_first_not_of(" \t\r\n") == std::string::npos) {
    s_log.Warning("The contest {0} presetId is empty", contest->id);
    co_return;
  }

  const auto mode = co_await GlobalServices::Get<launch::IBattleModifiersConfig>()->GetModeAndAssets(preset);
  if (token.IsCancelled()) co_return;
  for (const auto& rule : RulesOf(mode)) _itemPool->GetOrCreate()->Show(rule, token).Forget();
}

}  // namespace game::team_hub
