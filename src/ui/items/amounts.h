// Labels that follow what the player has.
#pragma once

#include <cstdint>
#include <string>

#include "ui/widgets/button.h"

namespace game {

// Tickets for ranked matches: the free ones, and beside them those that were bought.
class RankedMatchTicketsCurrencyWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Refresh();
  void OnClick();

  Ref<Label> _freeTicketsAmount;
  Ref<Label> _premTicketsAmount;
  Ref<UIButton> _button;
  std::string _premTicketFormat = "+{0}";
  Subscription _onProfile;
};

// The shards of one general or unit.
class UIShardsItem final : public Component {
 public:
  enum class ShardType : std::uint8_t { General, Unit };

  void Initialize(std::string id);
  std::int64_t GetAmount() const;  // 0 for one that the player lacks

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void Refresh();

  ShardType _type = ShardType::General;
  std::string _itemId;
  Ref<Label> _textAmount;
  Subscription _onProfile;
};

}  // namespace game
