/*
 * Puts the shop's page together, scrolls it to the place that was asked for and reports visits.
 * Initialize comes first: it fills the groups, gives them to the scroll and marks the window as
 * fresh. OnBeforeShow scrolls only while that mark is set, and OnShow clears it, so being shown
 * again neither moves the page nor counts as a visit. Changes of the profile and refreshed offers
 * both end in UpdateButtons.
 */
#include "features/shop/shop_window.h"

#include "features/shop/special_offers.h"
#include "framework/assets/asset_references.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/core/enum_names.h"
#include "platform/storage/player_keys.h"
#include "platform/tasks/combine.h"
#include "platform/ui/layout.h"
#include "protomodel/player/profile.h"
#include "services/guidance/game_triggers.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/input/ui_input_actions.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

constexpr float kScrollSpeed = 2000;  // units a second

PlayerPrefsWrapBool HasVisitedShop() { return {KeyOfPlayer("ShopVisited"), false, nullptr, true}; }
PlayerPrefsWrapInt Visits() { return {KeyOfPlayer("shopVisitsSession"), 0, nullptr, true}; }

}  // namespace

void ShopBalance::Update(const ShopGroupsScroll& groups) {
  const bool isSold = groups.Has(_group);
  _button->SetInteractable(isSold);
  if (const auto element = GetComponent<UIObject>()) element->SetDisabledManually(!isSold);
  _plus->SetActive(isSold);
}

void ShopBalance::Visit(Fields& fields) {
  fields("_group", _group);
  fields("_button", _button, ".");
  fields("_plus", _plus);
}

bool ShopUIWindow::IsOpen() {
  const auto window = UIService::TryGetLoadedWindow<ShopUIWindow>();
  return window && window->IsUsedInState();
}

void ShopUIWindow::OnAwake() {
  for (const auto& balance : _balances) balance->Clicked.Subscribe(this, &ShopUIWindow::TopUp);
  _offersShopGroupView->OnShowOfferClick.PassTo(this, OnShowOfferClick);
  _subscriptions.push_back(_groupsScroll->GroupReached.Subscribe([](ShopGroup group) {
    if (group == ShopGroup::Bank || group == ShopGroup::Tokens) TrySendBankVisitAnalytics(NavigationType::tab);
  }));
  _subscriptions.push_back(_offersShopGroupView->OnOffersRefreshed.Subscribe([this] { UpdateButtons(); }));
}

Task<> ShopUIWindow::Initialize(ShopModel model, const IScrollInputAction* scrollAction) {
  _model = std::move(model);
  _scrollAction = scrollAction;
  _isFresh = true;
  // The groups are filled side by side, and all must be done before the buttons are updated, since
  // a group with nothing to show gets no button.
  co_await WhenAll(StartAll(_groupViews, [&](const auto& view) { return view->OnShow(_model); }));
  _groupsScroll->Init(_groupViews);
  UpdateButtons();
  _onProfile = FollowProfile(this, [this] { UpdateButtons(); });
}

void ShopUIWindow::UpdateButtons() {
  _groupsScroll->UpdateButtons();
  for (const auto& balance : _balances) balance->Update(*_groupsScroll);
}

// It is also shown again when what lay above it has gone; then it stays where it was.
Task<> ShopUIWindow::OnBeforeShow() {
  if (!_isFresh) co_return;
  Layout::RebuildMarked();  // The target has to have its place.
  ScrollToTarget();
}

Task<> ShopUIWindow::OnShow() {
  // Reads the mark and clears it in one step, so what follows runs once for each Initialize.
  if (!std::exchange(_isFresh, false)) co_return;
  Visits().SetValue(Visits() + 1);
  MetaServer::ModifyClientInfo([](auto& info) { ++info.shopVisitsTotal; });
  if (!HasVisitedShop()) {
    HasVisitedShop().SetValue(true);
    ZellAnalytics::EngagementEvent("firstShopVisit");
  }
  static const OfPlayer<bool> s_isReported;
  if (!std::exchange(*s_isReported, true)) ZellAnalytics::ShowWindow("shop", "", "uiWindow");
}

// The group that is wanted may have nothing to show.
void ShopUIWindow::ScrollToTarget() {
  // The start is the fallback if nothing below finds its place. The item comes first, then the
  // source, then the model's group: a source of "currency_x" leads to the bank as a click on an
  // icon, and one that names a group leads to that group.
  _groupsScroll->ScrollToStart();
  if (!_model.sourceItemId.empty() && _groupsScroll->ScrollToItem(_model.sourceItemId)) return;
  const bool isFromCurrency = Source().find("currency_") != std::string::npos;
  const auto named = ParseEnum<ShopGroup>(Source());
  if (isFromCurrency) _model.navigation = NavigationType::icon;
  ScrollToGroup(isFromCurrency ? ShopGroup::Bank : named.value_or(_model.group), true, _model.navigation);
}

void ShopUIWindow::ScrollToGroup(ShopGroup group, bool immediately, NavigationType navigation) {
  if (group == ShopGroup::Bank) TrySendBankVisitAnalytics(navigation);
  _groupsScroll->ScrollToGroup(group, immediately);
}

// Only the first call that finds the flag unset sends the event, so its navigation is the one
// recorded, whichever way the bank is reached later.
void ShopUIWindow::TrySendBankVisitAnalytics(NavigationType navigation) {
  static const OfPlayer<bool> s_isReported;
  if (!std::exchange(*s_isReported, true)) ZellAnalytics::ShowWindow("bank", "", "uiWindow", ToString(navigation));
}

void ShopUIWindow::OnUpdate() {
  // Scaling by the frame's time keeps the speed independent of the frame rate: an axis of 1 over
  // 0.02 seconds gives -40 units.
  if (_scrollAction && _scrollAction->IsActive())
    _groupsScroll->ScrollVertical(-GameTime::Delta() * _scrollAction->Axis().y * kScrollSpeed);
}

void ShopUIWindow::OnClose() {
  _onProfile.End();
  for (const auto& view : _groupViews) view->Unsubscribe();
  // The action belongs to others; without the pointer OnUpdate stops reading it.
  _scrollAction = nullptr;
  ReportButtonClick(UIElementId::WidgetShopScreen_BackBtn);
  AddressedUnloader::Instance().OnAssetsScopeEnd(AssetReferenceLifeTimeScope::Shop);
}

void ShopUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_groupsScroll", _groupsScroll);
  fields("_offersShopGroupView", _offersShopGroupView);
  fields("_groupViews", _groupViews);
  fields("_balances", _balances);
}

}  // namespace game::shop
