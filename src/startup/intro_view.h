#pragma once

#include <optional>

#include "platform/audio/sound.h"
#include "platform/media/video_player.h"
#include "platform/tasks/completion_source.h"
#include "platform/ui/canvas.h"
#include "platform/ui/selectable.h"

namespace game {

// The film that is shown while the client starts. Players may skip it. An installation's first start shows it whole and
// waits for it; later ones have a short one, which they needn't wait for.
class IntroView final : public Component {
 public:
  void PrepareAndPlay();  // returns at once
  bool IsWhole() const { return _isWhole; }
  Task<> WaitUntilEnd() const { return _completionSource.Task(); }
  Task<> HideView();

  void Visit(Fields& fields) override;

 private:
  void OnPrepared();
  Task<> PlayInCalm();
  void Play();
  void OnFinished();
  void Complete() { _completionSource.TrySetResult(); }
  Task<> GiveUpLate();

  Ref<CanvasGroup> _canvasGroup;
  Ref<VideoPlayer> _videoPlayer;
  Ref<Button> _skipButton;
  Ref<TextAsset> _laterFilm;
  bool _isWhole = true;
  bool _isReady = false;
  TaskCompletionSource<> _completionSource;
  std::optional<Sound> _soundInstance;
};

}  // namespace game
