#pragma once

#include <cstdint>
#include <vector>

#include "meta/server/operations/results.h"
#include "ui/routes/social.h"
#include "ui/windows/ui_window.h"

namespace game::friends {

// Says in one line how something between players went. The opener chooses which line:
//
//   co_await WarningPopup::Show(WarningPopupType::InviteSent);
class WarningPopup final : public UIWindow {
 public:
  static Task<> Show(WarningPopupType type);    // ends when it is open
  static Task<> ShowNotFound(Verdict verdict);  // of the search for a player
  static void SetupPopup(WarningPopupType type) { s_warningPopupType = type; }

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;

 private:
  enum class Color : std::uint8_t { Green, Red };
  struct Item {
    WarningPopupType type{};
    Color color{};
    Ref<GameObject> reference;
    void Visit(Fields& fields);
  };

  static inline auto s_warningPopupType = WarningPopupType::IDCopied;

  Ref<GameObject> _greenBackground;
  Ref<GameObject> _redBackground;
  std::vector<Item> _items;
  Ref<UIButton> _acceptButton;
};

}  // namespace game::friends
