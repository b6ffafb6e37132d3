#pragma once

#include "framework/scene/timer.h"
#include "platform/scene/component.h"
#include "ui/widgets/button.h"

namespace game::shop {

// Counts what the shop has for nothing, on the main menu's button.
class ShopMainScreenButtonNotificator final : public Component {
 public:
  void Visit(Fields& fields) override { fields("_notification", _notification); }

 protected:
  void OnEnable() override { Update(); }
  void OnFrame() override;

 private:
  void Update();

  Ref<UINumericNotificator> _notification;
  AutoRepeatingTimer _update{1};
};

}  // namespace game::shop
