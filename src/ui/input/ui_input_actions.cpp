#include "ui/input/ui_input_actions.h"

#include "platform/ui/input_field.h"

namespace game {
namespace {

constexpr Key kPrevContent = Key::LeftArrow;
constexpr Key kNextContent = Key::RightArrow;
constexpr Key kSwitchTab = Key::Tab;
constexpr Key kCloseWindow = Key::Escape;
constexpr Key kExitGame = Key::Escape;

float AxisBetween(Key low, Key high) {
  return static_cast<float>(Keyboard::IsPressed(high)) - static_cast<float>(Keyboard::IsPressed(low));
}

}  // namespace

UIInputActions::UIInputActions() { Keyboard::Presses().Subscribe(this, &UIInputActions::OnPress); }

Subscription UIInputActions::OnCloseWindow(std::function<void()> handler) {
  _onCloseWindowActions->push_front(std::move(handler));
  return Subscription(
      [handlers = _onCloseWindowActions, place = _onCloseWindowActions->begin()] { handlers->erase(place); });
}

Vector2 UIInputActions::Axis() const {
  if (!_isEnabled) return {};
  const Vector2 axis{AxisBetween(Key::LeftArrow, Key::RightArrow), AxisBetween(Key::DownArrow, Key::UpArrow)};
  const auto length = Length(axis);
  return length > 0 ? axis * (1 / length) : axis;
}

void UIInputActions::OnPress(Key key) {
  if (TextInput::IsWanted() && key != kCloseWindow) return;  // somebody is typing
  const bool isEnabled = _isEnabled;
  const bool isExitEnabled = _isExitEnabled;
  if (isEnabled && key == kPrevContent) OnPrevContent.Raise();
  if (isEnabled && key == kNextContent) OnNextContent.Raise();
  if (isEnabled && key == kSwitchTab) OnSwitchTab.Raise();
  if ((isEnabled || _isCloseExitEnabled) && key == kCloseWindow && !_onCloseWindowActions->empty()) {
    const auto handler = _onCloseWindowActions->front();  // may go while it runs
    handler();
  }
  if (isEnabled) OnHideTooltip.Raise();
  if (isExitEnabled && key == kExitGame) OnExitGame.Raise();
}

}  // namespace game
