// The event pass, which is sold in the store and opens the premium rewards of one sprint.
#pragma once

#include <string>

#include "features/events/window/active_events.h"
#include "platform/ui/label.h"
#include "ui/routes/purchases.h"
#include "ui/states/overlay_state.h"
#include "ui/widgets/button.h"

namespace game::events {

struct BuyEventPassButtonModel {
  bool HasEventPass = false;  // the sprint sells one
  bool IsEventPassPurchased = false;
  std::string Price;

  // Empty for an event that the player doesn't have.
  static BuyEventPassButtonModel Of(const std::string& eventId, const Profile& profile, const Config& config);
};

class BuyEventPassButtonView final : public Component {
 public:
  AsyncEvent<> Clicked;

  void Init(const BuyEventPassButtonModel& model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _buyButton->ClickedAsync.PassTo(this, Clicked); }

 private:
  Ref<Label> _priceText;
  Ref<UIButton> _buyButton;
  Ref<GameObject> _availableToPurchase;
  Ref<GameObject> _purchased;
};

// Remembers on this device up to which points the player has been offered the pass.
class PremiumEventPassBuyProposalSaver {
 public:
  static bool IsRewardWatched(const InGameEvent& event, int points);
  static void RewardWatched(const InGameEvent& event, int points);
};

class BuyEventPassPopupView final : public RawLightUIWindow<BuyEventPassPopupView> {
 public:
  AsyncEvent<> BuyClicked;

  void Init(const BuyEventPassButtonModel& model) { _buttonView->Init(model); }
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 private:
  void OnAwake() override;

  std::vector<Ref<UIButton>> _closeButtons;
  Ref<BuyEventPassButtonView> _buttonView;
};

struct BuyEventPassStatePayload {
  std::string EventId;
};

class BuyEventPassState final : public OverlayState<BuyEventPassPopupView, IStateController<BuyEventPassStatePayload>> {
 public:
  BuyEventPassState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IIAPPurchaser> iapPurchaser)
      : OverlayState(std::move(resolver)), _iapPurchaser(std::move(iapPurchaser)) {}

 private:
  Task<> Prepare(BuyEventPassStatePayload payload) override;
  Task<> Buy(std::string eventId);

  const std::shared_ptr<IIAPPurchaser> _iapPurchaser;
};

}  // namespace game::events
