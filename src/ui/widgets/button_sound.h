// Sounds of controls and texts.
#pragma once

#include <string>

#include "platform/audio/sound.h"
#include "platform/ui/label.h"
#include "platform/ui/selectable.h"

namespace game {

// With every click on the plain button beside it, also one that a UIButton is too busy for.
class ButtonSound final : public Component {
 public:
  using Needs = Components<Button>;

  void ClickSound();
  void SetEmitter(Ref<SoundEmitter> emitter) { _clickEmitter = emitter; }
  void Visit(Fields& fields) override { fields("_clickEmitter", _clickEmitter, "."); }

 protected:
  void OnEnable() override;
  void OnDisable() override { _onClick.End(); }

 private:
  Ref<SoundEmitter> _clickEmitter;  // may be left out
  Subscription _onClick;
};

// With every click on another control, such as a switch or a list, and each time when a slider is let go.
class ControlSound final : public Component, public Implements<IPointerUpHandler, IPointerClickHandler> {
 public:
  using Needs = Components<SoundEmitter>;

  void OnPointerUp(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
};

// Each time when the label beside it shows another text: a counter ticks.
class TextChangedAudioEventPlayer final : public Component {
 public:
  using Needs = Components<Label>;

  void Visit(Fields& fields) override { fields("_audioEventPath", _audioEventPath); }

 protected:
  void OnEnable() override;
  void OnDisable() override { _onText.End(); }

 private:
  std::string _audioEventPath;
  Subscription _onText;
};

}  // namespace game
