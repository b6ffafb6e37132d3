#pragma once

#include <array>

#include "platform/core/event.h"
#include "ui/widgets/button.h"

namespace game {

// Has one look for on and another for off.
class UISwitcher final : public Component {
 public:
  Event<bool> onStateChanged;

  bool State() const { return _state; }
  void SetState(bool state);
  Ref<GameObject> FlagNew() const { return _flagNew; }

  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _stateOn;
  Ref<GameObject> _stateOff;
  Ref<GameObject> _flagNew;
  bool _state = false;
};

// The two buttons that turn a list's pages.
class ScrollButtonGroup {
 public:
  Ref<UIButton> Left() const { return _left; }
  Ref<UIButton> Right() const { return _right; }
  std::array<Ref<UIButton>, 2> Instances() const { return {_left, _right}; }

  void Visit(Fields& fields);

 private:
  Ref<UIButton> _left;
  Ref<UIButton> _right;
};

}  // namespace game
