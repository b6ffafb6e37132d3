// The player's appearance to others: avatar, frame and nickname.
#pragma once

#include <string_view>

#include "meta/rules/messages.h"
#include "protomodel/rpc/rpc.proto.h"

namespace protomodel::customization {
struct AppearanceCollection;
}

namespace game {

// A collection holds the player's avatars, or the player's frames.
class Customizations {
 public:
  using AppearanceCollection = protomodel::customization::AppearanceCollection;

  // Does nothing when the player already owns the customization.
  static void AddNewCustomization(std::string_view id, AppearanceCollection& appearances);
  static protomodel::rpc::ChangeCustomizationResult ChangeCustomization(std::string_view id,
                                                                        AppearanceCollection& appearances);
  static void SetRandomCustomization(AppearanceCollection& appearances);
  static void MarkCustomizationAsOld(std::string_view id, AppearanceCollection& appearances);
};

class NicknameChanger {
 public:
  // The name without white space, control characters and letters that can't be seen.
  static std::string VisibleLetters(std::string_view name);

  // Keeps the visible letters of the name. The first changes are free; the others cost Tokens.
  static protomodel::rpc::ChangeNicknameResponse::Result ChangeNickname(std::string_view newNickname, Profile& profile,
                                                                        const Config& config);
};

}  // namespace game
