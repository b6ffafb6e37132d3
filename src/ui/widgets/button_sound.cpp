#include "ui/widgets/button_sound.h"

namespace game {

void ButtonSound::OnEnable() {
  _onClick = GetComponent<Button>()->Clicked.Subscribe([this] { ClickSound(); });
}

void ButtonSound::ClickSound() {
  if (_clickEmitter) _clickEmitter->Play();
}

void TextChangedAudioEventPlayer::OnEnable() {
  _onText = GetComponent<Label>()->PreRender.Subscribe([this] { Sound::PlayOneShot(_audioEventPath); });
}

}  // namespace game
