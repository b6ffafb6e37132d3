/*
 * Builds the player's recruitment cards and lays them out in a row, tier by tier. Each battle
 * update compares the player with the one the panel was built for and rebuilds it on a change,
 * then updates the tier-up buttons. Whether a tier is unlocked is read from its tier-up button,
 * and that decides the widths and offsets, so a change of such a button lays the row out again.
 */
#include "battle/hud/recruitment_panel.h"

#include "battle/hud/hud_helpers.h"
#include "battle/hud/recruit_squad_button.h"
#include "battle/hud/tier_up_button.h"
#include "framework/scene/view_extensions.h"
#include "platform/scene/template.h"
#include "simulation/model/runtime_player.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_data.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

using simulation::RecruitConfig;

// The squads of the player's deck that his recruiter knows, the cheapest first.
std::vector<const RecruitConfig*> RecruitsOf(const LocalBattle& battle, const simulation::Recruiter& recruiter) {
  std::vector<const RecruitConfig*> recruits;
  // Leaves out skills and cards the recruiter has no config for.
  for (const auto& card : battle.Setup()->cards)
    if (const auto* const config = battle.frame.Resolve(recruiter.recruits).Find(card.idHash); config && !card.isSkill)
      recruits.push_back(battle.frame.Find(*config));
  std::ranges::sort(recruits, {}, [](const RecruitConfig* config) {
    // The hash settles equal prices, since the sort itself doesn't keep their order. Price and
    // hash pairs (100, 9), (50, 12) and (100, 7) come out as 12, 7, 9.
    return std::pair(config->info.price.supply, config->info.idHashcode.value);
  });
  return recruits;
}

void PlaceAt(RectTransform& rect, int x) {
  rect.SetAnchoredPosition({static_cast<float>(x), rect.AnchoredPosition().y});
}

}  // namespace

void UITierSubpanel::Visit(Fields& fields) {
  fields("_squadButtonSize", _squadButtonSize);
  fields("_squadButtonSizeLocked", _squadButtonSizeLocked);
  fields("_tierPanelHeight", _tierPanelHeight);
  fields("_panelLeftPaddingWhenLocked", _panelLeftPaddingWhenLocked);
  fields("_tierUpButton", _tierUpButton);
  fields("_background", _background);
  fields("_hotkeyHint", _hotkeyHint, "");
}

void UITierSubpanel::Init(const LocalBattle& battle, int tier, bool anyCardsInTier) {
  _tier = tier;
  _tierUpButton->Init(battle, tier, anyCardsInTier);
}

void UITierSubpanel::ClearAllSquads() {
  // The list is emptied before the objects are destroyed, and buttons that are already gone are
  // skipped.
  for (const auto& button : std::exchange(_squadButtons, {}))
    if (button) Destroy(button->GetGameObject());
}

bool UITierSubpanel::IsTierUnlocked() const { return _tierUpButton->CurrentState() == BattleButtonState::Unlocked; }

int UITierSubpanel::RecalculateSize() {
  // With the default sizes, a locked second tier with three cards takes 50 + 3 * 50 = 200, and 3 *
  // 100 = 300 once unlocked. An unlocked tier without cards comes to 0 and hides its background.
  int width = TierButtonSize();
  for (const auto& button : _squadButtons) {
    const auto rect = button->GetComponent<RectTransform>();
    PlaceAt(*rect, width);
    rect->SetSize(Axis::Horizontal, static_cast<float>(GetSpanSize()));
    width += GetSpanSize();
  }
  GetRect()->SetSizeDelta({static_cast<float>(width), static_cast<float>(_tierPanelHeight)});
  SetVisible(_background, width > 0);
  return width;
}

void UITierSubpanel::SetHint(InputAction* action) {
  if (_hotkeyHint) _hotkeyHint->SetHint(action);
}

void UIRecruitmentPanel::Visit(Fields& fields) {
  fields("_squadTemplate", _squadTemplate);
  fields("_tiers", _tiers);
  fields("_info", _info);
  fields("_leftXOffset", _leftXOffset);
  fields("_spanBetweenTiers", _spanBetweenTiers);
  fields("_gap", _gap);
}

void UIRecruitmentPanel::OnWake() {
  BattleEvents().updated.Subscribe(this, &UIRecruitmentPanel::OnUpdated);
  UIService::Subscribe<TierButtonStateChanged>(this, &UIRecruitmentPanel::OnTierButtonStateChanged);
  _info->SetActive(false);
  RecalculatePanelElementsPosition();
}

void UIRecruitmentPanel::OnUpdated(lockstep::Session& /*game*/) {
  const auto battle = LocalBattle::FindFought();
  if (!battle) return;
  // Build notes the player only once he has a recruiter, so until then each update tries again.
  if (battle->player != _player) Build(*battle);
  for (const auto& tier : _tiers) tier->TierUpButton()->UpdateInternal(*battle);
}

void UIRecruitmentPanel::Build(const LocalBattle& battle) {
  const auto* const recruiter = simulation::TryGetRecruiter(battle.frame, battle.player);
  if (!recruiter) return;
  _player = battle.player;
  for (const auto& tier : _tiers) tier->ClearAllSquads();
  for (const auto* const config : RecruitsOf(battle, *recruiter)) {
    // A tier that has no sub-panel makes at() throw; tier 0 does too, as it wraps round to a huge
    // index.
    const auto tier = _tiers.at(static_cast<std::size_t>(config->info.tier - 1));
    const auto& cardId = battle.frame.Find(config->info.descriptionAsset)->metaConnector.id;
    const auto button = Instantiate(_squadTemplate, tier->GetTransform());
    button->GetGameObject()->SetName(cardId);
    button->Init(battle, cardId, *config, _info);
    tier->AddSquad(button);
  }
  // Comes after the cards are added, because each tier is told whether it has any, and before the
  // layout, which asks the tier-up buttons for their state.
  for (int number = 1; const auto& tier : _tiers) tier->Init(battle, number++, !tier->SquadButtons().empty());
  RecalculatePanelElementsPosition();
}

void UIRecruitmentPanel::RecalculatePanelElementsPosition() {
  int x = _leftXOffset;
  for (const auto& tier : _tiers) {
    // With the defaults, an unlocked first tier with two cards stands at 50 and ends at 250; a
    // locked second tier then starts at 250 + 70 = 320. A tier of width 0 adds no gap.
    if (!tier->IsTierUnlocked()) x += _spanBetweenTiers;
    PlaceAt(*tier->GetRect(), x);
    if (const int width = tier->RecalculateSize(); width > 0) x += width + _gap;
  }
}

}  // namespace game::hud
