/*
 * Runs the HTTP client against a local test server and checks how each kind of ending is
 * classified, what is sent, and that secrets are masked. AnswerTo picks a raw answer by path, the
 * client does a real exchange, and TechStream keeps the metrics so that tests can compare them
 * with the returned package. The log is shared between tests and is cleared before each one.
 */
#include "framework/http/network_http_client.h"

#include <gmock/gmock.h>

#include "framework/testing/test_log.h"
#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/test_server.h"

namespace game {
namespace {

using ::testing::HasSubstr;
using ::testing::StartsWith;

// Serves as the request and as the response, so it is both written and read as JSON.
struct Answer {
  int number = 0;
  std::string text;
  void Visit(Fields& fields) {
    fields("number", number);
    fields("text", text);
  }
};

// Compares the whole path, query included, so a known path with a query falls through to the 404.
std::string AnswerTo(const std::string& path) {
  const auto& answer = TestServer::Answer;
  // Has an unknown field and lacks `text`; the test expects both to be accepted.
  if (path == "/created") return answer("201 Created", R"({"number": 7, "other": []})");
  // 8 << 20 makes 8,388,608 characters; an answer cut short would lose its closing quote and fail
  // to parse.
  if (path == "/large") return answer("200 OK", R"({"text": ")" + std::string(8 << 20, 'x') + "\"}");
  if (path == "/empty") return answer("200 OK", "");
  if (path == "/broken") return answer("200 OK", "<html>");
  // The string is not closed, so parsing fails on a text that contains the secret.
  if (path == "/quoting") return answer("200 OK", R"({"text": "s3cret)");
  if (path == "/endless") return "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n";
  if (path == "/noise") return "What?\r\n\r\n";
  // Expected to be followed to /created, which ends as a success.
  if (path == "/moved") return "HTTP/1.1 302 Found\r\nLocation: /created\r\nContent-Length: 0\r\n\r\n";
  // Leads from HTTP to a local file, which must end as an error and not as the file's content.
  if (path == "/file") return "HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\nContent-Length: 0\r\n\r\n";
  if (path == "/silent") return "";
  return answer("404 Not Found", "Cannot find " + path);
}

class TechStream final : public Implements<IAnalyticTechStream> {
 public:
  Task<> Initialize() override { return CompletedTask(); }
  std::vector<WebRequestTimeMetricEvent> sent;

 private:
  void SendEvent(MetricEvent metric) override {
    // The cast is unchecked and relies on the client sending no other type of metric.
    sent.push_back(*std::static_pointer_cast<WebRequestTimeMetricEvent>(metric.record));
  }
};

class HttpClientTest : public ::testing::Test {
 protected:
  HttpClientTest() { TestLog::Install().Clear(); }

