// Input fields, in which players type, and how keys get there.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/ui/label.h"
#include "platform/ui/selectable.h"

namespace game {

enum class EditKey : std::uint8_t { Backspace, Delete, Left, Right, Home, End, Submit };

struct ITextHandler : virtual Object {
  virtual void OnText(std::string_view text) = 0;
  virtual void OnDraft(std::string_view text) = 0;
  virtual void OnEditKey(EditKey key) = 0;
  virtual Rect CaretPlace() const = 0;  // on the screen
};

// Called by the window; goes to the selected object.
class TextInput {
 public:
  static bool IsWanted();  // a field is being edited: keys belong to it
  static void Type(std::string_view text);
  static void Draft(std::string_view text);  // what an input method, as for Korean, makes of the keys so far
  static void Press(EditKey key);
  static std::optional<Rect> CaretPlace();  // on the screen; null where no field is being edited
};

// One line of text. It is edited while it is selected.
class InputField final : public Selectable, public Implements<ITextHandler> {
 public:
  Event<const std::string&> ValueChanged;
  Event<const std::string&> Submitted;
  Event<const std::string&> EditingEnded;

  const std::string& GetText() const { return _text; }
  void SetText(std::string text);
  void SetCharacterLimit(int limit);  // 0 for none
  void Focus();
  // The text's label, its placeholder, and the caret, which stands beside the text.
  void SetParts(Ref<Label> label, Ref<Graphic> placeholder, Ref<Graphic> caret);

  void OnText(std::string_view text) override;
  void OnDraft(std::string_view text) override;
  void OnEditKey(EditKey key) override;
  Rect CaretPlace() const override;
  void OnSelect() override;
  void OnDeselect() override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  void Replace(std::size_t from, std::size_t to, std::string_view text, bool isDraft = false);
  std::size_t Step(std::size_t from, int direction) const;
  void Show();
  void ScrollTo(float scroll);

  Ref<Label> _label;
  Ref<Graphic> _placeholder;
  Ref<Graphic> _caret;
  std::string _text;
  int _characterLimit = 0;
  std::size_t _position = 0;  // of the caret, in bytes
  std::size_t _draft = 0;     // so many before it are still the input method's
  float _scroll = 0;          // how far the label has moved
  bool _isEdited = false;
};

}  // namespace game
