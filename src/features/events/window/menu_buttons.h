// The main menu's buttons that lead to the events window.
#pragma once

#include <memory>
#include <vector>

#include "features/events/window/event_page.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bars.h"

namespace game::events {

// To sprints and their leaderboards. Counts the rewards that wait.
class EventMainMenuButton final : public Component {
 public:
  Event<> OnOpenSprintEventWindow;

  void UpdateDataAndView(const Profile& profile);
  void ActivateOrangeFlag(bool isActive);  // the player's place in a leaderboard has changed
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.PassTo(this, OnOpenSprintEventWindow); }

 private:
  Ref<UIButton> _button;
  Ref<UINumericNotificator> _badge;
  Ref<GameObject> _newFlag;
  Ref<GameObject> _orangeFlag;
};

// To the gacha that runs, with the way to its guaranteed reward.
class GachaMainMenuButton final : public Component {
 public:
  Event<> OnOpenGachaWindow;

  void UpdateDataAndView(const Profile& profile, std::shared_ptr<IAssetProvider> assetProvider);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.PassTo(this, OnOpenGachaWindow); }

 private:
  Ref<UIButton> _button;
  Ref<ProgressBar> _progressSlider;
  Ref<EventPicture> _eventImage;
  Ref<GameObject> _unactiveGachaGraphic;  // in place of the picture while there is no gacha
  Ref<GameObject> _newFlag;
};

}  // namespace game::events
