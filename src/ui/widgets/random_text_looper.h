// Hints that take turns in a label.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "framework/scene/timer.h"
#include "platform/localisation/localized_text.h"

namespace game {

// Shows every hint once, in random order, before any comes again.
class RandomTextLooper final : public Component {
 public:
  struct Localization {
    std::string key;
    void Visit(Fields& fields) { fields("key", key); }
  };

  void TryInit();
  void InitHints() { _localizationsToApply = _localizations; }  // all are due again
  void NextHint();
  // Shows this text now, for so much longer than others.
  void AddHintAsNext(std::string term, float appendShowTime);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { TryInit(); }
  void OnFrame() override;

 private:
  std::vector<Localization> _localizations;
  Ref<LocalizedText> _localizationTarget;
  float _showTime = 5;  // seconds
  std::vector<Localization> _localizationsToApply;
  std::optional<AutoRepeatingTimer> _timer;
};

}  // namespace game
