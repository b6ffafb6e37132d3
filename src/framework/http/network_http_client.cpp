/*
 * Carries out one HTTP exchange and turns however it ends into a NetworkResult. MakeRequest in the
 * header writes the request as JSON and passes a Call without types, whose `response` points to an
 * optional in its own coroutine; that stays alive because it awaits MakeCall. MakeCall sends the
 * body, checks the status, parses the answer into that optional and sorts exceptions into
 * cancelled, server or client errors. A metric goes out at the end on each of these paths. Texts
 * for the log and the metric pass through Mask first.
 */
#include "framework/http/network_http_client.h"

#include <chrono>

#include "framework/logging/log_manager.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using Clock = std::chrono::steady_clock;

const LoggerOf<EngineWebRequestNetworkHttpClient> s_log;

float MillisecondsSince(Clock::time_point begin) {
  // Whole milliseconds only: 1.9 ms counts as 1.
  return static_cast<float>(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - begin).count());
}

std::string Mask(std::string text, const std::string& secret) { return Replaced(std::move(text), secret, "***"); }

// The two errors of servers are known by their text, any other by its class as well.
std::string TextOf(const std::exception_ptr& error) {
  const bool isKnown = IsError<UnsuccessfulHttpCodeException>(error) || IsError<ConnectionToServerException>(error);
  return isKnown ? MessageOf(error) : Describe(error);
}

std::optional<std::string> FirstLineOf(const std::optional<NetworkError>& error, const std::string& secret) {
  if (!error) return {};
  // An unsuccessful status has a message of two lines, of which only the first is kept, as in
  // "ServerError: HttpCode: 404"; the answer's body stays out of the metric.
  const auto text =
      error->ClientError ? "ClientError: " + TextOf(error->ClientError) : "ServerError: " + TextOf(error->ServerError);
  return Mask(text.substr(0, text.find('\n')), secret);  // an error may quote the answer
}

}  // namespace

UnsuccessfulHttpCodeException::UnsuccessfulHttpCodeException(int httpCode, std::string responseRawBody)
    : Exception(Format("HttpCode: {0}\nResponseRawBody: {1}", httpCode, responseRawBody)),
      _httpCode(httpCode),
      _responseRawBody(std::move(responseRawBody)) {}

bool NetworkResult::HasHttpErrorCode(int errorHttpCode) const {
  // The status alone is not enough: an answer of 200 that cannot be parsed has an error and a
  // status, but no HTTP error code.
  return Error && IsError<UnsuccessfulHttpCodeException>(Error->ServerError) && HttpStatusCode == errorHttpCode;
}

std::string NetworkError::ToString() const {
  return "ClientError: " + TextOf(ClientError) + "\nServerError: " + TextOf(ServerError);
}

void WebRequestTimeMetricEvent::Visit(Fields& fields) {
  fields("name", Name);
  fields("path", Path);
  fields("durationInMilliSec", DurationInMilliSec);
  fields("deserializationDurationInMilliSec", DeserializationDurationInMilliSec);
  fields("networkTransportDurationInMilliSec", NetworkTransportDurationInMilliSec);
  fields("countPassedFramesFromSending", CountPassedFramesFromSending);
  fields("sendSizeInBytes", SendSizeInBytes);
  fields("receiveSizeInBytes", ReceiveSizeInBytes);
  fields("error", Error);
  fields("ip", Ip);
}

Task<NetworkResult> EngineWebRequestNetworkHttpClient::MakeCall(Call call) {
  const auto begin = Clock::now();
  const auto firstFrame = GameTime::FrameCount();
  const auto& secret = call.address.Secret;
  // Path and size are taken now because `call.body` is moved into the request below.
  // `call.address` is only copied from, which keeps `secret` valid to the end.
  WebRequestTimeMetricEvent metric{.Path = Mask(call.address.Url, secret),
                                   .SendSizeInBytes = static_cast<std::int64_t>(call.body.size())};
  NetworkResult result;
  try {
    s_log.Information("{0} {1} body: {2}", call.method, metric.Path, Mask(call.body, secret));
    const std::chrono::milliseconds timeLimit(
        call.timeoutSettings.value_or(_defaultTimeoutSettings).RequestAttemptTimeoutMs);
    const auto answer = co_await SendHttp({.method = call.method,
                                           .url = call.address.Url,
                                           .headers = {"accept: application/json", "Content-Type: application/json"},
                                           .body = std::move(call.body),
                                           .timeLimit = std::chrono::ceil<std::chrono::seconds>(timeLimit)},
                                          call.token);
    // Set before the checks, so a refused or unreadable answer keeps its status. It stays 0 when
    // SendHttp throws.
    result.HttpStatusCode = answer.status;
    metric.ReceiveSizeInBytes = static_cast<std::int64_t>(answer.body.size());
    const auto text = Mask(answer.body, secret);
    s_log.Information("{3} {0} {1} body: {2}", call.method, metric.Path, text, answer.status);

    // Caught further down in this same function and kept as the server's error. It carries the
    // masked text, since callers may print the body.
    if (answer.status < 200 || answer.status > 299) throw UnsuccessfulHttpCodeException(answer.status, text);
    const auto parsingBegin = Clock::now();
    // An empty answer leaves the response unset: no error, yet IsSuccess is false.
    if (!answer.body.empty()) FromJson(answer.body, call.response, *call.responseType);
    metric.DeserializationDurationInMilliSec = MillisecondsSince(parsingBegin);
    // Reached only after parsing, so a 201 becomes 200 on success but stays 201 when its body
    // cannot be read.
    result.HttpStatusCode = 200;
  } catch (const OperationCancelledException&) {
    // Cancelling is no error, so `Error` stays empty in the result and in the metric.
    result.IsCancelled = true;
  } catch (const UnsuccessfulHttpCodeException&) {
    result.Error = {.ServerError = std::current_exception()};
  } catch (const ConnectionToServerException&) {
    result.Error = {.ServerError = std::current_exception()};
  } catch (...) {
    // Whatever is left counts as the client's, such as an answer that is not valid JSON.
    result.Error = {.ClientError = std::current_exception()};
  }
  metric.DurationInMilliSec = MillisecondsSince(begin);
  // The remainder, not a measurement: 120 ms in all with 20 ms of parsing gives 100. When parsing
  // fails its time was never stored and is counted here.
  metric.NetworkTransportDurationInMilliSec = metric.DurationInMilliSec - metric.DeserializationDurationInMilliSec;
  metric.CountPassedFramesFromSending = static_cast<int>(GameTime::FrameCount() - firstFrame);
  metric.Error = FirstLineOf(result.Error, secret);
  _analyticTechStream->Send(std::move(metric));
  co_return result;
}

}  // namespace game
