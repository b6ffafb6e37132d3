// The tooltips of the next tier and of the effects on a squad. Both follow the battle while they are shown.
#pragma once

#include <optional>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/tooltips/tooltip_models.h"
#include "ui/tooltips/tooltip_system.h"

namespace game {

class TierTooltipView final : public TooltipViewBase {
 public:
  void Setup(const TierTooltipValues& values);
  void SetActiveError(bool isActive) { _error->SetActive(isActive); }  // the player lacks the supply
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _title;
  Ref<Label> _supplyIncome;
  Ref<Label> _supplyIncomeIncrement;
  Ref<Label> _teamPoints;
  Ref<Label> _teamPointsIncrement;
  Ref<Label> _minCost;
  Ref<GameObject> _error;
  std::string _minCostTerm;
};

class TierTooltip final : public TooltipPresenterBase<TierTooltipView, TierTooltipModel> {
 public:
  using TooltipPresenterBase::TooltipPresenterBase;
  void LateTick() override;

 private:
  void SetData(const TierTooltipModel& model, const protomodel::config::Config* metaConfig) override;

  int _tier = 0;
};

// One effect's line.
class EffectView final : public Component {
 public:
  void Init(EffectModel effectModel);
  // Shows the line while its effect is active, and says whether it is. A hidden line couldn't do that by itself.
  bool Refresh();
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _image;
  Ref<Label> _title;
  Ref<Label> _timer;
  EffectModel _effectModel;
};

class EffectViewPool final : public BaseLocalPool<EffectView> {};

class UnitBuffsTooltipView final : public TooltipViewBase {
 public:
  void Init(const std::vector<EffectModel>& effectModels);
  bool Refresh();  // says whether any effect is active
  void Visit(Fields& fields) override;

 private:
  Ref<EffectViewPool> _effectViewPool;
  Ref<Transform> _content;
  std::vector<Ref<EffectView>> _effectViews;
};

// Closes all tooltips when the last effect has ended.
class UnitBuffsTooltip final : public TooltipPresenterBase<UnitBuffsTooltipView, UnitBuffsTooltipModel> {
 public:
  using TooltipPresenterBase::TooltipPresenterBase;
  void LateTick() override;

 private:
  void SetData(const UnitBuffsTooltipModel& model, const protomodel::config::Config* metaConfig) override;
};

}  // namespace game
