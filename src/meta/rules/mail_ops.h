// Reading the parcels of the player's mailbox.
#pragma once

#include <string_view>

#include "meta/items/item.h"
#include "meta/rules/messages.h"
#include "protomodel/rpc/rpc.proto.h"

namespace protomodel::player::mail {
struct Parcel;
}

namespace game {

// Reading grants a parcel's items and moves it from the new parcels to the old ones.
class MailOps {
 public:
  struct Reading {
    protomodel::rpc::MarkMailAsReadResponse::Result result;
    Items items;
  };
  static Reading MarkAsRead(std::string_view id, Profile& profile, const Config& config);
  static Reading ProcessParcel(protomodel::player::mail::Parcel parcel, Profile& profile, const Config& config);
};

}  // namespace game
