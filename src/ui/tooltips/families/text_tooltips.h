// The tooltips that show whatever texts they are given.
#pragma once

#include <functional>
#include <optional>

#include "platform/tasks/latest_load.h"
#include "platform/ui/label.h"
#include "ui/tooltips/tooltip_models.h"
#include "ui/tooltips/tooltip_system.h"
#include "ui/widgets/button.h"

namespace game {

// A title, a description, and buttons that lead to details where there are any.
class TooltipWithItemsPreview : public TooltipViewBase {
 public:
  void Initialize() override;
  void Visit(Fields& fields) override;

 protected:
  void SetTexts(const std::string& title, const std::optional<Color>& titleColor, const std::string& description);
  // Without a width, the one recorded by Initialize is restored.
  void SetContainerWidth(std::optional<float> width);
  // An empty callback hides both buttons, so a tooltip without details shows none.
  void SetItemsPreviewCallback(const std::function<void()>& callback);

 private:
  Ref<Label> _title;
  Ref<Label> _description;
  Ref<UIButton> _infoButton;
  Ref<UIButton> _detailsButton;  // may be the same
  Color _defaultTitleColor;
  float _defaultContainerWidth = 0;
  // Holds one entry when both fields name the same button, two when they differ, and none without
  // a callback.
  std::vector<Subscription> _onDetails;
};

// Adds a chance, a requirement and a warning to the shared parts, each hidden when it has nothing
// to say.
class SimpleTooltipView final : public TooltipWithItemsPreview {
 public:
  void Setup(const SimpleTooltipValues& values);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _chance;
  Ref<Label> _requiredLabel;
  Ref<Label> _warnLabel;
  Ref<GameObject> _divider;
};

class SimpleTooltip final : public PassingTooltipPresenter<SimpleTooltipView, SimpleTooltipModel> {
  using PassingTooltipPresenter::PassingTooltipPresenter;
};

// Differs from the simple view by a label that is switched on by a flag; the label's text isn't
// set here.
class BattlePassTooltipView final : public TooltipWithItemsPreview {
 public:
  void Setup(const BattlePassTooltipValues& values);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _needBattlePassText;
};

class BattlePassTooltip final : public PassingTooltipPresenter<BattlePassTooltipView, BattlePassTooltipModel> {
  using PassingTooltipPresenter::PassingTooltipPresenter;
};

// As wide as its text, which wraps from a certain width on.
class OneLineFlexibleTooltipView final : public TooltipViewBase {
 public:
  void Initialize() override;
  void Setup(const OneLineFlexibleTooltipValues& values);
  void Visit(Fields& fields) override;

 protected:
  // A fit that is still waiting for its frame must not resize a view that has been disabled since.
  void OnDisable() override { _layoutPass.Cancel(); }

 private:
  // Leaves the width to the text up to maxWidth and fixes it there beyond that.
  Task<> FitWidth(float maxWidth, CancellationToken token);

  Ref<ContentSizeFitter> _fitter;
  Ref<Label> _text;
  // Used when the values bring no limit of their own. Visit can replace the 300 with a bound
  // value.
  float _maxContainerWidth = 300;
  HorizontalAlignment _textAlignment = HorizontalAlignment::Center;
  // Recorded by Initialize and used again for each text that has no colour of its own.
  Color _defaultTextColor;
  // Supplies the token for each fit, so that Setup can start one and OnDisable can cancel it.
  LatestLoad _layoutPass;
};

class OneLineFlexibleTooltip final
    : public PassingTooltipPresenter<OneLineFlexibleTooltipView, OneLineFlexibleTooltipModel> {
  using PassingTooltipPresenter::PassingTooltipPresenter;
};

}  // namespace game
