// Stand-in sheets, in place of those that an outside service would show above the game: a consent form, a sign-in, a
// store, the share sheet.
//
//   const auto answer = co_await StandInSheet::Show({"Sign in", "What is your name?", {"Cancel", "Sign in"}, true});
//   if (answer.button == 1) SignIn(answer.text);
#pragma once

#include <string>
#include <vector>

#include "platform/scene/component.h"
#include "platform/tasks/completion_source.h"

namespace game {

class Button;
class InputField;
class Label;

class StandInSheet final : public Component {
 public:
  struct Request {
    std::string title;
    std::string text;
    std::vector<std::string> buttons;  // four at most
    bool hasField = false;
  };
  struct Answer {
    std::size_t button = 0;
    std::string text;
  };

  // Ends with the first button that is pressed, and then the sheet is gone. The close key presses the first of them.
  static Task<Answer> Show(Request request);

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override { _answer.TrySetCancelled(); }

 private:
  void Fill(const Request& request);

  Ref<Label> _title;
  Ref<Label> _text;
  Ref<InputField> _field;
  std::vector<Ref<Button>> _buttons;
  std::vector<Subscription> _clicks;
  TaskCompletionSource<Answer> _answer;
};

}  // namespace game
