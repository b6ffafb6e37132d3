// Stands in for the outside services that the client talks to over HTTP. What they receive is kept as JSON lines, in
// one file of bounded size for each.
//
//   POST /collect/SERVICE           the collector: analytics, attribution, push, crashes, ads
//   POST /collect/networks          the sign-in of other companies' networks, which answers with a token
//   POST /s2s/v1/users/authorize    the web shop's sign-in link
//   POST /queue/key, /queue/token   the message queue's throw-away service account, and its access tokens
//   POST /queue/v1/TOPIC:publish    its messages go to queue.jsonl
//   GET  /page/...                  every link that the game opens in a browser; after /page/invite the next phone
//                                   that starts counts as brought by a friend
#pragma once

#include <atomic>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <nlohmann/json_fwd.hpp>
#include <set>
#include <string>
#include <string_view>

#include "net/server/frame_server.h"
#include "platform/core/event.h"

struct evp_pkey_st;

namespace game {

// Usable from any thread.
class OutsideServices {
 public:
  explicit OutsideServices(std::filesystem::path folder) : _folder(std::move(folder)) {}

  WebAnswer Post(const WebPost& request);
  WebAnswer Page(std::string_view path);

  // Signs in to a network of another company, where the first password of a name is its own from then on. The token is
  // empty for a wrong one.
  std::string SignIn(const std::string& network, const std::string& name, const std::string& password);
  bool IsTokenOf(const std::string& network, const std::string& name, const std::string& token);

  std::string Received(const std::string& service);  // the lines of its file
  void RevokeAccessTokens();

  // Raised on the server's thread with the player's id and the item's id of a rewarded ad that was watched.
  Event<const std::string&, const std::string&> AdWatched;

 private:
  WebAnswer Collect(const std::string& service, const WebPost& request);
  void AnswerAttribution(bool isInstallation, nlohmann::ordered_json& answer);
  WebAnswer IssueKey(const WebPost& request);
  WebAnswer IssueToken(const WebPost& request);
  WebAnswer Publish(const WebPost& request);
  void Append(const std::string& service, const std::string& lines);

  const std::filesystem::path _folder;
  std::mutex _mutex;  // of the files and of all below
  std::shared_ptr<evp_pkey_st> _key;
  std::set<std::string> _accessTokens;
  std::map<std::string, std::string> _networkTokens;  // the account of each

  std::atomic<bool> _isInvited = false;
};

}  // namespace game
