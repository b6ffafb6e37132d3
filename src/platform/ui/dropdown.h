// A control that shows one of several texts and offers the others.
#pragma once

#include <string>
#include <vector>

#include "platform/ui/label.h"
#include "platform/ui/selectable.h"

namespace game {

class Dropdown final : public Selectable, public Implements<IPointerClickHandler> {
 public:
  Event<int> ValueChanged;
  Event<bool> Toggled;  // with whether the list is open now

  void SetOptions(std::vector<std::string> options);
  int Value() const { return _value; }  // the position of what is chosen
  void SetValue(int value);
  void SetValueSilently(int value);

  // The choice's label, the list, and the button in it that is the pattern for its entries. A template may also have a
  // "chosenEntry", which is the pattern for the present choice, and a ScrollView in its list. That list then keeps to
  // the screen, whichever side of the choice has the room.
  void SetParts(Ref<Label> label, Ref<RectTransform> list, Ref<Button> entry);

  bool IsOpen() const { return _isOpen; }
  void Open();
  void Close();

  void OnPointerClick(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  void Place(const RectTransform& chosen);
  void TurnOver();

  Ref<Label> _label;
  Ref<RectTransform> _list;
  Ref<Button> _entry;
  Ref<Button> _chosenEntry;
  std::vector<std::string> _options;
  std::vector<Ref<Button>> _entries;
  int _value = 0;
  bool _isOpen = false;
  bool _isAbove = false;  // the list
  float _openedAt = 0;    // how high on the screen it stood when the list opened
};

}  // namespace game
