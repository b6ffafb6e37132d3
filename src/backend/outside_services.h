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
//   GET  /page/pay/ID, ID/confirm   where a player pays, and what he is told then
#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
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

struct WebPayment {
  std::string id;  // whoever knows it can pay
  std::string playerId;
  std::string itemId;  // or "offer|part"
  std::string productId;
  std::string description;
  double price = 0;  // in dollars
};

// Usable from any thread.
class OutsideServices {
 public:
  // Gives the player what was paid for, and says whether he could have it. After an error he may pay again.
  using Deliver = std::function<bool(const WebPayment& payment)>;

  explicit OutsideServices(std::filesystem::path folder, Deliver deliver = nullptr)
      : _folder(std::move(folder)), _deliver(std::move(deliver)) {}

  WebAnswer Post(const WebPost& request);
  WebAnswer Page(std::string_view path);

  // Signs in to a network of another company, where the first password of a name is its own from then on. The token is
  // empty for a wrong one.
  std::string SignIn(const std::string& network, const std::string& name, const std::string& password);
  bool IsTokenOf(const std::string& network, const std::string& name, const std::string& token);

  // Makes a page on which that can be paid once, and returns its address.
  std::string OpenPayment(WebPayment payment);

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
  WebAnswer PaymentPage(std::string_view address);
  void Append(const std::string& service, const std::string& lines);

  const std::filesystem::path _folder;
  const Deliver _deliver;
  std::mutex _mutex;  // of the files and of all below
  std::shared_ptr<evp_pkey_st> _key;
  std::set<std::string> _accessTokens;
  std::map<std::string, std::string> _networkTokens;  // the account of each
  std::map<std::string, WebPayment> _openPayments;    // by their ids

  std::atomic<bool> _isInvited = false;
};

}  // namespace game
