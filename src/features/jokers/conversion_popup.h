// Tells the player what jokers have become by themselves.
#pragma once

#include <vector>

#include "protomodel/cards/joker.proto.h"
#include "ui/states/overlay_state.h"

namespace game::jokers {

struct JokerConversionPayload {
  protomodel::cards::JokerConversionType Type{};  // of all of them
  std::vector<protomodel::cards::JokerConversion> Conversions;
};

class IJokerConversionPopup : public Implements<IStateController<JokerConversionPayload>> {};

void RegisterConversionPopup(ContainerBuilder& builder);

}  // namespace game::jokers
