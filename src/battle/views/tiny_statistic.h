// Measures how long parts of a battle's start take. The results stay in memory, for the debugger and for benchmarks.
#pragma once

#include <chrono>
#include <string>
#include <utility>

namespace game::views {

using MeasuredTime = std::chrono::steady_clock::duration;

// Records something about a part of the start, and ends with it.
class TinyRecorder {
 public:
  virtual ~TinyRecorder() = 0;
  const std::string& Name() const { return _name; }

 protected:
  explicit TinyRecorder(std::string name) : _name(std::move(name)) {}

 private:
  std::string _name;
};
inline TinyRecorder::~TinyRecorder() = default;

class TinyTimeRecorder final : public TinyRecorder {
 public:
  explicit TinyTimeRecorder(std::string name = {}) : TinyRecorder(std::move(name)) {}

  MeasuredTime Elapsed() const { return std::chrono::steady_clock::now() - _start; }

 private:
  std::chrono::steady_clock::time_point _start = std::chrono::steady_clock::now();
};

// Reports the time from its making to its end.
class StatisticTimeSpanCollector {
 public:
  explicit StatisticTimeSpanCollector(void (*report)(MeasuredTime)) : _report(report) {}
  StatisticTimeSpanCollector(const StatisticTimeSpanCollector&) = delete;
  ~StatisticTimeSpanCollector() { _report(_recorder.Elapsed()); }

 private:
  void (*_report)(MeasuredTime);
  TinyTimeRecorder _recorder;
};

// The time that the last warm-up of the view pool spent on copying templates.
class TinyStatistic {
 public:
  static TinyStatistic& Instance() {
    static TinyStatistic s_instance;
    return s_instance;
  }
  static void AddToInstance(MeasuredTime span) { Instance().AddInstantiateTimeSpan(span); }

  void Reset() { _instantiateTook = {}; }
  void AddInstantiateTimeSpan(MeasuredTime span) { _instantiateTook += span; }
  MeasuredTime InstantiateTook() const { return _instantiateTook; }

 private:
  MeasuredTime _instantiateTook{};
};

}  // namespace game::views
