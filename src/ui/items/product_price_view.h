#pragma once

#include <string>

#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace game {

// The price of a product in the store. Until the store has said so, the button can't be pressed.
class ProductPriceView final : public Component {
 public:
  void Show(std::string productId, int discount = 0);  // in percent; the price before it is shown too
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _onPrices.End(); }

 private:
  void Refresh();

  Ref<Label> _priceText;
  Ref<Label> _priceBeforeDiscount;  // may be left out
  Ref<GameObject> _priceLoading;
  Ref<UIButton> _button;
  std::string _productId;
  int _discount = 0;
  Subscription _onPrices;
};

}  // namespace game
