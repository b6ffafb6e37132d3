#pragma once

#include "ui/guidance/tutorial_info_panel_base.h"

namespace game {
class Animator;
}

namespace game::signals {

// Explains team signals in two steps, once for each player.
class TeamSignalizationTutorialInfoPanel final : public TutorialInfoPanelBase {
 public:
  static bool WasTutorialShown();
  void Visit(Fields& fields) override;

 protected:
  Task<> OnShow() override;
  void OnBackClick() override;

 private:
  Ref<Animator> _animator;
  bool _firstTooltipShownTriggered = false;
};

}  // namespace game::signals
