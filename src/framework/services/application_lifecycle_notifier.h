// Tells services when the application is paused, focused or ended.
#pragma once

#include "platform/core/event.h"
#include "platform/core/object.h"

namespace game {

class ContainerBuilder;

class IApplicationLifecycleNotifier : public virtual Object {
 public:
  virtual Event<bool>& ApplicationPauses() = 0;   // true when it is paused, false when it goes on
  virtual Event<bool>& ApplicationFocuses() = 0;  // true when it gains the focus, false when it loses it
  virtual Event<>& ApplicationQuit() = 0;
  virtual bool HasFocus() const = 0;
};

class ApplicationLifecycleNotifier final : public Implements<IApplicationLifecycleNotifier> {
 public:
  ApplicationLifecycleNotifier();

  Event<bool>& ApplicationPauses() override { return _pauses; }
  Event<bool>& ApplicationFocuses() override { return _focuses; }
  Event<>& ApplicationQuit() override { return _quit; }
  bool HasFocus() const override { return _hasFocus; }

 private:
  void OnPause(bool isPaused);
  void OnFocus(bool hasFocus);
  void OnQuit();

  Event<bool> _pauses;
  Event<bool> _focuses;
  Event<> _quit;
  bool _hasFocus = true;
};

void RegisterApplicationLifecycleNotifier(ContainerBuilder& builder);

}  // namespace game
