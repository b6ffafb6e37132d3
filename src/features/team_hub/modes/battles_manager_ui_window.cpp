/*
 * Drives the two tabs of the battle mode window: passes them the model, switches between them and
 * decides what a close request shuts. ShowView awaits the setup of both tabs before the window
 * appears. No field records the open tab; SwitchTab and CloseAsync ask the battles header whether
 * it is selected. HideView takes the battles widget down again, so each showing sets it up anew.
 */
#include "features/team_hub/modes/battles_manager_ui_window.h"

#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/combine.h"
#include "ui/windows/ui_window.h"

namespace game::team_hub {

void BootcampTab::Visit(Fields& fields) { fields("_bootcampTabNotifier", _bootcampTabNotifier, ""); }

Task<> BootcampTab::Initialize(BattlesManagerModel model) {
  const auto widget = Widget();
  if (!widget) co_return;
  // Subscribed before Initialize, so that a change during the loading isn't missed. The callback
  // captures the notifier and not the tab.
  _onNotification = widget->NotificationStatusUpdate.Subscribe(
      [notifier = _bootcampTabNotifier](bool hasNews) { SetVisible(notifier, hasNews); });
  co_await widget->Initialize(MetaServer::Profile(), std::move(model));
  // Sets the starting state, which no event needs to have reported. The widget is tested again
  // because it may have gone during the wait.
  SetVisible(_bootcampTabNotifier, widget && widget->HasNotifications());
}

void BattlesManagerUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_battleManagerTabHeader", _battleManagerTabHeader);
  fields("_bootcampTabHeader", _bootcampTabHeader);
  fields("_uiBattlesManagerWidget", _uiBattlesManagerWidget);
  fields("_bootcampTab", _bootcampTab);
}

void BattlesManagerUIWindow::OnAwake() {
  for (const auto& header : {_battleManagerTabHeader, _bootcampTabHeader})
    header->OnToggleButtonClickEvent.Subscribe(this, &BattlesManagerUIWindow::OnHeaderClicked);
}

void BattlesManagerUIWindow::Init(BattlesManagerModel model, std::shared_ptr<IAssetProvider> assetProvider) {
  _model = std::move(model);
  _assetProvider = std::move(assetProvider);
}

Task<> BattlesManagerUIWindow::ShowView(CancellationToken token, bool isAnimated) {
  co_await WithCancellation(_bootcampTab->Initialize(_model), token);
  // With art loading switched on, this wait includes the pictures of the modes, so the window
  // appears with them in place.
  co_await WithCancellation(_uiBattlesManagerWidget->Initialize(_model, _assetProvider), token);
  co_await LightWindow::ShowView(token, isAnimated);
}

Task<> BattlesManagerUIWindow::HideView(CancellationToken token, bool isAnimated) {
  // Done before the animation, so a profile change no longer rebuilds the buttons while the window
  // is closing.
  _uiBattlesManagerWidget->Deinitialize();
  return LightWindow::HideView(std::move(token), isAnimated);
}

void BattlesManagerUIWindow::SelectTab(bool isBootcamp) {
  _battleManagerTabHeader->Toggle(!isBootcamp);
  SetVisible(_uiBattlesManagerWidget, !isBootcamp);
  _bootcampTabHeader->Toggle(isBootcamp);
  SetVisible(_bootcampTab, isBootcamp);
}

// Touches the header only. Which content is visible depends on SelectTab, so a caller that
// disables the bootcamp has to select a tab as well, as PrepareTabs does.
void BattlesManagerUIWindow::SetBootcampTabEnabled(bool isEnabled) { SetVisible(_bootcampTabHeader, isEnabled); }

Task<> BattlesManagerUIWindow::OnHeaderClicked(Ref<UIToggleButton> header) {
  SelectTab(header == _bootcampTabHeader);
  return CompletedTask();
}

// An open popup takes the input first, even one without tabs. After that, a hidden bootcamp header
// or an active tutorial blocks the switch, and so does a chapter that is open in the bootcamp.
void BattlesManagerUIWindow::SwitchTab() {
  if (_uiBattlesManagerWidget->TrySwitchPopupTab()) return;
  if (!_bootcampTabHeader->GetGameObject()->IsActive() || _uiBattlesManagerWidget->IsTutorialActive) return;
  if (_battleManagerTabHeader->IsSelected())
    SelectBootcampTab();
  else if (!Bootcamp()->IsContentShown())
    SelectBattlesTab();
}

Task<> BattlesManagerUIWindow::CloseAsync() {
  // The open tab tries to shut something of its own first. True means that this used up the
  // request; only on false does the event go out, and the state then goes back.
  const auto shut =
      _battleManagerTabHeader->IsSelected() ? _uiBattlesManagerWidget->TryHidePopup() : Bootcamp()->TryHideContent();
  if (!co_await shut) OnBackClicked.Raise();
}

}  // namespace game::team_hub
