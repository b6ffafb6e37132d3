// A button with one look while it is selected and another while it isn't.
#pragma once

#include <functional>
#include <vector>

#include "platform/ui/image.h"
#include "platform/ui/selectable.h"
#include "ui/windows/ui_object.h"

namespace game {

class SwitchingButton final : public Component {
 public:
  using Needs = Components<Button, UIObject>;

  // For the needs and the triggers of tutorials: the element that was clicked, after each of its listeners.
  static Event<UIElementId>& ButtonClicked();

  void AddOnClickListener(std::function<void()> action);

  bool IsSelected() const { return _isSelected; }
  void SetSelected(bool value);  // only when it is another
  void SetSelected() { Show(true); }
  void SetDeselected() { Show(false); }

  void Visit(Fields& fields) override;

 private:
  void Show(bool isSelected);

  std::vector<Ref<Graphic>> _colorChangingGraphics;
  Ref<Image> _background;
  Ref<Sprite> _selectedBg;
  Color _selectedColor;
  Ref<Sprite> _deselectedBg;
  Color _deselectedColor;
  Ref<UIObject> _uiObject;  // if none is set, the one beside it
  Ref<Button> _button;      // likewise
  bool _isSelected = false;
  std::vector<Subscription> _onClicks;
};

}  // namespace game
