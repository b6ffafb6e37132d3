// One squad of the troops list. A tap selects it, and a second one brings it into view.
#pragma once

#include "battle/contracts/squad_item.h"
#include "platform/scene/component.h"
#include "platform/ui/pointer.h"
#include "ui/guidance/id_updater.h"

namespace game {
class CanvasGroup;
class Image;
class Label;
class UIButton;
class UIHotkeyHint;
struct Finger;
}  // namespace game

namespace game::lockstep {
class Frame;
}

namespace game::plates {
class CarrierLoadCounter;
class UIBuffEffectIconSlotPool;
class UIHealthBar;
class UIRankPanel;
class UIShieldShortName;
class UISquadEffectStatusUpdater;
class UISquadReloadBar;
}  // namespace game::plates

namespace game::hud {

class HoverHint;
class UISquadItem;
class UISquadItemBattleStatus;

// A double tap always follows the single tap of its first touch. Another finger's touch between the two makes them
// single ones, and so does an order by the right button.
class DoubleTapHandler final : public Component, public Implements<IPointerClickHandler> {
 public:
  Event<> SingleTap;
  Event<> DoubleTap;

  void OnPointerClick(PointerEvent& event) override;

 protected:
  void OnWake() override;

 private:
  void OnFingerUp(Finger& finger);
  void OnMousePress(PointerButton button);

  static constexpr float kDoubleTapThreshold = 0.4f;  // seconds

  std::optional<double> _lastTapTime;
};

// Names an item after the tier of its squad.
class UISquadItemUIObjectIdUpdater final : public BaseDynamicUIObjectIdUpdater<UISquadItem> {
 public:
  void UpdateObjectId(const UISquadItem& item) override;
};

class UISquadItem final : public Component, public Implements<battle::ISquadItem> {
 public:
  void Set(Ref<views::SquadView> squadView, int siblingIndex, Ref<plates::UIBuffEffectIconSlotPool> effectIcons);
  void OnRelease();  // the squad is gone: the item fades, and selects nobody

  Ref<views::SquadView> Squad() const override { return _squadView; }
  int SiblingIndex() const override { return _siblingIndex; }
  void SetSiblingIndex(int index) { _siblingIndex = index; }
  UIElementId ElementId() const override { return _idUpdater->Id(); }
  void SetHint(InputAction* action) override;

  void OnSingleTap();
  void OnDoubleTap() override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void ShowCard();
  void ShowSkillIcon();
  void ShowReload() const;
  void ShowEffectsTooltip();
  std::optional<bool> IsSkillAvailable(const lockstep::Frame& frame) const;

  Ref<Image> _icon;
  Ref<Image> _cardType;
  Ref<plates::UIHealthBar> _healthBar;
  Ref<plates::UISquadReloadBar> _reloadBar;
  Ref<plates::UIRankPanel> _rank;
  Ref<plates::UIShieldShortName> _name;
  Ref<plates::UISquadEffectStatusUpdater> _skillStatus;
  Ref<UIButton> _skillEffectsInfoButton;
  Ref<plates::CarrierLoadCounter> _carrierLoadCounter;
  Ref<Label> _level;
  Ref<UISquadItemBattleStatus> _status;
  Ref<CanvasGroup> _canvasGroup;
  Ref<GameObject> _selected;
  Ref<GameObject> _unselected;
  Ref<UISquadItemUIObjectIdUpdater> _idUpdater;
  Ref<DoubleTapHandler> _doubleTapHandler;
  Ref<UIHotkeyHint> _hotkeyHint;
  Ref<HoverHint> _hoverHint;
  Ref<Image> _unitSkillAvailability;
  Color _availableColor;
  Color _cooldownColor;

  Ref<views::SquadView> _squadView;
  int _siblingIndex = 0;
  bool _reloadBarVisible = false;
};

}  // namespace game::hud
