/*
 * Holds the steps of an operation that don't depend on the type of its response, so the templates
 * Ask and Answer can share them. Send delivers the request and stores the profile it finds through
 * profileOf; afterwards the operation raises its events, which read that stored profile.
 */
#include "meta/server/operations/operation.h"

#include "meta/items/item_parser.h"
#include "platform/core/text.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {

std::shared_ptr<protomodel::player::Profile> CurrentProfile() {
  if (auto profile = MetaServer::Profile()) return profile;
  throw InvalidOperationException("There is no profile before the first login.");
}

std::shared_ptr<protomodel::config::Config> CurrentConfig() {
  if (auto config = MetaServer::Config()) return config;
  throw InvalidOperationException("There is no configuration before the first login.");
}

Items ParseTokens(const std::vector<protomodel::String>& tokens) {
  Items items;
  const auto config = CurrentConfig();
  items.reserve(tokens.size());
  // Tokens that are blank or can't be parsed are left out, so 3 tokens with one blank give at most
  // 2 items.
  for (const auto& token : tokens) {
    if (IsBlank(token)) continue;
    if (auto item = ItemParser::TryParseToken(token, *config)) items.push_back(std::move(item));
  }
  return items;
}

// A refusal is Answered too, as just the presence of a response counts.
Verdict VerdictOf(const RpcResult<void>& result) {
  if (result.response) return Verdict::Answered;
  return result.IsUnknown() ? Verdict::Unknown : Verdict::Dropped;
}

Task<RpcResult<void>> Send(RpcRequest request, int retries, ProfileOf profileOf) {
  const auto server = MetaServer::Instance()->Server();
  // Copied before the request is moved away, to be asked after the wait.
  const auto token = request.options.token;
  auto result = co_await server->Send(std::move(request), retries);
  // A cancelled call counts as unanswered even if a response has come, and its profile isn't
  // applied.
  if (token.IsCancelled()) co_return RpcResult<void>();
  if (result.response && profileOf) server->ApplyServerProfile(profileOf(result.response));
  co_return result;
}

void RaiseProfileChanged() {
  if (const auto profile = MetaServer::Profile()) MetaServer::Raise<ProfileChangedEvent>(profile);
}

void RaiseItemsGained(const Items& items, ItemSource source) {
  if (!items.empty()) MetaServer::Raise<ItemGainedEvent>(items, std::move(source));
}

}  // namespace game
