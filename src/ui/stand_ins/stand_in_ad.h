#pragma once

#include <string>

#include "platform/scene/component.h"
#include "platform/tasks/task.h"

namespace game {

class Button;
class Image;
class Label;

// A picture that fills the screen during a countdown, in place of a video ad.
class StandInAd final : public Component {
 public:
  // Returns true when the countdown has run out, and false when the player has closed the ad before that.
  static Task<bool> Play(std::string placement);

  void Visit(Fields& fields) override;

 private:
  Ref<Label> _placement;
  Ref<Label> _countdown;
  Ref<Image> _progress;
  Ref<Button> _closeButton;
};

}  // namespace game
