// The strip of cards from which the player recruits, with one sub-panel for each tier.
#pragma once

#include <vector>

#include "platform/lockstep/frame.h"
#include "platform/ui/rect_transform.h"

namespace game {
class InputAction;
class UIHotkeyHint;
struct TierButtonStateChanged;
}  // namespace game

namespace game::widgets {
struct LocalBattle;
}

namespace game::hud {

class UIRecruitSquadButton;
class UISquadInfoBattleTooltip;
class UITierUpDoubleTapButton;

// While its tier is locked, the tier-up button stands before its cards, which are narrower then.
class UITierSubpanel final : public UIBehaviour {
 public:
  void Init(const widgets::LocalBattle& battle, int tier, bool anyCardsInTier);
  void AddSquad(Ref<UIRecruitSquadButton> button) { _squadButtons.push_back(button); }
  void ClearAllSquads();
  int RecalculateSize();  // places the buttons, and returns the width
  void SetHint(InputAction* action);

  const std::vector<Ref<UIRecruitSquadButton>>& SquadButtons() const { return _squadButtons; }
  Ref<UITierUpDoubleTapButton> TierUpButton() const { return _tierUpButton; }
  bool IsTierUnlocked() const;
  int GetSpanSize() const { return _tier == 1 || IsTierUnlocked() ? _squadButtonSize : _squadButtonSizeLocked; }
  int TierButtonSize() const { return IsTierUnlocked() ? 0 : _panelLeftPaddingWhenLocked; }

  void Visit(Fields& fields) override;

 private:
  int _squadButtonSize = 100;
  int _squadButtonSizeLocked = 50;
  int _tierPanelHeight = 110;
  int _panelLeftPaddingWhenLocked = 50;
  Ref<UITierUpDoubleTapButton> _tierUpButton;
  Ref<GameObject> _background;
  Ref<UIHotkeyHint> _hotkeyHint;

  std::vector<Ref<UIRecruitSquadButton>> _squadButtons;
  int _tier = 0;
};

class UIRecruitmentPanel final : public Component {
 public:
  const std::vector<Ref<UITierSubpanel>>& GetTierSubpanels() const { return _tiers; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnUpdated(lockstep::Session& game);
  void Build(const widgets::LocalBattle& battle);
  void OnTierButtonStateChanged(const TierButtonStateChanged& /*event*/) { RecalculatePanelElementsPosition(); }
  void RecalculatePanelElementsPosition();

  Ref<UIRecruitSquadButton> _squadTemplate;
  std::vector<Ref<UITierSubpanel>> _tiers;
  Ref<UISquadInfoBattleTooltip> _info;
  int _leftXOffset = 50;
  int _spanBetweenTiers = 70;  // before a locked tier
  int _gap = 0;                // after every tier that has anything to show

  lockstep::PlayerRef _player;  // for whom it is built
};

}  // namespace game::hud
