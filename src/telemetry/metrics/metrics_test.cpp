/*
 * Tests the way of metrics from JSON text to the queue, and the counting of frame times. The queue
 * tests run the real publisher and client against a local web server that forwards to a simulated
 * backend, and compare the file which that backend writes with what was added. The frame tests
 * feed frames of chosen lengths to the tracker and read the event it sends.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <optional>

#include "backend/outside_services.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/testing/test_log.h"
#include "platform/http/http.h"
#include "platform/storage/files.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "telemetry/metrics/message_queue_client.h"
#include "telemetry/metrics/message_queue_publisher.h"
#include "telemetry/metrics/metric_json.h"
#include "telemetry/metrics/performance_metrics.h"
#include "telemetry/metrics/tech_metric_event_factory.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::HasSubstr;
using ::testing::Not;

class MessageQueueTest : public ::testing::Test {
 protected:
  MessageQueueTest() {
    TestLog::Install().Clear();
    const auto url = Format("http://127.0.0.1:{0}/queue", _server.WebPort());
    // Asks the backend directly and not through the server, so the key can be had even while the
    // queue is away, and after a replacement it is the new one.
    const auto loadKeyFile = [this, url](CancellationToken) {
      return FromResult(
          _services->Post({.path = "/queue/key", .host = Format("127.0.0.1:{0}", _server.WebPort())}).body);
    };
    _publisher = New<MessageQueuePublisher>(
        New<MessageQueueClient>(MessageQueueClient::Options{url + "/v1/topic:publish", "", loadKeyFile}), 10s);
  }
  ~MessageQueueTest() override {
    // Cancels the publisher's waits while the server and the backend still exist, as members are
    // destroyed after this body.
    _publisher->Dispose();
    FrameLoop::Shutdown();
  }

  // Numbers run on across calls, and _sent grows into the exact file expected, one message per
  // line. A lost, doubled or swapped message therefore makes the comparison fail.
  void Add(int count, std::size_t size = 0) {
    for (; count > 0; --count) {
      const auto message = JsonObjectText().Add("number", ++_count).Add("text", std::string(size, 'x')).Text();
      _publisher->AddMessage(message);
      _sent += message + '\n';
    }
  }

  bool HasAllInOrder() const {
    const auto file = _folder.Path() / "queue.jsonl";
    return exists(file) && ReadFile(file) == _sent;
  }

  static void Pass(std::chrono::seconds time) {
    Finish(Start([time]() -> Task<> { co_await Delay(time); }), 100ms);
  }

  void ExpectDelivery() {
    // The limit runs on the real clock, while each turn passes a second of the game's time, by
    // which the publisher keeps its interval.
    const auto latest = std::chrono::steady_clock::now() + 2min;
    while (!HasAllInOrder() && std::chrono::steady_clock::now() < latest) Pass(1s);
    EXPECT_TRUE(HasAllInOrder()) << TestLog::Install().Text();
  }

  const TemporaryFolder _folder;
  // The order of these members matters: the backend needs the folder, and the server's handler
  // needs the backend, so the server has to be destroyed before both.
  std::optional<OutsideServices> _services{std::in_place, _folder.Path()};
  std::atomic<bool> _isAway = false;
  FrameServer _server{{.post = [this](const WebPost& request) {
    // Above the publisher's own limit of 1 MiB, but below the backlog that the test builds up, so
    // sending that in one piece would fail.
    const bool isTooLarge = request.body.size() > 2'000'000;
    return _isAway || isTooLarge ? WebAnswer{503, ""} : _services->Post(request);
  }}};
  std::shared_ptr<MessageQueuePublisher> _publisher;
  std::string _sent;
  int _count = 0;
};

TEST_F(MessageQueueTest, NothingIsLostOrReorderedWhateverHappensToTheQueue) {
  Add(3);
  _publisher->Initialize().Forget();
  ExpectDelivery();

  _services->RevokeAccessTokens();
  Add(2);
  ExpectDelivery();

  // Meanwhile more gathers than one request may hold, and the queue comes back without its key.
  _isAway = true;
  // Eighteen messages of 200,000 characters are about 4.8 MB in Base64. Each takes some 267 kB, so
  // a slice holds three: a fourth would pass 1,048,576 bytes. Each pause is as long as the flush
  // interval, so rounds fail in between.
  for (int i = 0; i < 6; ++i) {
    Add(3, 200'000);
    Pass(10s);
  }
  EXPECT_FALSE(HasAllInOrder());
  // Replaced while _isAway is still set, since the handler then answers 503 without touching
  // _services.
  _services.emplace(_folder.Path());
  _isAway = false;
  ExpectDelivery();

  const auto log = TestLog::Install().Text();
  EXPECT_THAT(log, HasSubstr("Error during sending event"));
  EXPECT_THAT(log, AllOf(Not(HasSubstr("PRIVATE KEY")), Not(HasSubstr("Bearer")), Not(HasSubstr("assertion"))));
}

TEST(MetricJsonTest, WritesNumbersNamesAndTimesAsTheQueueExpectsThem) {
  // The lone byte A4 isn't valid UTF-8 and comes out as the replacement character EF BF BD. Its
  // literal is split because the b would otherwise be read as a further hex digit.
  EXPECT_EQ(JsonObjectText()
                .Add("whole", 3.0)
                .Add("single", 0.1f)
                .Add("level", LogLevel::Warning)
                .Add("none", std::optional<int>())
                .Add("cut", std::string("\xA4"
                                        "b"))
                .Text(),
            "{\"whole\":3.0,\"single\":0.1,\"level\":\"Warning\",\"none\":null,\"cut\":\"\xEF\xBF\xBD"
            "b\"}");
  // Digits are cut and not rounded: 456.7 ms gives .45 with two places.
  const auto time = std::chrono::sys_days(std::chrono::year(2024) / 2 / 9) + 7h + 5min + 3s + 456'700us;
  EXPECT_EQ(FormatTimestamp(time, 2), "2024-02-09 07:05:03.45");
}

class MetricsAndFlags final : public Implements<IAnalyticTechStream, IFeatureFlags> {
 public:
  std::vector<std::string> sent;

 private:
  Task<> Initialize() override { return CompletedTask(); }
  void SendEvent(MetricEvent metric) override { sent.push_back(ToMetricJson(metric.record.get(), *metric.type)); }
  bool IsActive(const std::string&) override { return true; }
  std::vector<std::string> GetActiveFlagIds() override { return {}; }
};

// The empty span sends nothing, and the five frames between the spans aren't counted. The lengths
// lie on both sides of bucket ends: 9 falls into the first, 10 and 17 into the second, 149 into
// the last and 150 into none.
TEST(FpsAnalyticTrackerTest, CountsOnlyTheFramesOfItsSpan) {
  const auto metrics = New<MetricsAndFlags>();
  const auto tracker = New<FpsAnalyticTracker>(metrics, metrics);
  tracker->Initialize("Empty");
  tracker->FlushMetrics();
  Frames(5);
  tracker->Initialize("Shop");
  for (const auto time : {9ms, 10ms, 17ms, 18ms, 32ms, 33ms, 149ms, 150ms}) Frames(1, time);
  tracker->FlushMetrics();
  EXPECT_THAT(metrics->sent, ElementsAre(HasSubstr(R"({"buckets":"[1,2,1,1,1,0,0,1]","controllerPath":"Shop")")));
}

}  // namespace
}  // namespace game
