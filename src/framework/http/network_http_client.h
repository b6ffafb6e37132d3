// JSON requests to web services other than the game's backend.
//
//   const auto package = co_await _http->MakeRequest<Prediction>({url, accessToken}, HttpMethod::POST, question);
//   if (package.IsSuccess()) Use(*package.Response);
#pragma once

#include <concepts>
#include <cstdint>
#include <exception>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "framework/http/analytic_tech_stream.h"
#include "platform/core/exact_error.h"
#include "platform/core/json.h"
#include "platform/http/http.h"

namespace game {

// Where a request goes. The secret, an access token for example, shows up in no log and no metric, whether it is part
// of the address or of a body.
struct NetworkAddress {
  std::string Url;
  std::string Secret = {};
};

struct NetworkTimeoutSettings {
  int RequestAttemptTimeoutMs = 0;  // taken up to the next whole second; 0 for no limit
};

// Stands for a request or a response without content.
struct NetworkEmptyRequest {};
struct NetworkEmptyResponse {
  void Visit(Fields&) {}
};

// The server answered with another status than 200 to 299.
class UnsuccessfulHttpCodeException : public Exception {
 public:
  UnsuccessfulHttpCodeException(int httpCode, std::string responseRawBody);
  int HttpCode() const { return _httpCode; }
  const std::string& ResponseRawBody() const { return _responseRawBody; }

 private:
  int _httpCode;
  std::string _responseRawBody;
};

// Why there is no response: one of the two is set. The server's are an UnsuccessfulHttpCodeException or a
// ConnectionToServerException.
struct NetworkError {
  std::exception_ptr ClientError;
  std::exception_ptr ServerError;
  std::string ToString() const;
};

struct NetworkResult {
  std::optional<NetworkError> Error;
  int HttpStatusCode = 0;  // 200 for every success
  bool IsCancelled = false;

  bool HasServerError() const { return Error && Error->ServerError; }
  bool HasHttpErrorCode(int errorHttpCode) const;
  // Only that very class counts, not one derived from it.
  template <class T>
  bool IsClientException() const {
    return Error && IsExactly<T>(Error->ClientError);
  }
};

template <class TRequest, class TResponse>
struct NetworkPackage : NetworkResult {
  TRequest Request;
  std::optional<TResponse> Response;  // absent also when the server's answer was empty
  bool IsSuccess() const { return Response && !Error && !IsCancelled; }
};

class INetworkHttpClient : public virtual Object {
 public:
  // Never fails: what went wrong stands in the package.
  template <class TResponse = NetworkEmptyResponse, class TRequest = NetworkEmptyRequest>
  Task<NetworkPackage<TRequest, TResponse>> MakeRequest(NetworkAddress address, HttpMethod method,
                                                        TRequest requestObject = {}, CancellationToken token = {},
                                                        std::optional<NetworkTimeoutSettings> timeoutSettings = {}) {
    Call call{std::move(address), method, "null", std::move(token), timeoutSettings};
    if constexpr (!std::same_as<TRequest, NetworkEmptyRequest>) call.body = ToJson(requestObject);
    std::optional<TResponse> response;
    call.response = &response;
    call.responseType = &FieldTypeOf<std::optional<TResponse>>();
    auto result = co_await MakeCall(std::move(call));
    if (result.Error) response.reset();  // what was read before the fault
    co_return {std::move(result), std::move(requestObject), std::move(response)};
  }

 protected:
  struct Call {
    NetworkAddress address;
    HttpMethod method;
    std::string body;
    CancellationToken token;
    std::optional<NetworkTimeoutSettings> timeoutSettings;
    void* response = nullptr;  // an optional record, set when the server answers with one
    const FieldType* responseType = nullptr;
  };

 private:
  virtual Task<NetworkResult> MakeCall(Call call) = 0;
};

// The timing and size of one exchange.
struct WebRequestTimeMetricEvent {
  std::string Name = "clientServerRequests";
  std::string Path;
  float DurationInMilliSec = 0;
  float DeserializationDurationInMilliSec = 0;
  float NetworkTransportDurationInMilliSec = 0;
  int CountPassedFramesFromSending = 0;
  std::int64_t SendSizeInBytes = 0;
  std::int64_t ReceiveSizeInBytes = 0;
  std::optional<std::string> Error;
  std::optional<std::string> Ip;

  void Visit(Fields& fields);
};

class EngineWebRequestNetworkHttpClient final : public Implements<INetworkHttpClient> {
 public:
  EngineWebRequestNetworkHttpClient(std::shared_ptr<IAnalyticTechStream> analyticTechStream,
                                    NetworkTimeoutSettings defaultTimeoutSettings)
      : _analyticTechStream(std::move(analyticTechStream)), _defaultTimeoutSettings(defaultTimeoutSettings) {}

 private:
  Task<NetworkResult> MakeCall(Call call) override;

  std::shared_ptr<IAnalyticTechStream> _analyticTechStream;
  NetworkTimeoutSettings _defaultTimeoutSettings;
};

}  // namespace game
