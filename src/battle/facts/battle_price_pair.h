#pragma once

#include "battle/views/sim_helpers.h"
#include "platform/ui/label.h"

namespace game::facts {

// A price in one of the battle's resources. It may take another colour while the player can't pay it.
class UiBattlePricePair final : public Component {
 public:
  using ResourceType = views::PriceResource;

  void UpdateValues(ResourceType resourceType, int costAmount, bool hideNegativeValues);
  bool HaveEnoughResources() const { return views::SimPlayerDataHelper::HasEnoughResources(_amount, _resourceType); }
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override { UpdateColor(); }

 private:
  void UpdateColor();

  Ref<Label> _text;
  bool _updateColors = false;
  Color _enoughColor;
  Color _notEnoughColor;
  ResourceType _resourceType = ResourceType::UNDEFINED;
  int _amount = 0;
};

}  // namespace game::facts
