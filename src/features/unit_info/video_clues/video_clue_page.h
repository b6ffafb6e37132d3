#pragma once

#include <string>

#include "platform/assets/assets.h"
#include "platform/localisation/localized_text.h"
#include "platform/media/video_player.h"
#include "platform/ui/image.h"
#include "ui/visual/card_looks.h"
#include "ui/widgets/button.h"

namespace game::unit_info {

// Shows one clue: a film that the player starts by the button over it.
class MetaVideoCluePopupPage final : public Component {
 public:
  Event<> Watched;  // to its end

  void Initialize(const ClueResource& clue);  // once
  void StopPlayer();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  Task<> LoadFilm(std::string address);
  void Play();
  void ShowPlayButton();
  void OnVideoEnd();

  Ref<LocalizedText> _title;
  Ref<VideoPlayer> _player;
  Ref<GameObject> _progressBar;
  Ref<Image> _progress;
  Ref<UIButton> _playButton;

  AssetHandle<TextAsset> _film;
};

}  // namespace game::unit_info
