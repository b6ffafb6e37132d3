#include "net/auth/stand_in_identity.h"

#include "platform/core/text.h"
#include "platform/http/http.h"

namespace game {

Task<std::string> IdentifyStandIn(std::shared_ptr<ServerSettings> settings) {
  constexpr std::size_t kLongestName = 64;
  const auto status = settings->MasterServerUrl().value_or("");
  const auto url = status.substr(0, status.rfind('/')) + "/identity";
  const auto answer = co_await SendHttp({.url = url, .timeLimit = std::chrono::seconds(5)});
  if (answer.status != 200 || IsBlank(answer.body) || answer.body.size() > kLongestName)
    throw FormatException("The backend doesn't say who it is.");
  co_return answer.body;
}

}  // namespace game
