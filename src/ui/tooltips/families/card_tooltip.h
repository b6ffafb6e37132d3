// The tooltip of a unit's card.
#pragma once

#include <functional>
#include <vector>

#include "protomodel/cards/combat_parameters.h"
#include "simulation/model/entity_tag.h"
#include "ui/items/card_parts.h"
#include "ui/items/limited_card_group_view.h"
#include "ui/items/unit_figures.h"
#include "ui/tooltips/tooltip_models.h"
#include "ui/tooltips/tooltip_system.h"
#include "ui/widgets/button.h"

namespace game {

// Only displays what it is given: the presenter passes the card, its numbers, its marks and the
// event link through separate setters.
class CardTooltipView final : public TooltipViewBase {
 public:
  void SetCard(const std::string& id, const protomodel::cards::CardConfig& card);
  // Passes the whole set on to _figures, so which numbers appear and in what form is settled
  // there.
  void SetStatistics(const protomodel::cards::CombatValues& values) { _figures.Show(values); }
  // An absent chance is a different case from a chance of 0, which is why the type is optional.
  void SetMarks(std::optional<double> chance, bool isNotFound);
  // With an action the card can be won in an event, and the button leads there.
  void SetLimited(bool isLimited, const std::function<void()>& onButtonClick);

  void Visit(Fields& fields) override;

 private:
  void SetTags(simulation::EntityTag tags);

  Ref<Label> _title;
  Ref<Label> _description;
  Ref<Label> _callSign;
  Ref<TierNumberView> _tier;
  Ref<Image> _cardType;
  Ref<GameObject> _conquerorMarker;
  std::vector<Ref<Label>> _tags;
  UnitFigures _figures;
  Ref<Label> _chance;
  Ref<Label> _notFound;
  Ref<LimitedCardGroupView> _limitedGroup;
  Ref<UIButton> _onLimitedButtonClick;
  // Kept as a member so that the subscription to the button's click can outlast the call that
  // makes it.
  Subscription _onLimitedClick;
};

class CardTooltip final : public TooltipPresenterBase<CardTooltipView, CardTooltipModel> {
 public:
  using TooltipPresenterBase::TooltipPresenterBase;

  // Fetches the unit's numbers first.
  Task<bool> TryShow(std::shared_ptr<ITooltipModel> model, ConfigPtr metaConfig, Vector3 position,
                     CancellationToken token) override;

 private:
  // Dereferences metaConfig without a check, so the base must call this with a loaded config. The
  // model is handed on as plain CardTooltipValues.
  void SetData(const CardTooltipModel& model, const protomodel::config::Config* metaConfig) override {
    Show(model, *metaConfig);
  }
  void Show(const CardTooltipValues& request, const protomodel::config::Config& config);
};

}  // namespace game
