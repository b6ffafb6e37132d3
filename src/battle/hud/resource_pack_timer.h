#pragma once

#include "platform/scene/component.h"

namespace game {
class Image;
class Label;
}  // namespace game

namespace game::lockstep {
class Session;
}

namespace game::hud {

// Counts down to the next supply drop. It hides itself when none will follow.
class ResourcePackTimer final : public Component {
 public:
  void SetCustomTime(int customSeconds);  // from now on, in place of the battle's schedule
  void Hide();

  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  void Show(int elapsed);

  Ref<Label> _timerText;
  Ref<Label> _timerDescText;
  Ref<Image> _progressBar;
  bool _invertProgressBar = true;

  // The wait that is running, in seconds of the battle.
  int _start = 0;
  int _interval = 0;
  int _shownSecond = -1;
  bool _customTimer = false;
};

}  // namespace game::hud
