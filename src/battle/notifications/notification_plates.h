// The plates on which notifications, mission hints and counters appear.
#pragma once

#include <string>

#include "battle/notifications/notification.h"
#include "framework/pools/local_pool.h"
#include "platform/animation/animator.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"

namespace game {
class Graphic;
class Label;
class UIButton;
}  // namespace game

namespace game::notifications {

// Comes with its animator's trigger "In", and goes with "Out".
class UINotificationBase : public Component, public Implements<IAnimationListener> {
 public:
  bool IsFree() const { return _isFree; }
  bool IsShown() const { return _isShown; }

  void ToggleShown(bool value);
  void ToggleFree(bool value) { _isFree = value; }
  void RequestCancellation() { _pendingIn.Cancel(); }  // an "In" that waits for the plate to be active never plays
  void Reset();
  void HidePlate() { OnHidePlate(); }  // without its animation

  void Visit(Fields& fields) override;
  void VisitAnimation(AnimationEvents& events) final;

 protected:
  virtual void OnClick() {}
  virtual void OnShowPlate() {}
  virtual void OnHidePlate();  // deactivates the object

  void OnWake() final;
  void SetText(std::string value) const;

 private:
  Task<> PlayInAnimation(CancellationToken token);

  Ref<Animator> _animator;
  Ref<Label> _text;
  Ref<UIButton> _button;

  LatestLoad _pendingIn;
  bool _isFree = true;
  bool _isShown = false;
};

class UINotificationPlate final : public UINotificationBase {
 public:
  Event<const Notification&> OnClickEvent;
  Event<> OnHideEvent;  // its animation has ended, and it may go back to its pool

  void Show(const Notification& notification);
  void ReduceLifeTime();

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;
  void OnClick() override { OnClickEvent.Raise(_currentNotification); }
  void OnHidePlate() override { OnHideEvent.Raise(); }

 private:
  Ref<Graphic> _mark;  // takes the colour of the ping

  Notification _currentNotification;
  float _lifeTime = 0;
  float _unread = 0;  // seconds that somebody who reads slowly still needs
};

class NotificationPlateLocalPool final : public BaseLocalPool<UINotificationPlate> {};

// A side's last victory points.
class UINotificationFinalCountdown final : public UINotificationBase {
 public:
  void ShowInstantly(int finalPoints);
  void ChangePoints(int finalPoints) const;  // only while it is shown; it doesn't stay longer for it

 protected:
  void OnFrame() override;

 private:
  float _lifeTime = 0;
};

// "[1/3]": the packages that a tutorial wants collected. It stays until it is hidden.
class UINotificationRecourcesDrop final : public UINotificationBase {
 public:
  void Show(int current, int max);
  void SetCurrentCount(int currentCount);
  void SetMaxCount(int maxCount);

 private:
  int _currentCount = 0;
  int _maxCount = 0;
};

class UIMissionHint final : public UINotificationBase {
 public:
  void ShowText(std::string message);  // a text that is up leaves first
  void Hide();
  void HideInstantly();

 protected:
  void OnHidePlate() override;

 private:
  std::string _nextMessage;
};

}  // namespace game::notifications
