/*
 * Carries the button for one tier from locked through available or unaffordable to in progress and
 * unlocked. UpdateInternal works out the state from the battle every few ticks: StateFor chooses
 * it, ChangeState records and announces it, and ShowState switches the looks. Clicks change the
 * state at once, ahead of the battle, and two deadlines in ticks keep the updates from undoing
 * that before the command can take effect. Init has to come before the updates, since it sets the
 * tier that they ask about.
 */
#include "battle/hud/tier_up_button.h"

#include "battle/hud/hud_helpers.h"
#include "battle/hud/tier_upgrade.h"
#include "battle/views/sim_helpers.h"
#include "battle/widgets/battle_price_view.h"
#include "framework/scene/view_extensions.h"
#include "platform/audio/sound.h"
#include "platform/ui/pending_click.h"
#include "simulation/buildings/building_data.h"
#include "simulation/economy/economy_data.h"
#include "simulation/economy/resource_system.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/tooltips/families/battle_tooltips.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

using enum BattleButtonState;

constexpr int kTicksToAnswer = 40;  // a command that has had no effect by then was refused

std::optional<TierTooltipValues> Describe(const LocalBattle& battle, int tier) {
  const auto* const upgrade = UpgradeTo(battle, tier);
  const auto* const tiers = upgrade ? battle.frame.Find(battle.Setup()->tierData) : nullptr;
  // UpgradeTo gives null below tier 2, so the reads of "tier - 1" further down stay within the
  // list: tier 2 uses entries 1 and 0. Only the upper end needs a check of its own.
  if (!tiers || tier > std::ssize(tiers->data)) return std::nullopt;
  using simulation::NumericModifierKey;
  const auto& mode = battle.frame.Setup<simulation::RuntimeConfig>().GlobalBattleModifiers;
  const auto incomeOf = [&](int number) {
    const auto income = tiers->data[static_cast<std::size_t>(number - 1)].supplyPerSecond;
    return mode.ApplyModifier(NumericModifierKey::SupplyIncomeModifier, income).ToInt();
  };
  const auto armyOf = [&](int number) {
    const lockstep::FP army = tiers->data[static_cast<std::size_t>(number - 1)].teamPoints;
    return mode.ApplyModifier(NumericModifierKey::TeampointsMaxModifier, army).ToInt();
  };
  // Incomes and army sizes become whole numbers before they are subtracted, so an increment is
  // exactly the difference between the two tiers' whole figures. The cost given is the upgrade's
  // end price, while the error compares the supply with the price of this moment.
  return TierTooltipValues{
      .Tier = tier,
      .SupplyIncome = incomeOf(tier),
      .SupplyIncomeIncrement = incomeOf(tier) - incomeOf(tier - 1),
      .TeamPoints = armyOf(tier),
      .TeamPointsIncrement = armyOf(tier) - armyOf(tier - 1),
      .MinCost = upgrade->endPrice,
      .ErrorActive = !simulation::HasSupply(battle.frame, battle.player, PriceOfTier(battle, tier))};
}

// The first tick at which a command is no longer waited for. One sent at tick 1000 is believed
// through tick 1039. Without a battle the 0 means that nothing is awaited.
int AnswerDeadline() {
  const auto battle = LocalBattle::Find();
  return battle ? battle->frame.Number() + kTicksToAnswer : 0;
}

}  // namespace

void TierUpButtonState::Visit(Fields& fields) {
  fields("button", button, "");
  fields("cancelButton", cancelButton, "");
  fields("price", price, "");
  fields("progress", progress, "");
}

void UITierUpDoubleTapButton::Visit(Fields& fields) {
  // The names must keep the order of BattleButtonState, because ShowState finds a look by its
  // position alone.
  constexpr std::array kStateNames{"_available",  "_availableSelected",  "_unavailable", "_unavailableSelected",
                                   "_inProgress", "_inProgressSelected", "_locked",      "_unlocked"};
  for (std::size_t i = 0; i < _states.size(); ++i) fields(kStateNames[i], _states[i], "");
  fields("_uiObject", _uiObject, ".");
  fields("_lockedObjects", _lockedObjects);
  fields("_generalProgressBar", _generalProgressBar, "");
  fields("_tierTooltip", _tierTooltip, "");
  fields("_updateFrequencyInFrames", _updateFrequencyInFrames);
  fields("_doubleClick", _doubleClick);
  fields("_tooltipOffset", _tooltipOffset);
  fields("_tierUnlockedSound", _tierUnlockedSound);
}

