// A developers' panel with the latest lines about sound. It does nothing but slide in unless AudioDebug says so.
#pragma once

#include <deque>
#include <optional>
#include <string>

#include "platform/scene/component.h"
#include "platform/tasks/task.h"
#include "platform/ui/keyboard.h"

namespace game {

class InputField;
class Label;
class UITweener;

struct AudioDebug {
  static inline bool EnableLogs = false;
};

class UIAudioLogger final : public Component {
 public:
  static void Add(const std::string& line);  // to the panel that has started last
  void Clear();

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
  void OnFrame() override;

 private:
  Task<> Appear();
  void Slide(bool isShown);
  void OnKey(Key key);

  Key _showHideKey = Key::F1;
  Key _clearKey = Key::F2;
  Key _filterKey = Key::F3;
  Ref<Label> _text;
  Ref<InputField> _filter;
  Ref<UITweener> _show;
  Ref<UITweener> _hide;
  std::deque<std::string> _events;  // newest first
  std::optional<bool> _shown;       // absent while it slides
};

}  // namespace game
