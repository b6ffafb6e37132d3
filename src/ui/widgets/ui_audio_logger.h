// A developers' panel with the latest lines about sound. It does nothing but slide in unless AudioDebug says so.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <ostream>
#include <string>
#include <string_view>

#include "platform/scene/game_object.h"
#include "platform/tasks/task.h"
#include "platform/ui/keyboard.h"

namespace game {

class InputField;
class Label;
class UITweener;

struct AudioDebug {
  static inline bool EnableLogs = false;
  static inline bool LogMissingEvents = false;
  // A hook for those who look for a sound that is missing. It does nothing by itself.
  static void Log(std::string_view /*message*/, Ref<GameObject> /*context*/, bool /*isMissing*/ = false) {}
};

class UIAudioLogger final : public Component {
 public:
  static void Add(const std::string& line);  // to the panel that has started last
  void Clear();
  void WriteTo(std::unique_ptr<std::ostream> file) { _file = std::move(file); }  // each new line too, until its end

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
  void OnFrame() override;
  void OnDestroy() override { _file.reset(); }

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
  std::unique_ptr<std::ostream> _file;
  std::deque<std::string> _events;  // newest first
  std::optional<bool> _shown;       // absent while it slides
};

}  // namespace game
