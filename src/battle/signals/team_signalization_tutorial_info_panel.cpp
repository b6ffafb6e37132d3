/*
 * Marks the tutorial as shown when it opens, and lets the first back click advance the animation
 * before the next one reaches the base panel.
 */
#include "battle/signals/team_signalization_tutorial_info_panel.h"

#include <utility>

#include "platform/animation/animator.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"

namespace game::signals {
namespace {

constexpr auto kTeamSignalizationInfoShownKey = "TutorialShown_TeamSignalization";

}  // namespace

bool TeamSignalizationTutorialInfoPanel::WasTutorialShown() {
  return PlayerPrefs::HasKey(KeyOfPlayer(kTeamSignalizationInfoShownKey));
}

void TeamSignalizationTutorialInfoPanel::Visit(Fields& fields) {
  TutorialInfoPanelBase::Visit(fields);
  fields("_animator", _animator);
}

Task<> TeamSignalizationTutorialInfoPanel::OnShow() {
  // Written on opening, so a player who leaves midway counts as having seen it. WasTutorialShown
  // tests for the key alone, not for its value.
  PlayerPrefs::SetInt(KeyOfPlayer(kTeamSignalizationInfoShownKey), 1);
  return TutorialInfoPanelBase::OnShow();
}

void TeamSignalizationTutorialInfoPanel::OnBackClick() {
  // The exchange returns the former value: false on the first click, true on later ones.
  if (std::exchange(_firstTooltipShownTriggered, true))
    TutorialInfoPanelBase::OnBackClick();
  else
    _animator->SetTrigger("FirstTooltipShown");
}

}  // namespace game::signals
