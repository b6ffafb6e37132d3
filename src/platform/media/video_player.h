#pragma once

#include <memory>
#include <vector>

#include "platform/assets/asset_types.h"
#include "platform/core/event.h"
#include "platform/graphics/sprite.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"

namespace game {

class Film;

// Plays a film in the image of its object. Films are made by src/tools/films.
//
//   "Stage": { "Image": { "preservesAspect": true }, "VideoPlayer": { "clip": "Clues/Ambush.ivf" } }
class VideoPlayer final : public Component {
 public:
  // A film that can't be read is prepared, or ends, at once, and is dropped: then there is no clip any more.
  Event<> Prepared;  // the first picture is to be seen
  Event<> Ended;

  // Stops the one before. Nothing is seen until it is prepared.
  void SetClip(Ref<TextAsset> clip);
  bool HasClip() const { return static_cast<bool>(_clip); }
  void Prepare();
  void Play();                              // from the beginning
  void Stop() { _state = State::Stopped; }  // the last picture stays
  bool IsPlaying() const { return _state == State::Playing; }
  float Progress() const;  // from 0 to 1

  void Visit(Fields& fields) override { fields("clip", _clip); }

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnPause(bool isPaused) override;
  void OnDestroy() override { _reel = nullptr; }

 private:
  enum class State : std::uint8_t { Stopped, Preparing, Playing };
  struct Reel;

  Task<> ShowPicture(float second);
  void Show(Reel& reel);
  void Hide();
  void Finish();

  Ref<TextAsset> _clip;
  std::shared_ptr<Reel> _reel;  // of the clip
  std::shared_ptr<Sprite> _picture;
  State _state = State::Stopped;
  bool _isPaused = false;  // with the application
  bool _wasPaused = false;
  bool _isDecoding = false;
  float _seconds = 0;  // its length, once the first picture is there
  float _position = 0;
  float _shown = 0;  // the moment whose picture was asked for last
};

}  // namespace game
