// The player's rating with one nation, kept current while it is shown.
#pragma once

#include "platform/scene/component.h"
#include "protomodel/cards/common.proto.h"

namespace game {

class Label;

class UINationRatingWidget final : public Component {
 public:
  void UpdateDisplay();

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Ref<Label> _valueLabel;
  protomodel::cards::Nation _nation{};
  bool _updateOnEnable = true;
  Subscription _onProfile;
};

}  // namespace game
