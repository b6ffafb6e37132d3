/*
 * Plays sounds for clicks, let-go sliders and changing labels. Buttons and labels are heard
 * through subscriptions that last while the component is enabled, other controls through pointer
 * events.
 */
#include "ui/widgets/button_sound.h"

#include "platform/ui/slider.h"

namespace game {

void ButtonSound::OnEnable() {
  _onClick = GetComponent<Button>()->Clicked.Subscribe([this] { ClickSound(); });
}

void ButtonSound::ClickSound() {
  if (_clickEmitter) _clickEmitter->Play();
}

void ControlSound::OnPointerUp(PointerEvent& event) {
  const auto slider = GetComponent<Slider>();
  if (event.Button == PointerButton::Primary && slider && slider->CanInteract()) GetComponent<SoundEmitter>()->Play();
}

void ControlSound::OnPointerClick(PointerEvent& event) {
  const auto control = GetComponent<Selectable>();
  // Sliders are left out, as OnPointerUp has already played for them; otherwise one press would
  // sound twice.
  if (event.Button == PointerButton::Primary && control && control->CanInteract() && !control->As<Slider>())
    GetComponent<SoundEmitter>()->Play();
}

void TextChangedAudioEventPlayer::OnEnable() {
  _onText = GetComponent<Label>()->PreRender.Subscribe([this] { Sound::PlayOneShot(_audioEventPath); });
}

}  // namespace game
