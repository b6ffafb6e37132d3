/*
 * Shows one tier of the economy as a button and lets the player start or cancel its upgrade. In
 * every frame one state is worked out from the local battle, and it decides which pictures, prices
 * and bars are on show. The clicks only send commands, so the picture changes when the battle
 * does. Init has to set the tier, because a button left at tier 0 counts as unlocked and hides
 * itself.
 */
#include "battle/hud/plain_tier_up_button.h"

#include "battle/hud/hud_helpers.h"
#include "battle/hud/tier_upgrade.h"
#include "battle/widgets/battle_price_view.h"
#include "framework/scene/view_extensions.h"
#include "services/guidance/tutorial_controller.h"
#include "simulation/economy/resource_system.h"
#include "simulation/scenario/need.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_object.h"

namespace game::hud {

void UITierUpButton::Visit(Fields& fields) {
  fields("_uiObject", _uiObject, ".");
  fields("_upgradeButton", _upgradeButton);
  fields("_cancelButton", _cancelButton);
  fields("_available", _available);
  fields("_unavailable", _unavailable);
  fields("_locked", _locked);
  fields("_cancel", _cancel);
  fields("_lockedObjects", _lockedObjects);
  fields("_price", _price);
  fields("_progress", _progress);
  fields("_generalProgressBar", _generalProgressBar);
}

void UITierUpButton::Init(int tier) {
  _tier = tier;
  SetVisible(this, true);
  NameAfterTier(*_uiObject, tier);
}

void UITierUpButton::OnWake() {
  _upgradeButton->Clicked.Subscribe(this, &UITierUpButton::Upgrade);
  _cancelButton->Clicked.Subscribe(this, &UITierUpButton::Cancel);
}

void UITierUpButton::OnEnable() {
  _cancelButton->SetInteractable(TutorialController::IsCompleted(simulation::TutorialId::FirstBattle, true));
}

UITierUpButton::State UITierUpButton::GetState() const {
  if (_tier < 1) return State::Unlocked;
  const auto battle = LocalBattle::Find();
  const auto* const player = battle ? battle->State() : nullptr;
  // With the player at tier 1, a button for tier 3 is locked (1 + 1 < 3), one for tier 2 goes on
  // to the checks below, and one for tier 1 is done. Without a battle or a player's state it is
  // locked too.
  if (!player || player->tier + 1 < _tier) return State::Locked;
  if (player->tier >= _tier) return State::Unlocked;
  // Progress is asked before the price, or an upgrade under way would turn unavailable, and lose
  // its cancel objects, when the supply runs low.
  if (GetProgress() > 0) return State::Unlocking;
  return simulation::HasSupply(battle->frame, battle->player, PriceOfTier(*battle, _tier)) ? State::Available
                                                                                           : State::Unavailable;
}

float UITierUpButton::GetProgress() const {
  const auto battle = LocalBattle::Find();
  return battle ? ProgressToTier(*battle, _tier) : 0;
}

void UITierUpButton::OnFrame() {
  using enum State;
  const auto state = GetState();
  // Nothing in this method shows the button again; that takes another Init.
  if (state == Unlocked) return SetVisible(this, false);
  SetVisible(_available, state == Available || state == Unlocking);
  SetVisible(_unavailable, state == Unavailable);
  SetVisible(_locked, state == Locked);
  for (const auto& object : _lockedObjects) SetVisible(object, state != Unlocking);
  for (const auto& object : _cancel) SetVisible(object, state == Unlocking);

  const auto battle = LocalBattle::Find();
  for (const auto& price : _price) {
    SetVisible(price, state == Available || state == Unavailable);
    if (battle) price->Set(views::BattleResource::Supply, PriceOfTier(*battle, _tier));
  }
  const float progress = GetProgress();
  widgets::SetFill(_progress, progress);
  widgets::SetFill(_generalProgressBar, progress);
  // Near the end the general bar goes before the upgrade is complete, while _progress is still
  // being filled.
  SetVisible(_generalProgressBar, state == Unlocking && progress < kLastShownTierProgress);
}

void UITierUpButton::Upgrade() {
  Execute(input::UpgradeEconomyInputCommand());
  SendButtonNeed(_uiObject->Id());
}

void UITierUpButton::Cancel() { Execute(input::CancelUpgradeEconomyInputCommand()); }

}  // namespace game::hud
