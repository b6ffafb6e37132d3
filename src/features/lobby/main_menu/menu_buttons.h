// The main menu's buttons that show something of the player's state.
#pragma once

#include <functional>

#include "platform/core/subscription.h"
#include "ui/widgets/button.h"

namespace protomodel::player {
struct Profile;
}

namespace game {
class ProgressBar;
}

namespace game::lobby {

// Marks the battle button while ranked matches can be played.
class LobbyBattleButton final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { Update(); }

 private:
  void Update();

  Ref<GameObject> _newBadge;
  Ref<GameObject> _rankedMark;
  Subscription _onProfile;
};

struct TroopsButtonModel {
  std::function<void()> OnClick;
  bool ShowTutorial = false;
};

class TroopsButtonView final : public Component {
 public:
  void Init(TroopsButtonModel model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();

  Ref<GameObject> _tutorialFinger;
  Ref<UIButton> _button;
  std::function<void()> _onClick;
};

// Shows its mark when some card is ready for a sub-level, a level or a mastery level.
class UpgradeNotificator final : public Component {
 public:
  void Visit(Fields& fields) override { fields("_mark", _mark); }

 protected:
  void OnWake() override;
  void OnEnable() override { Update(); }

 private:
  void Update();

  Ref<GameObject> _mark;
  Subscription _onProfile;
};

// Counts what waits for the player in the draws.
class DrawMainMenuButton final : public Component {
 public:
  Event<> OnClick;

  void UpdateView();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.PassTo(this, OnClick); }

 private:
  Ref<UIButton> _button;
  Ref<UINumericNotificator> _badge;
};

// Counts the rewards that wait on the rating road; without any its bar shows the way to the next one, which it names.
class RoadToGloryMainMenuButton final : public Component {
 public:
  Event<const std::string&> OnOpenWindow;  // with the fund where the rewards are, if the road itself has none

  void UpdateView(const protomodel::player::Profile& profile);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &RoadToGloryMainMenuButton::Open); }

 private:
  void Open() { OnOpenWindow.Raise(_fundToOpen); }

  Ref<UIButton> _button;
  Ref<UINumericNotificator> _badge;
  Ref<ProgressBar> _progress;
  Ref<Label> _goal;
  Ref<Label> _progressText;
  std::string _fundToOpen;
};

}  // namespace game::lobby
