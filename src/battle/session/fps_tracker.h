// Samples the frame time once a second while a battle runs. It leaves out the beginning, and the moments after the
// application has regained the focus.
#pragma once

#include <span>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game::session {

class FPSTracker final : public Implements<IDisposable> {
 public:
  FPSTracker();  // from then on it runs with each battle
  void Dispose() override;

  void Run();  // keeps the samples that it has
  void Stop();

  // All are 0 without samples. "Min" means of the slowest fifth, or of all where there are fewer than ten.
  int GetAverageMS() const;
  int GetMedianMS() const;
  int GetAverageMinMS() const;
  int GetMedianMinMS() const;
  int GetAverageFPS() const;
  int GetMedianFPS() const;
  int GetAverageMinFPS() const;
  int GetMedianMinFPS() const;
  int GetMinFPS() const;  // of the slowest frame; 1 without samples

 private:
  Task<> CollectData(CancellationToken token);
  void CollectDataTick();
  std::span<const float> GetSlowest() const;

  std::vector<float> _dt;  // seconds, rising
  CancellationTokenSource _cancellationTokenSource;
  std::vector<Subscription> _subscriptions;
  bool _isFocused = true;  // what the application last said
  bool _hasFocus = true;   // what the last sample saw
  int _framesToSkip = 0;
  float _warmupTimer = 10;  // runs down by the sampled frame times
};

}  // namespace game::session