  TestServer _server{&AnswerTo};
  // Declared before `_client`, whose initializer uses it.
  std::shared_ptr<TechStream> _stream = New<TechStream>();
  std::shared_ptr<INetworkHttpClient> _client =
      New<EngineWebRequestNetworkHttpClient>(_stream, NetworkTimeoutSettings{60'000});
};

TEST_F(HttpClientTest, ClassifiesEveryEnd) {
  const struct {
    std::string url;
    int status;
    std::string error;
    // A status of 200 does not imply a response: the empty and the broken answer have none.
    bool hasResponse = false;
  } cases[] = {
      {_server.url + "/created", 200, "", true},
      {_server.url + "/moved", 200, "", true},
      {_server.url + "/large", 200, "", true},
      {_server.url + "/empty", 200, ""},
      {_server.url + "/broken", 200, "ClientError: game::FormatException: "},
      {_server.url + "/nowhere", 404, "ServerError: HttpCode: 404"},
      {_server.url + "/silent", 0, "ServerError: ConnectionError"},
      {_server.url + "/noise", 0, "ServerError: ProtocolError"},
      {_server.url + "/file", 0, "ServerError: ProtocolError"},
      {_server.url + "/endless", 0, "ServerError: DataProcessingError"},
      {"file:///etc/passwd", 0, "ServerError: ProtocolError"},
      {"http://127.0.0.1:1", 0, "ServerError: ConnectionError"},
  };
  for (const auto& [url, status, error, hasResponse] : cases) {
    // Only the silent path gets a limit, 600 ms taken up to one second; the 0 of the others
    // replaces the default of 60 seconds with no limit.
    const NetworkTimeoutSettings limit{url.ends_with("/silent") ? 600 : 0};
    const auto package = Finish(_client->MakeRequest<Answer>({url}, HttpMethod::POST, Answer{}, {}, limit));
    // The status is 0 wherever sending itself failed, even for /endless, which does send a status
    // line.
    EXPECT_EQ(package.HttpStatusCode, status) << url;
    EXPECT_EQ(package.IsSuccess(), hasResponse) << url;
    EXPECT_EQ(package.HasServerError(), error.starts_with("ServerError")) << url;
    // Asking for the package's own status must still give false for 200 and 0, since neither
    // belongs to an HTTP error.
    EXPECT_EQ(package.HasHttpErrorCode(status), status == 404) << url;
    EXPECT_EQ(package.IsClientException<FormatException>(), error.starts_with("ClientError")) << url;
    EXPECT_FALSE(package.IsClientException<Exception>()) << url;
    EXPECT_THAT(_stream->sent.back().Error.value_or(""), StartsWith(error)) << url;
    // Needed beside the line above, because every text starts with an empty one.
    EXPECT_EQ(_stream->sent.back().Error.has_value(), !error.empty()) << url;
  }
}

TEST_F(HttpClientTest, SendsItsBodyWithEveryMethodAndHidesSecrets) {
  const auto package =
      Finish(_client->MakeRequest<Answer>({_server.url + "/created?key=s3cret", "s3cret"}, HttpMethod::GET));
  EXPECT_THAT(_server.lastRequest, StartsWith("GET /created?key=s3cret HTTP/1.1\r\n"));
  EXPECT_THAT(_server.lastRequest, HasSubstr("\r\naccept: application/json\r\nContent-Type: application/json\r\n"));
  EXPECT_THAT(_server.lastRequest, ::testing::EndsWith("\r\n\r\nnull"));
  // Without a request object the body is the text null, 4 bytes, even with GET.
  EXPECT_EQ(_stream->sent.front().SendSizeInBytes, 4);
  EXPECT_EQ(_stream->sent.front().Path, _server.url + "/created?key=***");
  EXPECT_EQ(package.Error->ToString(),
            "ClientError: \nServerError: HttpCode: 404\nResponseRawBody: Cannot find /created?key=***");

  Finish(_client->MakeRequest<Answer>({_server.url + "/quoting", "s3cret"}, HttpMethod::GET));
  // The parsing error quotes the answer, so the mask must reach the error of the metric as well.
  EXPECT_THAT(_stream->sent.back().Error.value_or(""), HasSubstr("***"));
  Finish(_client->MakeRequest({_server.url + "/*", "*"}, HttpMethod::GET));
  EXPECT_EQ(_stream->sent.back().Path, _server.url + "/***");
  EXPECT_THAT(TestLog::Install().Text(),
              ::testing::AllOf(HasSubstr("/created?key=*** body: null"), ::testing::Not(HasSubstr("s3cret"))));
}

TEST_F(HttpClientTest, ACancelledRequestEndsAtOnce) {
  CancellationTokenSource source;
  const auto running = _client->MakeRequest({_server.url + "/silent"}, HttpMethod::DELETE, {}, source.Token());
  EXPECT_FALSE(running.IsDone());
  source.Cancel();
  // No frame is run between cancelling and this check: the task has to end within Cancel itself.
  ASSERT_TRUE(running.IsDone());
  const auto package = running.Result();
  EXPECT_TRUE(package.IsCancelled);
  // A cancelled request still sends its metric, without an error.
  EXPECT_FALSE(package.Error || package.HttpStatusCode || _stream->sent.front().Error);
  // The server would answer this path, but a token cancelled beforehand must win.
  EXPECT_TRUE(
      Finish(_client->MakeRequest({_server.url + "/created"}, HttpMethod::PUT, {}, source.Token())).IsCancelled);
}

}  // namespace
}  // namespace game
