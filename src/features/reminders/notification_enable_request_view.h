/*
 * Declares a dialog with three possible answers, as an interface of events with one setter for its
 * texts, and the window that implements it. The window keeps its widgets private and ties the
 * buttons to the events when it awakes.
 */
#pragma once

#include <string>

#include "ui/windows/light_window.h"

namespace game {
class Label;
class UIButton;
}  // namespace game

namespace game::reminders {

class ILocalNotificationEnableRequestView : public Implements<IUISystem> {
 public:
  Event<> OnAcceptClick;
  Event<> OnCancelClick;
  Event<> OnDontAskAnymoreClick;

  virtual void SetText(const std::string& title, const std::string& body, const std::string& accept,
                       const std::string& cancel) = 0;
};

class LocalNotificationEnableRequestView final : public RawLightUIWindow<LocalNotificationEnableRequestView>,
                                                 public Implements<ILocalNotificationEnableRequestView> {
 public:
  // The labels are used without a check, so all four must be assigned before this is called.
  void SetText(const std::string& title, const std::string& body, const std::string& accept,
               const std::string& cancel) override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  // With an empty list nothing in this window raises OnCancelClick.
  std::vector<Ref<UIButton>> _cancelButtons;
  Ref<UIButton> _dontAskAnymoreButton;  // may be left out
  Ref<UIButton> _acceptButton;
  Ref<Label> _title;
  Ref<Label> _body;
  Ref<Label> _acceptText;
  Ref<Label> _cancelText;
};

}  // namespace game::reminders
