#pragma once

#include <array>
#include <vector>

#include "ui/windows/light_window.h"

namespace game::lobby {

// Asks what the player's trouble is about, and opens the support's form for that in the browser.
class SupportMessageUIWindow final : public LightUIWindow<SupportMessageUIWindow> {
 public:
  void Visit(Fields& fields) override;

 protected:
  Task<> OnShow() override;
  void OnBeforeHide() override { _clicks.clear(); }

 private:
  std::array<Ref<UIButton>, 7> _buttons;  // one for each topic
  std::vector<Subscription> _clicks;
};

}  // namespace game::lobby
