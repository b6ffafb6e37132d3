// Records a new player's first minutes, to learn how players learn the game. It is off unless its flag is set.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace protomodel::player {
struct Profile;
}

namespace game {

class IFeatureFlags;

// The port of the recording service. Any call may fail.
class ISessionRecorder : public virtual Object {
 public:
  virtual void SetUp(std::optional<int> framesPerSecond) = 0;  // begins a new session
  virtual void StartRecording() = 0;
  virtual void StopRecording() = 0;
  virtual void SetUserIdentifier(const std::string& id) = 0;
};

// Keeps small pictures of the screen in the folder "Recording" among the player's data. A new session replaces the
// last.
class PictureSessionRecorder final : public Implements<ISessionRecorder, IDisposable> {
 public:
  void SetUp(std::optional<int> framesPerSecond) override;
  void StartRecording() override;
  void StopRecording() override { _recording.Cancel(); }
  void SetUserIdentifier(const std::string& id) override;
  void Dispose() override { StopRecording(); }

 private:
  Task<> Record(CancellationToken token);

  std::filesystem::path _folder;
  int _framesPerSecond = 1;
  int _pictureCount = 0;
  CancellationTokenSource _recording;
};

// No failure of the service leaves this class.
class GameRecorderController final : public Object {
 public:
  GameRecorderController(std::shared_ptr<ISessionRecorder> recorder, std::shared_ptr<IFeatureFlags> featureFlags)
      : _recorder(std::move(recorder)), _featureFlags(std::move(featureFlags)) {}

  // Records for the configured number of minutes of game time. Start-up calls it for the tutorial's first battle.
  Task<> StartRecording(CancellationToken token = {});

 private:
  void TagWith(const protomodel::player::Profile* profile);

  const std::shared_ptr<ISessionRecorder> _recorder;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  std::string _tag;  // of the player who is recorded
};

}  // namespace game