void UITierUpDoubleTapButton::OnWake() {
  using Self = UITierUpDoubleTapButton;
  SelectableButton::OnWake();
  for (const auto& state : _states) {
    // Subscribed before the check below, so a look that has a cancel button but no main one still
    // works.
    if (state && state->cancelButton) state->cancelButton->Clicked.Subscribe(this, &Self::Cancel);
    if (!state || !state->button) continue;
    state->button->Clicked.Subscribe(this, &Self::OnClick);
    state->button->PointerEntered.Subscribe(this, &Self::ShowStandaloneTooltip);
    state->button->PointerExited.Subscribe(this, &Self::HideStandaloneTooltip);
  }
  // Adds a condition to the visibility that the UI object is asked for: an unlocked tier comes out
  // as hidden even when it is asked to show.
  _uiObject->VisibilityOverriddenFunc = [this](bool isVisible) { return isVisible && _currentState != Unlocked; };
}

void UITierUpDoubleTapButton::Init(const LocalBattle& battle, int tier, bool anyCardsInTier) {
  _tier = tier;
  _anyCardsInTier = anyCardsInTier;
  // Set directly and not through ChangeState, so starting over raises no event and plays no sound.
  // The look therefore has to be refreshed by hand below.
  _currentState = Locked;
  _updates = {};
  NameAfterTier(*_uiObject, tier);
  if (const auto values = Describe(battle, tier); values && _tierTooltip) _tierTooltip->Setup(*values);
  ShowState();
  UpdateInternal(battle);
}

void UITierUpDoubleTapButton::UpdateInternal(const LocalBattle& battle) {
  // Unlocked is final until the next Init, so the updates stop there. StateFor dereferences the
  // player's state without a check, which is why a missing one has to end the update here.
  if (_currentState == Unlocked || !_updates.IsDue(battle.frame, _updateFrequencyInFrames) || !battle.State()) return;
  if (HasPendingClick(*GetGameObject())) return;  // Another state's button wouldn't get the click.
  // Read again at each update because the price changes with time, and stored before the state is
  // chosen because StateFor compares the supply with it.
  _cost = PriceOfTier(battle, _tier);
  for (const auto& state : _states)
    if (state && state->price) state->price->Set(views::BattleResource::Supply, _cost);
  ChangeState(StateFor(battle));
  if (IsInProgress()) ShowProgress(ProgressToTier(battle, _tier));
}

bool UITierUpDoubleTapButton::IsSelected() const {
  return _currentState == AvailableSelected || _currentState == UnavailableSelected ||
         _currentState == InProgressSelected;
}

bool UITierUpDoubleTapButton::IsInProgress() const {
  return _currentState == InProgress || _currentState == InProgressSelected;
}

// For the button of tier 3, a player at tier 3 gives Unlocked and one at tier 1 gives Locked. Only
// at tier 2 do the upgrade, the deadlines and the supply matter. Where a state has a selected
// variant, the present selection is carried over, so an update doesn't drop the player's first
// tap.
BattleButtonState UITierUpDoubleTapButton::StateFor(const LocalBattle& battle) const {
  const auto& player = *battle.State();
  if (player.tier >= _tier) return Unlocked;
  if (player.tier + 1 < _tier) return Locked;
  const int tick = battle.frame.Number();
  // The battle's own flag decides, except while an order from this button is awaited. After an
  // upgrade sent at tick 1000, ticks up to 1039 show progress even if none is reported; from 1040
  // a refused order falls back to the supply check. A cancel works the other way round: a running
  // upgrade is ignored until its deadline.
  if (player.tierUpgrading ? tick >= _cancelExpectedUntil : tick < _upgradeExpectedUntil)
    return IsSelected() ? InProgressSelected : InProgress;
  if (simulation::HasSupply(battle.frame, battle.player, _cost)) return IsSelected() ? AvailableSelected : Available;
  return IsSelected() ? UnavailableSelected : Unavailable;
}

