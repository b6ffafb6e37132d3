#pragma once

#include <optional>

#include "platform/audio/sound.h"
#include "platform/media/video_player.h"
#include "platform/tasks/completion_source.h"
#include "platform/ui/canvas.h"
#include "platform/ui/selectable.h"

namespace game {

// The film that each start of the client shows and waits for. Players may skip it.
class IntroView final : public Component {
 public:
  void PrepareAndPlay();  // returns at once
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
  bool _isReady = false;
  TaskCompletionSource<> _completionSource;
  std::optional<Sound> _soundInstance;
};

}  // namespace game
