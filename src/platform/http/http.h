// Exchanges over HTTP and HTTPS. No other protocol is spoken, also when a server redirects to one, and none that is
// encrypted goes on in the clear.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/core/errors.h"
#include "platform/tasks/task.h"

namespace game {

enum class HttpMethod : std::uint8_t { GET, POST, PUT, DELETE };

struct HttpRequest {
  HttpMethod method = HttpMethod::GET;
  std::string url;
  std::vector<std::string> headers = {};   // "accept: text/plain"
  std::string body = {};                   // goes with every method
  std::chrono::milliseconds timeLimit{0};  // of the whole exchange; 0 for none
  std::chrono::seconds longestSilence{0};  // until the server is reached, and between its data; 0 for any
};

struct HttpResponse {
  int status = 0;
  std::string body;  // an answer beyond 32 MB is refused
};

enum class HttpFailure : std::uint8_t {
  ConnectionError,      // unreachable, too slow, or lost in mid-answer
  ProtocolError,        // something answers, but not as a web server should
  DataProcessingError,  // the answer is too large
};

// No answer came. The reason is the inner error.
class ConnectionToServerException : public Exception {
 public:
  ConnectionToServerException(HttpFailure outcome, const std::string& reason);
};

// The answer, whatever its status. All exchanges run on one thread of their own; cancelling ends one at once.
Task<HttpResponse> SendHttp(HttpRequest request, CancellationToken token = {});

}  // namespace game
