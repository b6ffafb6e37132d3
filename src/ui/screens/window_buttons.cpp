/*
 * Turns clicks and camera drags into calls on the window services. The buttons subscribe to their
 * own click when they awake, and choose between opening a window on top and switching to it.
 * Others go to the shop, raise a missed click, or stop reacting during a drag.
 */
#include "ui/screens/window_buttons.h"

#include <utility>

#include "framework/locators/global_services.h"
#include "framework/scene/vector_extensions.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/ui_service.h"

namespace game {

// The click reads these fields only when it comes, so a later call simply replaces the link.
void UILinkButton::SetLink(Type windowType, bool closeWindowOnClick, std::string source) {
  _linkedWindowType = windowType;
  _closeWindowOnClick = closeWindowOnClick;
  _source = std::move(source);
}

void UILinkButton::OnAwake() { Clicked.Subscribe(this, &UILinkButton::OpenLinkedWindow); }

void UILinkButton::OpenLinkedWindow() {
  if (_closeWindowOnClick)
    UIService::Switch(_linkedWindowType, true, _source).Forget();
  else
    UIService::OpenWindow(_linkedWindowType, true, _source).Forget();
}

bool UIServiceUtils::IsPlayerInTeamAtHub() {
  // Found by its class name, so this code needs only the ITeamHubWindow interface. The result of
  // the cast is used unchecked: the window of that name has to implement it.
  const auto hub = UIService::TryGetLoadedWindow(ClassReference("TeamHubUIWindows").Get());
  return hub && hub->As<ITeamHubWindow>()->IsPlayerInTeam();
}

Task<> UIServiceUtils::OpenDeniedPlayerInTeamPopup() {
  return RunSomethingWentWrong(SomethingWentWrongPayload(SomethingWentWrongSeverity::DeniedPlayerInTeam));
}

void UIOpenWindowButton::Visit(Fields& fields) {
  fields("_isCriticalWindow", _isCriticalWindow);
  fields("_closePreviousWindow", _closePreviousWindow);
  fields("windowType", _windowType);
  fields("criticalWindowType", _criticalWindowType);
  fields("id", _id);
}

void UIOpenWindowButton::OnAwake() {
  // Comes before the subscription, so that what is cleared is only what was there earlier.
  RemoveOnClickActions();
  ClickedAsync.Subscribe(this, &UIOpenWindowButton::Open);
}

Task<> UIOpenWindowButton::Open() {
  // The first case that fits wins. Being in a team stops every kind of window, and with both flags
  // set the critical window is shown and _closePreviousWindow isn't looked at.
  if (UIServiceUtils::IsPlayerInTeamAtHub())
    co_await UIServiceUtils::OpenDeniedPlayerInTeamPopup();
  else if (_isCriticalWindow)
    co_await UIServiceCritical::Show(_criticalWindowType.Get(), true);
  else if (_closePreviousWindow)
    co_await UIService::Switch(_windowType.Get(), true, _id);
  else
    co_await UIService::OpenWindow(_windowType.Get(), true, _id);
}

void OpenShopStateButton::Visit(Fields& fields) { fields("_id", _id); }

void OpenShopStateButton::OnAwake() { Clicked.Subscribe(this, &OpenShopStateButton::OpenState); }

void OpenShopStateButton::OpenState() {
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToShop(ShopGroup::Bank, "", NavigationType::shards, _id);
}

void UIButtonMissClick::OnWake() { GetComponent<Button>()->Clicked.Subscribe(this, &UIButtonMissClick::OnClick); }

void UIButtonMissClick::OnClick() {
  // The position is that of this object, without its depth, and not that of the pointer.
  UIService::RaiseNew<MissClicked>([this](MissClicked& event) { event.position = XY(GetTransform()->Position()); });
}

void CameraDragDisabler::OnWake() {
  UIService::Subscribe<CameraDragStateChanged>(this, &CameraDragDisabler::OnCameraDrag);
}
}  // namespace game
