#include "features/settings/standalone_settings_ui_window.h"

#include "features/settings/key_rebinder.h"
#include "features/settings/settings_pages.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/state_machine/legacy_controller_runner.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/template.h"
#include "ui/input/input_actions.h"
#include "ui/popups/confirmation.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::settings {
namespace {

constexpr bool Fits(SettingsMode row, SettingsMode window) {
  return (static_cast<int>(row) & static_cast<int>(window)) != 0;
}

}  // namespace

void StandaloneSettingsUIWindow::OnAwake() {
  RawLightUIWindow::OnAwake();
  _rebinder = GlobalServices::Get<KeyRebinder>();
  _rebinder->Waiting.Subscribe(this, &StandaloneSettingsUIWindow::ShowNotice);
  ShowNotice(false);
}

void StandaloneSettingsUIWindow::Init(SettingsMode mode) {
  _isInBattle = mode == SettingsMode::Game;
  Clear();
  const auto self = Ref(this);
  _controlsPage = std::make_shared<SettingsPageModel>(BuildControlsPage(
      *GlobalServices::Get<InputActions>(),
      [self](InputAction& action, std::size_t bindingIndex) { self->Rebind(action, bindingIndex); },
      [self] { self->AskToReset(); }));
  CreatePage(_controlsRows, *_controlsPage, mode);
  _controls = _rows;
  CreatePage(_mainRows, BuildMainPage(), mode);
  const bool hasAccount = Fits(SettingsMode::Meta, mode);
  SetVisible(_accountTab, hasAccount);
  if (hasAccount) CreatePage(_accountRows, BuildAccountPage(), mode);
  _tabController->SwitchTab("Main");
}

Ref<SettingsRow> StandaloneSettingsUIWindow::PrefabFor(const SettingsModel& model) const {
  const Ref<SettingsRow> prefabs[] = {_subtitle, _buttons, _toggle, _slider, _dropdown, _keyBinding};
  static_assert(std::variant_size_v<ElementModel> == std::size(prefabs));
  return prefabs[model.element.index()];
}

void StandaloneSettingsUIWindow::CreatePage(Ref<Transform> container, const SettingsPageModel& page,
                                            SettingsMode mode) {
  for (const auto& model : page) {
    if (!Fits(model.activenessMode, mode)) continue;
    const auto row = Instantiate(PrefabFor(model), container);
    SetVisible(row, true);
    row->Init(model);
    _rows.push_back(row);
  }
}

void StandaloneSettingsUIWindow::Clear() {
  for (const auto& row : std::exchange(_rows, {}))
    if (row) Destroy(row->GetGameObject());
  _controls.clear();
}

void StandaloneSettingsUIWindow::OnClose() {
  _rebinder->Cancel();
  ShowNotice(false);
}

void StandaloneSettingsUIWindow::Rebind(InputAction& action, std::size_t bindingIndex) {
  _rebinder->PerformKeyRebinding(_controlsPage, &action, bindingIndex).Forget();
}

void StandaloneSettingsUIWindow::AskToReset() {
  const auto reset = [self = Ref(this)] {
    if (self) self->ResetToDefault();
  };
  RunConfirmation(GlobalServices::Get<ILegacyControllerRunner>(),
                  {.TitleText = Translate("Settings/RESET_TITLE"),
                   .ContentText = Translate("Settings/RESET_TEXT"),
                   .AcceptButton = ButtonConfig::Of("Common/CONFIRM_COMMON", reset),
                   .CancelButton = ButtonConfig::Of("Common/CANCEL", nullptr)})
      .Forget();
}

void StandaloneSettingsUIWindow::ResetToDefault() {
  _rebinder->ResetToDefault();
  for (const auto& row : _controls) row->ResetToDefault();
}

void StandaloneSettingsUIWindow::ShowNotice(bool isWaiting) { SetVisible(_keyBindingNotification, isWaiting); }

void StandaloneSettingsUIWindow::Visit(Fields& fields) {
  RawLightUIWindow::Visit(fields);
  fields("_tabController", _tabController);
  fields("_accountTab", _accountTab);
  fields("_mainRows", _mainRows);
  fields("_controlsRows", _controlsRows);
  fields("_accountRows", _accountRows);
  fields("_keyBindingNotification", _keyBindingNotification);
  fields("_subtitle", _subtitle);
  fields("_buttons", _buttons);
  fields("_toggle", _toggle);
  fields("_slider", _slider);
  fields("_dropdown", _dropdown);
  fields("_keyBinding", _keyBinding);
}

}  // namespace game::settings
