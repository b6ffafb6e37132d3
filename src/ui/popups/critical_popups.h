// Popups that can appear at any time: during start-up, above any screen and in battle.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "framework/services/company_web_links.h"
#include "platform/core/date_time.h"
#include "platform/tasks/completion_source.h"
#include "platform/ui/label.h"
#include "ui/windows/critical_service.h"

namespace game {

// The backend is being worked on. The player can't close it: the connection's next news do.
class MaintenancePopup final : public UIWindowCritical {
 public:
  static Task<> ShowUntil(DateTime endTime);
  void Setup(DateTime endTime);
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override { UpdateTime(); }

 private:
  void UpdateTime();

  Ref<Label> _timeText;
  DateTime _endTime = DeviceClock::UtcNow();
  TimeSpan _lastRemains{};
};

// This version is too old. The same holds.
class UpdateRequiredPopup final : public UIWindowCritical {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  void OpenStore() const;

  Ref<Button> _updateButton;
};

class NotEnoughRAMPopup final : public UIWindowCritical {
 public:
  static Task<> ShowWidget();  // on devices that need it, until it was accepted there
  static bool WasPopupShown();
  void Accept();
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  Ref<Button> _acceptButton;
};

// The caller fills it. The first action that runs clears all of them.
class WidgetPopupInfo final : public UIWindowCritical {
 public:
  using Action = std::function<void()>;
  void InitText(const std::string& title, const std::string& text, const std::string& buttonText,
                Action onAccept = nullptr, Action onClose = nullptr);
  void InitLocalizedText(std::string_view titleTerm, std::string_view textTerm, std::string_view buttonTextTerm,
                         Action onAccept = nullptr, Action onClose = nullptr);
  void GoWith(const CancellationToken& asker);  // unless it has another text by then
  void Clear();
  void Accept();
  void Close();

  bool CanCloseByEsc() const override { return true; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  std::vector<Ref<Button>> _closeButtons;
  Ref<Button> _acceptButton;
  Ref<Label> _title;
  Ref<Label> _text;
  Ref<Label> _buttonText;
  Action _onClose;
  Action _onAccept;
  Subscription _untilAskerEnds;
};

// The account is in use on another device.
class ConcurrentAccessPopup final : public UIWindowCritical {
 public:
  Event<> OnReconnectClick;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  Ref<UIButton> _reconnectButton;
};

// The client can't start, or can't go on.
class FailedStartPopup final : public UIWindowCritical {
 public:
  Event<> OnRetryClick;
  Event<> OnQuitClick;
  void Explain(const std::string& reason) { _reasonText->SetText(reason); }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  Ref<Label> _reasonText;
  Ref<UIButton> _retryButton;
  Ref<UIButton> _quitButton;
};

class PayForPurchaseUIWindow final : public UIWindowCritical {
 public:
  void Close();
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  Ref<Button> _closeButton;
};

class UIConfirmShopItemPurchase;

class ConfirmPurchaseUIWindow final : public UIWindowCritical {
 public:
  Event<> Closed;  // by whatever means
  Ref<UIConfirmShopItemPurchase> Logic() const { return _view; }
  void Close();
  bool CanCloseByEsc() const override { return true; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  void OnHide() override { Closed.Raise(); }

  Ref<UIBackButton> _back;
  Ref<UIBackButton> _closeButton;
  Ref<UIConfirmShopItemPurchase> _view;
};

// Windows around a widget that does everything.
class UIReconnectWidget;
class ReconnectUIWindowCritical final : public UIWindowCritical {
 public:
  Ref<UIReconnectWidget> Logic() const { return _reconnectWidget; }
  void Visit(Fields& fields) override;

 private:
  Ref<UIReconnectWidget> _reconnectWidget;
};

class ReconnectMetaWidget;
class ReconnectMetaUIWindowCritical final : public UIWindowCritical {
 public:
  Ref<ReconnectMetaWidget> Logic() const { return _reconnectMetaWidget; }
  void Visit(Fields& fields) override;

 private:
  Ref<ReconnectMetaWidget> _reconnectMetaWidget;
};

// Keeps players from the game until they accept the terms. Nothing else closes it.
class TermsOfUseUIWindowCritical final : public UIWindowCritical {
 public:
  static bool AreAccepted();       // on this device
  static Task<> EnsureAccepted();  // shows it unless they are
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  void OpenTermsOfService() const;
  void OpenPrivacyPolicy() const;
  void Accept() { _accepted.TrySetResult(); }

  Ref<Button> _tosButton;
  Ref<Button> _ppButton;
  Ref<Button> _acceptButton;
  Ref<CompanyWebLinks> _companyWebLinks;
  TaskCompletionSource<> _accepted;
};

}  // namespace game