void UITierUpDoubleTapButton::ChangeState(BattleButtonState state) {
  if (state == _currentState) return;
  if (state == Unlocked) {
    // Looks at the old state, so it has to precede the assignment below. A tier that Init's first
    // update finds already unlocked comes from Locked and stays silent.
    if (IsInProgress()) Sound::PlayOneShot(_tierUnlockedSound);
    // Keeps the first time noted for a tier if this point is reached again.
    BattleAnalytics::BattleStats().tierUnlockTime.try_emplace(
        _tier, views::SimRunnerExtensions::GetTimeInBattleInSeconds(lockstep::SessionRunner::Default()));
  }
  _currentState = state;
  if (IsSelected()) AnnounceSelected(this);
  ShowState();
  UIService::RaiseNew<TierButtonStateChanged>([&](auto& event) {
    event.sender = this;
    event.state = state;
  });
}

void UITierUpDoubleTapButton::ShowState() {
  // Counts from 1 like the states, so the first look belongs to state 1. A state whose look is
  // null simply shows none.
  for (int number = 1; const auto& look : _states) SetVisible(look, number++ == static_cast<int>(_currentState));
  // These also show while the tier can be bought or is too dear, not just while it is locked.
  for (const auto& object : _lockedObjects)
    SetVisible(object, _anyCardsInTier && !IsInProgress() && _currentState != Unlocked);
  if (_tierTooltip) {
    SetVisible(_tierTooltip, IsSelected());
    _tierTooltip->SetActiveError(_currentState == UnavailableSelected);
  }
  // Outside an upgrade the bars are emptied here. During one they are left alone, because
  // UpdateInternal fills them.
  if (!IsInProgress()) ShowProgress(0);
  if (_currentState == Unlocked) SetVisible(this, false);
}

void UITierUpDoubleTapButton::ShowProgress(float progress) {
  for (const auto& state : _states)
    if (state && state->progress) widgets::SetFill(state->progress, progress);
  if (!_generalProgressBar) return;
  // Both bounds are strict: the shared bar is hidden at 0 and again from 0.99 on, while the bars
  // of the single states are filled at any value.
  SetVisible(_generalProgressBar, _anyCardsInTier && 0 < progress && progress < kLastShownTierProgress);
  widgets::SetFill(_generalProgressBar, progress);
}

void UITierUpDoubleTapButton::OnClick() {
  // Without "_doubleClick" the unavailable and in-progress cases ask for the state they are
  // already in, which ChangeState ignores. The default takes back the selection on a second tap
  // that has nothing to buy, and does nothing when locked.
  switch (_currentState) {
    case Available: return _doubleClick ? ChangeState(AvailableSelected) : Upgrade();
    case AvailableSelected: return Upgrade();
    case Unavailable: return ChangeState(_doubleClick ? UnavailableSelected : Unavailable);
    case InProgress: return ChangeState(_doubleClick ? InProgressSelected : InProgress);
    default: return Unselect();
  }
}

void UITierUpDoubleTapButton::Upgrade() {
  Execute(input::UpgradeEconomyInputCommand());
  SendButtonNeed(_uiObject->Id());
  _upgradeExpectedUntil = AnswerDeadline();
  // Drops the wait for an earlier cancel. Otherwise, after a cancel at tick 1000 and a new upgrade
  // at 1010, the running upgrade would be ignored until 1040.
  _cancelExpectedUntil = 0;
  ChangeState(InProgress);
  HideHoverTooltips();
}

void UITierUpDoubleTapButton::Cancel() {
  Execute(input::CancelUpgradeEconomyInputCommand());
  _cancelExpectedUntil = AnswerDeadline();
  _upgradeExpectedUntil = 0;
  // Shown whatever the supply is; the next update that is due corrects it to Unavailable if the
  // supply falls short.
  ChangeState(Available);
}

void UITierUpDoubleTapButton::Unselect() {
  // Each selected state follows its plain one.
  if (IsSelected()) ChangeState(static_cast<BattleButtonState>(static_cast<int>(_currentState) - 1));
}

void UITierUpDoubleTapButton::ShowStandaloneTooltip() {
  // The values are worked out anew for each hover, so the supply error fits the moment. A tier
  // without an upgrade, such as the first, yields none and gets no tooltip.
  const auto battle = LocalBattle::Find();
  const auto values = battle ? Describe(*battle, _tier) : std::nullopt;
  if (!values || IsInProgress() || !StandaloneInputController::IsEnabled()) return;
  ShowTooltip<TierTooltip, TierTooltipModel>(TooltipCause::Hover, TooltipPosition(*this, _tooltipOffset),
                                             [&](TierTooltipValues& model) { model = *values; });
}

void UITierUpDoubleTapButton::HideStandaloneTooltip() { HideHoverTooltips(); }

}  // namespace game::hud
