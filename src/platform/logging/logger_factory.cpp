/*
 * Builds one line of text from a log call and hands it to each sink in turn, on the thread that
 * logs. A FactoryLogger adds its category and drops levels below the minimum; the factory puts the
 * prefix in front and the exception behind. The console sink writes at once, while the file sink
 * queues lines for a worker thread, so the factory has to be disposed of to wait for them.
 */
#include "platform/logging/logger_factory.h"

#include <spdlog/async_logger.h>
#include <spdlog/details/thread_pool.h>
#include <spdlog/sinks/basic_file_sink.h>

#include <cstdio>
#include <utility>

#include "platform/core/date_time.h"
#include "platform/logging/console.h"

namespace game {
namespace {

// When so many lines wait for the disk, the thread that logs waits too.
constexpr std::size_t kLongestQueue = 2048;

// The day comes before the month, padded with zeros: the ninth of May begins with "09/05/".
// Rounding down to the day leaves a time of day that is never negative.
std::string TimeText(DateTime time) {
  const auto day = std::chrono::floor<std::chrono::days>(time);
  const std::chrono::year_month_day date(day);
  const TimeParts parts(time - day);
  return fmt::format("{:02}/{:02}/{:04} {:02}:{:02}:{:02}.{:03}", static_cast<unsigned>(date.day()),
                     static_cast<unsigned>(date.month()), static_cast<int>(date.year()), parts.hours, parts.minutes,
                     parts.seconds, parts.milliseconds);
}

// A sink's failure can't be logged: that would call the sink again.
template <class Call>
void CallSink(const ILogSink& sink, Call call) {
  // Catching everything here also lets the loops over the sinks go on to the next one.
  try {
    call();
  } catch (...) {
    std::fprintf(stderr, "%s failed: %s\n", ClassNameOf(sink).c_str(), MessageOf(std::current_exception()).c_str());
  }
}

}  // namespace

// Stays outside the unnamed namespace, because the factory's header names it as a friend. It
// shares the factory, which therefore lives as long as its loggers.
class FactoryLogger final : public Implements<ILogger> {
 public:
  FactoryLogger(std::shared_ptr<LoggerFactory> factory, std::string categoryName)
      : _factory(std::move(factory)), _categoryName(std::move(categoryName)) {}

  // With Warning as the minimum, Information is dropped and Error passes. None as the minimum
  // turns everything off, as no level is both at least None and below it.
  bool IsEnabled(LogLevel level) const override { return level >= _factory->_minimumLevel && level < LogLevel::None; }
  void Log(LogLevel level, const std::string& message, const std::exception_ptr& exception) override {
    if (IsEnabled(level)) _factory->Log(level, _categoryName, message, exception);
  }

 private:
  std::shared_ptr<LoggerFactory> _factory;
  std::string _categoryName;
};

LoggerFactory::LoggerFactory(LogLevel minimumLevel, std::string prefix, std::vector<std::shared_ptr<ILogSink>> sinks)
    : _minimumLevel(minimumLevel), _prefix(std::move(prefix)), _sinks(std::move(sinks)) {}

std::shared_ptr<ILogger> LoggerFactory::CreateLogger(std::string categoryName) {
  return New<FactoryLogger>(SharedOf(this), std::move(categoryName));
}

void LoggerFactory::Log(LogLevel level, const std::string& categoryName, const std::string& message,
                        const std::exception_ptr& exception) const {
  // The message is added after the prefix has been formatted, so braces in it are not taken for
  // placeholders.
  LogEntry entry{level, exception, Format(_prefix, TimeText(DeviceClock::UtcNow()), level, categoryName) + message};
  if (exception) entry.text += "\n" + Describe(exception);
  for (const auto& sink : _sinks) CallSink(*sink, [&] { sink->Post(entry); });
}

void LoggerFactory::Dispose() {
  for (const auto& sink : _sinks) CallSink(*sink, [&] { sink->Close(); });
}

void ConsoleLogSink::Post(const LogEntry& entry) {
  if (entry.level >= LogLevel::Error)
    Console::Error(entry.text);
  else if (entry.level == LogLevel::Warning)
    Console::Warning(entry.text);
  else
    Console::Log(entry.text);
}

FileLogSink::FileLogSink(const std::filesystem::path& file)
    : _thread(std::make_shared<spdlog::details::thread_pool>(kLongestQueue, 1)),
      _logger(std::make_shared<spdlog::async_logger>(
          "file", std::make_shared<spdlog::sinks::basic_file_sink_mt>(file.string()), _thread)) {
  // The line already has its prefix, so spdlog must add none of its own.
  _logger->set_pattern("%v");
  _logger->flush_on(spdlog::level::trace);  // a crash loses only what still waits
}

void FileLogSink::Post(const LogEntry& entry) { _logger->log(spdlog::level::info, entry.text); }

void FileLogSink::Close() {
  // The level goes first: a later Post is then dropped before it would look for the thread pool,
  // which the next line destroys.
  _logger->set_level(spdlog::level::off);
  _thread.reset();  // writes what waits, then ends
}

}  // namespace game
