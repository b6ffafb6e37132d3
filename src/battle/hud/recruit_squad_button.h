// A card of the recruitment panel. A click recruits its squad, or begins to choose where a parachuted one lands; a
// drag onto the map recruits it for that place. On a phone a first tap only explains the squad.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "battle/hud/selectable_button.h"
#include "battle/views/game_appearance.h"
#include "platform/lockstep/frame.h"
#include "platform/ui/pointer.h"

namespace game {
class Image;
class InputAction;
class Label;
class MetaUnitCardInfoBody;
class UIButton;
class UIHotkeyHint;
class UIObject;
}  // namespace game

namespace game::battle {
struct RecruitmentTargetingCancelledEvent;
struct RecruitmentTargetingConfirmedEvent;
}  // namespace game::battle

namespace game::simulation {
struct RecruitConfig;
struct SquadData;
}  // namespace game::simulation

namespace game::widgets {
class UIBattlePriceView;
struct LocalBattle;
}  // namespace game::widgets

namespace game::hud {

class UITooltipNotEnoughPlacement;

// Explains the selected card; all cards share one. It hides buttons, which a tap on it doesn't reach.
class UISquadInfoBattleTooltip final : public Component, public Implements<IPointerClickHandler> {
 public:
  void SetUp(const std::string& metaId);
  void SetActive(bool isActive);

  void OnPointerClick(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 private:
  Ref<MetaUnitCardInfoBody> _info;
};

class UIRecruitSquadDragButton final : public Component,
                                       public Implements<IBeginDragHandler, IDragHandler, IEndDragHandler> {
 public:
  void Init(int squadHash, lockstep::EntityRef creatorRef, bool isTargetingSquadSpawn);

  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;

 protected:
  void OnWake() override;

 private:
  void OnCancelled(const battle::RecruitmentTargetingCancelledEvent& /*event*/) { _pull = nullptr; }
  void RecruitAt(const Vector3& point) const;

  int _squadHash = 0;
  lockstep::EntityRef _creatorRef;
  bool _isTargetingSquadSpawn = false;
  std::shared_ptr<const void> _pull;  // while the card is pulled
};

class UIRecruitSquadButton final : public SelectableButton {
 public:
  void Init(const widgets::LocalBattle& battle, const std::string& metaDataId, const simulation::RecruitConfig& config,
            Ref<UISquadInfoBattleTooltip> info);
  void CancelTargeting();
  void SetInputHint(InputAction* action);

  const std::string& MetaDataId() const { return _metaDataId; }
  const std::vector<Ref<UIObject>>& UIObjects() const { return _nestedUIObjects; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void ShowSquad(const simulation::SquadData& squad);
  void SetElementIds(const simulation::SquadData& squad);

  bool IsUnlocked(const widgets::LocalBattle& battle) const;
  lockstep::FP Cooldown(const widgets::LocalBattle& battle) const;
  std::optional<views::BattleResource> Missing(const widgets::LocalBattle& battle) const;
  bool CanRecruit() const;
  void ShowCountdown(lockstep::FP cooldown);

  void OnClick();
  void Recruit();
  void StartTargeting();
  void Unselect() override;
  void ShowInfo();
  void ShowCardTooltip();
  void HideCardTooltip();

  void OnTargetingConfirmed(const battle::RecruitmentTargetingConfirmedEvent& event);
  void OnTargetingCancelled(const battle::RecruitmentTargetingCancelledEvent& /*event*/) { _isTargeting = false; }
  void OnMissClicked(const MissClicked& event) override;

  // The looks. Those for a selected button may be left out.
  Ref<GameObject> _availableNotSelected;
  Ref<GameObject> _availableSelected;
  Ref<GameObject> _availableTargeting;
  Ref<GameObject> _cooldownNotSelected;
  Ref<GameObject> _cooldownSelected;
  Ref<GameObject> _locked;

  Ref<UIButton> _infoButton;
  Ref<Image> _icon;
  Ref<Image> _cardType;
  Ref<Image> _rarityBorder;
  Ref<Label> _shortName;
  Ref<widgets::UIBattlePriceView> _priceTeampoints;
  Ref<widgets::UIBattlePriceView> _priceSupply;
  Ref<Label> _cooldownTimer;
  Ref<Image> _unlockTierProgress;
  Ref<UIObject> _uiObject;
  std::vector<Ref<UIObject>> _nestedUIObjects;
  Ref<UIHotkeyHint> _hotkeyHint;
  Ref<UIRecruitSquadDragButton> _dragButton;
  Ref<UITooltipNotEnoughPlacement> _tooltipNotEnough;
  Vector3 _tooltipOffset{0, 100, 0};
  bool _doubleClick = true;

  std::string _metaDataId;
  int _hash = 0;
  int _tier = 0;
  int _priceTeampointsValue = -1;
  int _priceSupplyValue = -1;
  bool _isTargetedSpawn = false;
  Ref<UISquadInfoBattleTooltip> _info;

  bool _isSelected = false;
  bool _isTargeting = false;
  int _lastUpdatedTimer = 0;
};

}  // namespace game::hud
