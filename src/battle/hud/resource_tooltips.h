// Tooltips that explain the counters of resources on a tap. At most one of them is open.
#pragma once

#include "battle/widgets/battle_frame.h"
#include "platform/scene/component.h"
#include "platform/ui/pointer.h"

namespace game {
class Label;
class RectTransform;
class SoundEmitter;
class UIObject;
struct MissClicked;
}  // namespace game

namespace game::plates {
class DebuffExplanationUIElement;
class TeamPointsLimitUIElement;
class TierIcon;
}  // namespace game::plates

namespace game::hud {

// Gains and the debuff are supply a second.
struct ResourceTooltipData {
  int resourcePointsGain = 0;
  int observationPostsGain = 0;
  int headquartersGain = 0;
  int totalSupplyIncome = 0;
  int tier = 0;
  int supplyDebuff = 0;
  int teamPointsLimit = 0;  // those in use
  int teamPointsLimitCurrentMax = 0;
  int teamPointsLimitMax = 0;  // at the highest tier
  int maxTier = 0;
};

// The template writes the texts that never change.
class ResourceTooltip : public Component {
 public:
  virtual void UpdateData(const ResourceTooltipData& /*data*/) {}
};

// The base for supply and ammunition: a total, and the part of it that the tier brings.
class IncomeTooltip : public ResourceTooltip {
 public:
  void UpdateData(const ResourceTooltipData& data) override;

  void Visit(Fields& fields) override;

 protected:
  std::string _positiveIncome;  // a term with {0}, as are the others

 private:
  std::string _totalIncomeLoc;
  std::string _economyTierSourceLoc;
  Ref<Label> _totalIncome;
  Ref<Label> _economyTierSource;
  Ref<Label> _economyTierSourceIncome;
  Ref<plates::TierIcon> _tierIcon;
};

class AmmoResourceTooltip final : public IncomeTooltip {};

class SupplyResourceTooltip final : public IncomeTooltip {
 public:
  void UpdateData(const ResourceTooltipData& data) override;

  void Visit(Fields& fields) override;

 private:
  void ShowGain(Ref<Label> label, int gain) const;

  std::string _troopsLimitLoc;
  std::string _negativeIncome;
  std::string _noDebuffLoc;
  Ref<Label> _resourcePointsSourceIncome;
  Ref<Label> _observationPostsSourceIncome;
  Ref<Label> _troopsLimit;
  Ref<Label> _troopsLimitIncome;
  Ref<plates::TeamPointsLimitUIElement> _teamPointsLimit;
};

class TeamPointsTooltip final : public ResourceTooltip {
 public:
  void UpdateData(const ResourceTooltipData& data) override;

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;

 private:
  std::string _currentTeamPointsLimitLoc;  // terms with {0} and {1}
  std::string _maxTeamPointsLimitLoc;
  Ref<Label> _currentTeamPointsLimit;
  Ref<Label> _maxTeamPointsLimit;
  Ref<plates::DebuffExplanationUIElement> _debuffExplanation;
};

// Opens its tooltip on a tap, until the next tap anywhere or until its time is up.
class TooltipActivator : public Component, public Implements<IPointerDownHandler> {
 public:
  void OnPointerDown(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  virtual ResourceTooltipData GetTooltipData(const widgets::LocalBattle& /*battle*/) const { return {}; }

  void OnWake() override;
  void OnFrame() override;

 private:
  void UpdateTooltipData();
  void HideTooltip();
  void OnMissClick(const MissClicked& event);

  int _secondsToHide = 10;
  Ref<ResourceTooltip> _tooltip;
  Ref<RectTransform> _parentRectTransform;  // a tap inside it is no tap beside the tooltip
  Ref<SoundEmitter> _audio;
  Ref<UIObject> _uiObject;

  widgets::EveryNthTick _updates;
  double _hideTime = 0;
  Subscription _action;
};

class AmmoTooltipActivator final : public TooltipActivator {
  ResourceTooltipData GetTooltipData(const widgets::LocalBattle& battle) const override;
};

class SupplyTooltipActivator final : public TooltipActivator {
  ResourceTooltipData GetTooltipData(const widgets::LocalBattle& battle) const override;
};

class TeamPointsTooltipActivator final : public TooltipActivator {
  ResourceTooltipData GetTooltipData(const widgets::LocalBattle& battle) const override;
};

}  // namespace game::hud
