// The shop's offer with shards of the unit that was most valuable in the battle.
#pragma once

#include <memory>
#include <string>

#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"

namespace protomodel::match {
struct MatchAllStatistics;
}
namespace protomodel::shop {
struct Offer;
}

namespace game {
class Image;
class Label;
class UIButton;
}  // namespace game

namespace game::game_over {

class MvpOfferProvider final : public Object {
 public:
  Event<> OfferChanged;

  MvpOfferProvider() = default;

  const std::string& MvpUnitId() const { return _mvpUnitId; }
  const std::shared_ptr<protomodel::shop::Offer>& MvpOffer() const { return _mvpOffer; }  // may be null
  int Discount() const;

  // Takes the first of the local player's offers that fits. A player without statistics changes nothing.
  void RefreshMvpOffer(const std::string& playerId, const protomodel::match::MatchAllStatistics& statistics);

 private:
  std::string _mvpUnitId;
  std::shared_ptr<protomodel::shop::Offer> _mvpOffer;
};

class MVPOfferView final : public Component {
 public:
  Event<> OnOfferClicked;

  void Refresh(bool isActive, const std::string& unitId, int discount);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<Label> _title;
  Ref<UIButton> _showButton;
  Ref<Image> _unitImage;
  Ref<GameObject> _discountPlate;
  Ref<Label> _discount;
  std::string _titleLocale;  // with a place for the unit's name; empty for the name alone
};

}  // namespace game::game_over
