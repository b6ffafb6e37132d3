/*
 * Implements the popups that UIServiceCritical shows. Most have the same build: Visit names the
 * fields, OnAwake connects the buttons, and a click either hides the window through the service or
 * is passed on as an event. The maintenance popup also counts down on every frame, and the popups
 * for memory and terms remember in the player prefs that they were accepted. WidgetPopupInfo keeps
 * two actions of its caller, of which at most one runs for each text.
 */
#include "ui/popups/critical_popups.h"

#include <chrono>
#include <utility>

#include "framework/locators/global_services.h"
#include "framework/storage/player_prefs_wrap.h"
#include "framework/time/time_service.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/device/application.h"
#include "platform/device/device.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_prefs.h"

namespace game {
namespace {

constexpr int kNeededRam = 3072;  // megabytes
constexpr auto kTermsAccepted = "PrefsToSAccepted";

// A local static is built on the first call and not during static initialization, so it doesn't
// depend on the order in which source files are initialized.
PlayerPrefsWrapInt& NotEnoughRamShown() {
  static PlayerPrefsWrapInt shown("PrefsNotEnoughRAM", 0);
  return shown;
}

}  // namespace

Task<> MaintenancePopup::ShowUntil(DateTime endTime) {
  // Show can end without a popup, and then there is nothing to set up.
  if (const auto popup = co_await UIServiceCritical::Show<MaintenancePopup>(true)) popup->Setup(endTime);
}

void MaintenancePopup::Setup(DateTime endTime) {
  _endTime = endTime;
  UpdateTime();
}

// Called on every frame, but writes the label only when the remaining time is at least a second
// away from what was last written. With 26:00:00 on the label, 0.9 seconds later nothing changes;
// after a full second it becomes 25:59:59.
void MaintenancePopup::UpdateTime() {
  const auto remains = _endTime - GlobalServices::Get<ITimeService>()->GetCurrentUtcTime();
  if (std::chrono::abs(_lastRemains - remains) < std::chrono::seconds(1)) return;
  _lastRemains = remains;
  const TimeParts parts(remains);
  // Once the end has passed, the label is emptied and hidden, but the popup itself stays.
  const bool isKnown = remains > TimeSpan::zero();
  // The text has no place for days, so they are added to the hours: 1 day and 2 hours give 24 * 1
  // + 2 = 26.
  const auto hours = 24 * parts.days + parts.hours;
  _timeText->SetText(isKnown ? Format("{0:D2}:{1:D2}:{2:D2}", hours, parts.minutes, parts.seconds) : "");
  _timeText->GetGameObject()->SetActive(isKnown);
}

void MaintenancePopup::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_timeText", _timeText);
}

void UpdateRequiredPopup::OnAwake() { _updateButton->Clicked.Subscribe(this, &UpdateRequiredPopup::OpenStore); }
// The address is looked up like a translated text, so it can differ between languages.
void UpdateRequiredPopup::OpenStore() const { Application::OpenUrl(Translate("Links/STORE")); }

void UpdateRequiredPopup::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_updateButton", _updateButton);
}

// The limit itself is enough: a device with 3072 megabytes isn't bothered, one with 3071 is.
Task<> NotEnoughRAMPopup::ShowWidget() {
  if (WasPopupShown() || Device::MemoryInMegabytes() >= kNeededRam) return CompletedTask();
  return UIServiceCritical::Show(Type::Of<NotEnoughRAMPopup>(), true);
}

bool NotEnoughRAMPopup::WasPopupShown() { return NotEnoughRamShown() > 0; }

void NotEnoughRAMPopup::OnAwake() { _acceptButton->Clicked.Subscribe(this, &NotEnoughRAMPopup::Accept); }

void NotEnoughRAMPopup::Accept() {
  // Only this sets the mark. If the popup goes in another way, the next ShowWidget brings it back.
  NotEnoughRamShown().SetValue(1);
  UIServiceCritical::Hide<NotEnoughRAMPopup>(true).Forget();
}

void NotEnoughRAMPopup::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_acceptButton", _acceptButton);
}

void WidgetPopupInfo::OnAwake() {
  for (const auto& button : _closeButtons) button->Clicked.Subscribe(this, &WidgetPopupInfo::Close);
  _acceptButton->Clicked.Subscribe(this, &WidgetPopupInfo::Accept);
}

void WidgetPopupInfo::InitText(const std::string& title, const std::string& text, const std::string& buttonText,
                               Action onAccept, Action onClose) {
  _title->SetText(title);
  _text->SetText(text);
  _buttonText->SetText(buttonText);
  // Both actions are replaced even when the caller gives none, so none of the previous text's
  // actions can run under the new one.
  _onAccept = std::move(onAccept);
  _onClose = std::move(onClose);
  // Without this, the previous asker's cancellation would hide the text that was just set. For the
  // same reason GoWith has to come after InitText, not before it.
  _untilAskerEnds.End();
}

void WidgetPopupInfo::InitLocalizedText(std::string_view titleTerm, std::string_view textTerm,
                                        std::string_view buttonTextTerm, Action onAccept, Action onClose) {
  InitText(Translate(titleTerm), Translate(textTerm), Translate(buttonTextTerm), std::move(onAccept),
           std::move(onClose));
}

