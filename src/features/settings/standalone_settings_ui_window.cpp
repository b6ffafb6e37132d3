/*
 * Runs the desktop's settings window: it builds the rows of each page, passes key changes to the
 * shared KeyRebinder and asks before a reset. Init destroys the rows of the last opening and
 * decides which tabs are visible, so it has to run before OnBeforeShow starts the tab controller.
 * Clicks in the controls rows come back through the callbacks given to BuildControlsPage, and the
 * rebinder's Waiting event shows or hides the notice.
 */
#include "features/settings/standalone_settings_ui_window.h"

#include <utility>

#include "features/settings/key_rebinder.h"
#include "features/settings/settings_pages.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/state_machine/state_runner.h"
#include "platform/device/display.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/template.h"
#include "ui/input/input_actions.h"
#include "ui/popups/confirmation.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::settings {
namespace {

void Clear(std::vector<Ref<SettingsRow>>& rows) {
  // The list is emptied before anything is destroyed, so it never holds rows that are on their way
  // out. Rows that are already gone are skipped.
  for (const auto& row : std::exchange(rows, {}))
    if (row) Destroy(row->GetGameObject());
}

}  // namespace

void StandaloneSettingsUIWindow::OnAwake() {
  RawLightUIWindow::OnAwake();
  _rebinder = GlobalServices::Get<KeyRebinder>();
  _rebinder->Waiting.Subscribe(this, &StandaloneSettingsUIWindow::ShowNotice);
  // A key that is pressed on another page, in a code for example, isn't meant for the action.
  _onTabSwitched = _tabController->onTabSwitched.Subscribe([this](const std::string&, bool) { _rebinder->Cancel(); });
  Display::Changes().Subscribe(this, &StandaloneSettingsUIWindow::OnDisplayChanged);
  ShowNotice(false);
}

void StandaloneSettingsUIWindow::Init(SettingsMode mode) {
  _isInBattle = mode == SettingsMode::Game;
  // All three lists are cleared in a battle too, or the main and account rows of an earlier
  // opening would remain.
  for (auto* const rows : {&_controls, &_main, &_account}) Clear(*rows);
  const auto self = Ref(this);
  // Shared because the rebinder gets the page as well: a rebinding still under way keeps its page
  // when a later Init puts another in place.
  _controlsPage = std::make_shared<SettingsPageModel>(BuildControlsPage(
      *GlobalServices::Get<InputActions>(),
      [self](InputAction& action, std::size_t bindingIndex) { self->Rebind(action, bindingIndex); },
      [self] { self->AskToReset().Forget(); }));
  _controls = _templates.Make(_controlsRows, *_controlsPage, mode);
  SetVisible(_mainTab, !_isInBattle);
  SetVisible(_accountTab, !_isInBattle);
  if (_isInBattle) return;
  MakeMainPage();
  _account = _templates.Make(_accountRows, BuildAccountPage(), mode);
}

void StandaloneSettingsUIWindow::MakeMainPage() {
  Clear(_main);
  // The mode is fixed since both callers rule out a battle first.
  _main = _templates.Make(_mainRows, BuildMainPage(), SettingsMode::Meta);
}

// In a battle the first page is another one.
Task<> StandaloneSettingsUIWindow::OnBeforeShow() {
  _tabController->Init();
  return CompletedTask();
}

void StandaloneSettingsUIWindow::OnClose() {
  // Neither a wait for a key nor an open question may outlast the window and change bindings
  // afterwards.
  _rebinder->Cancel();
  _question.Cancel();
}

void StandaloneSettingsUIWindow::Rebind(InputAction& action, std::size_t bindingIndex) {
  _rebinder->PerformKeyRebinding(_controlsPage, &action, bindingIndex).Forget();
}

Task<> StandaloneSettingsUIWindow::AskToReset() {
  // Stops a rebinding first, so that it doesn't wait for a key while the question is open.
  _rebinder->Cancel();
  if (co_await Ask({.TitleText = Translate("Settings/RESET_TITLE"),
                    .ContentText = Translate("Settings/RESET_TEXT"),
                    .AcceptButton = {Translate("Common/CONFIRM_COMMON")},
                    .CancelButton = {Translate("Common/CANCEL")}},
                   _question.Begin()))
    ResetToDefault();
}

void StandaloneSettingsUIWindow::ResetToDefault() {
  _rebinder->ResetToDefault();
  // Bindings were put back by the rebinder above. Of the rows only sliders act on this call, and
  // those of the other pages aren't touched.
  for (const auto& row : _controls) row->ResetToDefault();
}

void StandaloneSettingsUIWindow::ShowNotice(bool isWaiting) { SetVisible(_keyBindingNotification, isWaiting); }

void StandaloneSettingsUIWindow::Visit(Fields& fields) {
  RawLightUIWindow::Visit(fields);
  fields("_tabController", _tabController);
  fields("_mainTab", _mainTab);
  fields("_accountTab", _accountTab);
  fields("_mainRows", _mainRows);
  fields("_controlsRows", _controlsRows);
  fields("_accountRows", _accountRows);
  fields("_keyBindingNotification", _keyBindingNotification);
  _templates.Visit(fields);
}

}  // namespace game::settings
