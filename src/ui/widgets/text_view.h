// Views of one value, with or without a name and an icon.
#pragma once

#include <string>
#include <vector>

#include "platform/ui/image.h"
#include "platform/ui/label.h"

namespace game {

// Numbers go through the string overload, so overriding that one changes how both are shown. A
// derived class that overrides it hides the int overload from callers of its own type unless it
// brings it back with a using declaration.
class TextView : public Component {
 public:
  virtual void ApplyValue(const std::string& value) { _value->SetText(value); }
  void ApplyValue(int value) { ApplyValue(std::to_string(value)); }
  void ApplyValueColor(const Color& color) { _value->SetColor(color); }
  void Visit(Fields& fields) override { fields("_value", _value); }

 private:
  Ref<Label> _value;
};

class NamedParameterView : public TextView {
 public:
  void ApplyName(const std::string& name) { _name->SetText(name); }
  void ApplyNameColor(const Color& color) { _name->SetColor(color); }
  // _value is private to the base, so an override reaches it only by calling the base's Visit.
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _name;
};

class NamedParameterWithIconView : public NamedParameterView {
 public:
  void ApplyIcon(Ref<Sprite> icon) { _icon->SetSprite(icon); }
  void ApplyIconColor(const Color& color) { _icon->SetColor(color); }
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
};

// Also shows what the value is about to gain.
class RaisingNamedParameterView : public NamedParameterView {
 public:
  void ApplyIncrement(const std::string& increment);
  void IncrementSetActive(bool isActive);
  void Visit(Fields& fields) override;

 private:
  // May be absent, unlike the labels for name and value, which are used unchecked.
  Ref<Label> _increment;
  std::vector<Ref<Graphic>> _incrementGraphics;
};

}  // namespace game
