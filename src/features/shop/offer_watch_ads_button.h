#pragma once

#include <memory>
#include <string>

#include "platform/tasks/one_at_a_time.h"
#include "ui/widgets/button.h"

namespace protomodel::shop {
struct Offer;
}

namespace game::shop {

// Pays for an offer with ads, one a click. The backend counts them, and sends the goods by mail after the last.
class OfferWatchAdsButton final : public Component {
 public:
  Event<> OfferRefused;  // It is over.

  void Initialize(std::shared_ptr<const protomodel::shop::Offer> offer, std::string subOfferId);
  bool IsWatching() const { return _watch.IsBusy(); }  // until the ad has counted
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void Refresh();
  Task<> WatchAds();

  Ref<GameObject> _adsNotAvailableState;
  Ref<GameObject> _adsAvailableState;
  Ref<Label> _counter;
  Ref<UIButton> _button;
  std::shared_ptr<const protomodel::shop::Offer> _offer;
  std::string _subOfferId;
  OneAtATime _watch;
};

}  // namespace game::shop
