// Amounts of currencies.
#pragma once

#include <string>
#include <vector>

#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/common/common.proto.h"

namespace game {

struct FakeCurrencyChanged;

// The player's amount of one currency.
class UICurrency final : public Component {
 public:
  protomodel::common::CurrencyId CurrencyId() const { return _currency; }
  std::int64_t GetAmount();  // shows it too; 0 before there is a profile
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnFakeCurrencyChanged(const FakeCurrencyChanged& event);

  protomodel::common::CurrencyId _currency{};
  Ref<Label> _textAmount;
  Subscription _onProfile;
};

// A price or a reward, with the currency's icon and colour.
class UICurrencyItem final : public Component {
 public:
  void Set(protomodel::common::CurrencyId currency, double value);
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override { Set(_currency, _value); }

 private:
  protomodel::common::CurrencyId _currency{};
  Ref<Image> _iconAmount;
  Ref<Label> _textAmount;
  std::string _format;  // with "{0}" for the number; if empty, the number alone
  double _value = 0;
};

// While there are draws, contracts look like tickets and the tickets for skins are shown too.
class DrawFeatureCurrencySwitcher final : public Component {
 public:
  void ShowDrawCurrency(bool show);
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;

 private:
  Ref<GameObject> _cosmeticTickets;
  std::vector<Ref<Image>> _contractsImage;
  Ref<Sprite> _oldContractsSprite;
  Ref<Sprite> _drawFeatureUnitTicketsSprite;
};

}  // namespace game
