// Parts of any screen that change with the subscription: the player's own, or that of another one who is shown.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "features/purchases/subscription_observer.h"
#include "framework/scene/timer.h"
#include "platform/scene/game_object.h"
#include "platform/ui/label.h"

namespace protomodel::player {
struct IProfile;
}

namespace game {
class UIButton;
class UISwitcher;
}  // namespace game

namespace game::purchases {

class SubscriptionDependantObjectActivator final : public Component {
 public:
  // Another player's wish to hide the status is respected.
  void Init(const protomodel::player::IProfile& profile) { Init(GetProfileSubscriptionValue(profile)); }
  void Init(bool forcedValue);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { RefreshView(); }

 private:
  struct Item {
    bool whenActive = true;
    Ref<GameObject> target;
    void Visit(Fields& fields);
  };

  static bool GetProfileSubscriptionValue(const protomodel::player::IProfile& profile);
  void RefreshView();

  std::vector<Item> _items;
  bool _disableUpdate = false;  // the status is set from outside alone
  std::optional<bool> _forcedValue;
  Subscription _onProfile;
};

class SubscriptionRewardTextColor final : public Component {
 public:
  void Visit(Fields& fields) override { fields("_text", _text, "."); }

 protected:
  void OnWake() override;
  void OnEnable() override { RefreshView(); }

 private:
  void RefreshView();

  Ref<Label> _text;
};

class SubscriptionSlotColorText final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;

 private:
  void UpdateTextColor(bool status);

  Color _colorActive;
  Color _colorInactive;
  std::vector<Ref<Label>> _text;
};

// Counts down in days, and on the last day in hours and minutes.
class SubscriptionTimePlate final : public Component {
 public:
  void UpdateText();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { UpdateText(); }
  void OnLateFrame() override;

 private:
  void SetUpdatingEachDay(bool eachDay);

  Ref<Label> _timeLeft;
  std::string _term;
  std::int64_t _subscriptionEndTime = -1;
  std::optional<AutoRepeatingTimer> _timer;
  bool _isUpdatingEachDay = false;
  Subscription _onProfile;
};

// Lets others see the player's subscription, or not.
class SubscriptionVisibilitySettingsSwitch final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;

 private:
  void Switch();

  Ref<UIButton> _button;
  Ref<UISwitcher> _switcher;
};

}  // namespace game::purchases
