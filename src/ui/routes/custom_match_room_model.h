#pragma once

#include <cstdint>
#include <string>

#include "platform/core/object.h"
#include "protomodel/requests/requests.proto.h"

namespace game {

// The custom room that the player is in, for the screens that invite friends to it. It is a global service.
class CustomMatchRoomModel final : public Object {
 public:
  CustomMatchRoomModel() = default;

  bool IsModelEmpty() const { return RoomId.empty(); }
  void Reset() { RoomId.clear(); }

  std::string RoomId;
  protomodel::requests::BattleMode Mode{};
  std::int32_t AvailableSlots = 0;
};

}  // namespace game
