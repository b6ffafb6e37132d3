/*
 * Declares the player's own profile window, the nickname popup, the report popup and the checkbox
 * that the latter uses. The two popups keep their state in members between events: the nickname
 * popup remembers the last refused name, and the report popup remembers whom it reports. The
 * user's actions come in through small handlers that pass on to the methods doing the work.
 */
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "meta/events/meta_events.h"
#include "platform/core/subscription.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/common/common.proto.h"
#include "ui/windows/ui_window.h"

namespace game {
class InputField;
class IPlayerReportController;
class Label;
class ProfanityChecker;
}  // namespace game

namespace game::friends {

class UIPlayerProfileWidget;

// The player's own profile. Those of others have the FriendsProfileUIWindow.
class PlayerProfileUIWindow final : public UIWindow {
 public:
  void Visit(Fields& fields) override;

 protected:
  Task<> OnBeforeShow() override;

 private:
  Ref<UIPlayerProfileWidget> _profileWidget;
};

// The player's next name, which may cost something.
class PopupChangeNickname final : public UIWindow {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnShow() override;

 private:
  // The values index the table of texts in UpdateError, so their order matters.
  enum class ErrorReason : std::uint8_t { None, NotEnoughMoney, BadLength, BadWord, ServerError };

  void UpdateState(const std::string& text);
  void UpdateStateOfInput();
  void UpdateError(ErrorReason reason);
  void Refuse(std::string name, ErrorReason reason);
  // Starts the change without waiting for it. Overlapping calls are turned away in ConfirmAsync by
  // _change, not here.
  void Confirm() { ConfirmAsync().Forget(); }
  void OnSubmitted(const std::string&) { Confirm(); }
  Task<> ConfirmAsync();
  Task<> TryChangeName(std::string text);

  Ref<UIButton> _confirmAvailable;
  Ref<UIButton> _confirmAvailableMoney;
  Ref<Label> _changePrice;
  // Takes the place of both buttons while the typed name can't be confirmed.
  Ref<GameObject> _confirmUnavailable;
  Ref<UIButton> _cancel;
  Ref<InputField> _inputField;
  Ref<Label> _error;
  Color _enoughColor;
  Color _notEnoughColor;
  std::shared_ptr<ProfanityChecker> _profanityChecker;
  OneAtATime _change;                            // or a second tap would pay again
  std::pair<std::string, ErrorReason> _refusal;  // the name that wasn't taken last, and why
  Subscription _onProfile;
};

// A box whose mark follows _isCheck. A tap and a call from code both go through SetCheck, so
// listeners hear of either.
class CheckboxUIElement final : public Component {
 public:
  Event<bool> ValueChanged;

  bool IsCheck() const { return _isCheck; }
  void SetCheck(bool check);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick() { SetCheck(!_isCheck); }

  Ref<GameObject> _checker;
  Ref<UIButton> _button;
  bool _isCheck = false;
};

// Reports a player for one or more reasons, with a comment.
class PopupPlayerReport final : public UIWindow {
 public:
  static Task<> Open(std::string playerId, std::function<void()> onReported);  // ends when it is open
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;

 private:
  // One reason and the checkbox that stands for it. CheckedTypes unpacks the fields by position,
  // so their order has to stay.
  struct ReportChecker {
    protomodel::common::PlayerReportType reportType{};
    Ref<CheckboxUIElement> checkboxUIElement;
    void Visit(Fields& fields);
  };

  std::vector<protomodel::common::PlayerReportType> CheckedTypes() const;
  // Looks at all the checkboxes instead of the passed value, since clearing one of them says
  // nothing about the others.
  void OnValueChanged(bool) { ShowSendButton(!CheckedTypes().empty()); }
  void ShowSendButton(bool isActive);
  void Send();

  // Set by Open, and read when the report is sent.
  std::string _playerId;
  std::function<void()> _onReported;

  std::vector<ReportChecker> _checkers;
  Ref<InputField> _inputField;
  Ref<UIButton> _sendButtonActive;
  Ref<GameObject> _sendButtonInactive;
};

}  // namespace game::friends
