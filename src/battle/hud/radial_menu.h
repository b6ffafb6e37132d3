// A menu for fingers whose elements stand in a circle, the first one at the top and the others clockwise. The
// direction of the finger from the centre chooses one, and lifting the finger runs it.
#pragma once

#include <string>
#include <vector>

#include "platform/ui/rect_transform.h"

namespace game {
class Image;
class Label;
struct Finger;
}  // namespace game

namespace game::hud {

class UIRadialMenu;

class UIRadialMenuElement : public UIBehaviour {
 public:
  Ref<UIRadialMenu> parentMenu;

  virtual void OnTap() {}

  void SetOffset(float degrees);  // clockwise from the top
  void SetHighlighted(bool isHighlighted);
  const std::string& LabelTerm() const { return _label; }

  void Visit(Fields& fields) override;

 private:
  Ref<Image> _image;
  Color _highlightedColor;
  Color _unhighlightedColor;
  std::string _label;
};

class UIRadialMenu : public UIBehaviour {
 public:
  virtual void Show();
  virtual void Hide();

  // The element in this direction from the centre, of so many that the first one is turned by `globalOffset` degrees.
  static std::size_t IndexAt(Vector2 direction, std::size_t count, float globalOffset);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override { _fingers.clear(); }

 private:
  Vector2 LocalPositionOf(const Finger& finger) const;
  bool IsOver(const Finger& finger) const;
  void OnFingerDown(const Finger& finger);
  void OnFingerUpdate(const Finger& finger);
  void OnFingerUp(const Finger& finger);
  void Highlight(Ref<UIRadialMenuElement> element);

  std::vector<Ref<UIRadialMenuElement>> _elements;
  Ref<Label> _textLabel;
  Ref<Transform> _selectionFollowerContainer;  // turns toward the finger; may be left out
  bool _lazySelection = true;                  // a finger counts however far from the centre it is
  int _globalOffset = 0;

  std::vector<Subscription> _fingers;
  Ref<UIRadialMenuElement> _highlighted;
  bool _pressed = false;
};

// Keeps its object upright while those above it turn.
class UIRadialMenuForceDirection final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  float _forcedZRotation = 0;
};

}  // namespace game::hud