// When the asker's token is cancelled, the popup goes and neither action runs. A new call replaces
// the earlier registration, so the popup follows one asker at a time.
void WidgetPopupInfo::GoWith(const CancellationToken& asker) {
  _untilAskerEnds = asker.Register([this] {
    Clear();
    UIServiceCritical::Hide<WidgetPopupInfo>(true).Forget();
  });
}

void WidgetPopupInfo::Clear() { _onAccept = _onClose = nullptr; }

// The action may fill the popup anew.
void WidgetPopupInfo::Accept() {
  // Hiding comes before the action, which may show the popup again; afterwards it would take the
  // new text away.
  UIServiceCritical::Hide<WidgetPopupInfo>(false).Forget();
  // The action is moved out and the members are cleared before it runs. If it calls InitText, a
  // later Clear would wipe the actions it has just set.
  const auto action = std::move(_onAccept);
  Clear();
  if (action) action();
}

// Keeps the order of Accept, for the other action. Closing a second time finds no action and only
// hides.
void WidgetPopupInfo::Close() {
  UIServiceCritical::Hide<WidgetPopupInfo>(true).Forget();
  const auto action = std::move(_onClose);
  Clear();
  if (action) action();
}

void WidgetPopupInfo::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_closeButtons", _closeButtons);
  fields("_acceptButton", _acceptButton);
  fields("_title", _title);
  fields("_text", _text);
  fields("_buttonText", _buttonText, "_acceptButton/");
}

void ConcurrentAccessPopup::OnAwake() { _reconnectButton->Clicked.PassTo(this, OnReconnectClick); }

void ConcurrentAccessPopup::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_reconnectButton", _reconnectButton);
}

// Neither click hides the popup here; what follows is up to those who listen to the events.
void FailedStartPopup::OnAwake() {
  _retryButton->Clicked.PassTo(this, OnRetryClick);
  _quitButton->Clicked.PassTo(this, OnQuitClick);
}

void FailedStartPopup::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_reasonText", _reasonText);
  fields("_retryButton", _retryButton);
  fields("_quitButton", _quitButton);
}

void PayForPurchaseUIWindow::OnAwake() { _closeButton->Clicked.Subscribe(this, &PayForPurchaseUIWindow::Close); }
void PayForPurchaseUIWindow::Close() { UIServiceCritical::Hide<PayForPurchaseUIWindow>(true).Forget(); }

void PayForPurchaseUIWindow::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_closeButton", _closeButton);
}

void ConfirmPurchaseUIWindow::OnAwake() {
  _back->Clicked.Subscribe(this, &ConfirmPurchaseUIWindow::Close);
  _closeButton->Clicked.Subscribe(this, &ConfirmPurchaseUIWindow::Close);
}
// Closed isn't raised here but in OnHide, so listeners also hear of it when something else hides
// the window.
void ConfirmPurchaseUIWindow::Close() { UIServiceCritical::Hide<ConfirmPurchaseUIWindow>(true).Forget(); }

void ConfirmPurchaseUIWindow::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_back", _back);
  fields("_closeButton", _closeButton);
  fields("_view", _view);
}

void ReconnectUIWindowCritical::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_reconnectWidget", _reconnectWidget);
}

void ReconnectMetaUIWindowCritical::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_reconnectMetaWidget", _reconnectMetaWidget);
}

bool TermsOfUseUIWindowCritical::AreAccepted() { return PlayerPrefs::GetInt(kTermsAccepted) > 0; }

// Returns at once if the terms were accepted before. Otherwise it waits without a time limit until
// Accept completes _accepted; the window does nothing more itself, and this coroutine stores the
// answer and hides it.
Task<> TermsOfUseUIWindowCritical::EnsureAccepted() {
  if (AreAccepted()) co_return;
  const auto window = co_await UIServiceCritical::Show<TermsOfUseUIWindowCritical>(true);
  co_await window->_accepted.Task();
  // Saved before the window is hidden and before the caller goes on. If the game ends earlier than
  // this, the player is asked again at the next start.
  PlayerPrefs::SetInt(kTermsAccepted, 1);
  PlayerPrefs::Save();
  UIServiceCritical::Hide<TermsOfUseUIWindowCritical>(true).Forget();
}

void TermsOfUseUIWindowCritical::OnAwake() {
  using Self = TermsOfUseUIWindowCritical;
  _tosButton->Clicked.Subscribe(this, &Self::OpenTermsOfService);
  _ppButton->Clicked.Subscribe(this, &Self::OpenPrivacyPolicy);
  _acceptButton->Clicked.Subscribe(this, &Self::Accept);
}

// Opening a document doesn't complete _accepted, so the window is still there when the player
// returns.
void TermsOfUseUIWindowCritical::OpenTermsOfService() const { Application::OpenUrl(_companyWebLinks->termsOfService); }
void TermsOfUseUIWindowCritical::OpenPrivacyPolicy() const { Application::OpenUrl(_companyWebLinks->privacyPolicy); }

void TermsOfUseUIWindowCritical::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_tosButton", _tosButton);
  fields("_ppButton", _ppButton);
  fields("_acceptButton", _acceptButton);
  fields("_companyWebLinks", _companyWebLinks);
}

}  // namespace game
