#pragma once

#include <vector>

#include "features/shop/shop_groups_scroll.h"
#include "ui/guidance/need_value_source.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game {
class IScrollInputAction;
}

namespace game::shop {

class SpecialOffersShopGroupView;

// A balance in the shop's header. While the shop sells more of it, there is a plus that leads there.
class ShopBalance final : public Component {
 public:
  Event<ShopGroup> Clicked;

  void Update(const ShopGroupsScroll& groups);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &ShopBalance::Click); }

 private:
  void Click() { Clicked.Raise(_group); }

  ShopGroup _group{};
  Ref<UIButton> _button;
  Ref<GameObject> _plus;
};

// One long page: the groups of goods below one another, and buttons that scroll to them.
class ShopUIWindow final : public LightUIWindow<ShopUIWindow>,
                           public Implements<IUIWindowInputSwitchTab, INeedValueSource> {
 public:
  Event<const OfferWrappedData&> OnShowOfferClick;

  static bool IsOpen();  // whatever lies above it

  // Fills all groups, before the window is shown.
  Task<> Initialize(ShopModel model, const IScrollInputAction* scrollAction);
  void ScrollToGroup(ShopGroup group, bool immediately, NavigationType navigation);
  ShopGroup CurrentShopGroupSelected() const { return _groupsScroll->CurrentGroup(); }

  int NeedValue() const override { return static_cast<int>(CurrentShopGroupSelected()); }

  void SwitchTab() override { _groupsScroll->ScrollToNextGroup(); }
  bool OpenPreviousWindow() const override { return false; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  Task<> OnShow() override;
  void OnClose() override;
  void OnUpdate() override;

 private:
  void UpdateButtons();
  void ScrollToTarget();
  void TopUp(ShopGroup group) { ScrollToGroup(group, false, NavigationType::icon); }
  static void TrySendBankVisitAnalytics(NavigationType navigation);

  Ref<ShopGroupsScroll> _groupsScroll;
  Ref<SpecialOffersShopGroupView> _offersShopGroupView;
  std::vector<Ref<ShopGroupView>> _groupViews;  // from the top to the bottom
  std::vector<Ref<ShopBalance>> _balances;

  ShopModel _model;
  bool _isFresh = false;  // the model has asked for a place that hasn't been shown yet
  const IScrollInputAction* _scrollAction = nullptr;
  std::vector<Subscription> _subscriptions;
  Subscription _onProfile;
};

}  // namespace game::shop
