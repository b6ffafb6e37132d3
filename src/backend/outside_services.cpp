/*
 * Answers the client's requests by their path and keeps what it is sent. Post leads to the
 * collector, the sign-in or the message queue, and Page to payments or a plain page. The queue
 * needs its calls in order: IssueKey makes the key, IssueToken accepts an assertion signed with
 * it, and Publish accepts the token from that. Files and maps share one mutex that isn't
 * recursive, so a method that holds it mustn't call Append or another method that locks. Passwords
 * and received lines are on disk, while the key, tokens and open payments end with the object.
 */
#include "backend/outside_services.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

#include <algorithm>
#include <array>
#include <fstream>
#include <nlohmann/json.hpp>

#include "framework/logging/log_manager.h"
#include "framework/storage/base64.h"
#include "platform/core/format.h"
#include "platform/core/guid.h"
#include "platform/core/json_document.h"
#include "platform/storage/files.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

const LoggerOf<OutsideServices> s_log;

// The names are also those of the files. Since "queue" isn't among them, only Publish writes to
// that file.
constexpr std::array<std::string_view, 6> kServices = {"analytics", "attribution", "push", "crashes", "ads", "webshop"};
constexpr std::string_view kInvitation = "/page/invite";
constexpr std::string_view kPayment = "/page/pay/";
constexpr std::string_view kConfirmation = "/confirm";
// When so many are open, all of them are dropped at once, and their links answer 404 from then on.
constexpr std::size_t kMostOpenPayments = 1000;
constexpr std::uintmax_t kLargestFile = 8 << 20;
constexpr std::size_t kMostAccessTokens = 1000;
constexpr unsigned kKeyBits = 1024;  // The key protects nothing, and a longer one would hold up the server.

// Parsing and dumping again removes line breaks between the values, so that each record takes
// exactly one line of its file.
std::string OneLine(std::string_view json) { return ParseJson(json).dump() + '\n'; }

// The key is written without a password. The text belongs to the memory BIO and has no closing
// zero, so it is copied by its size before the BIO is freed.
std::string PemOf(EVP_PKEY* key) {
  const std::unique_ptr<BIO, decltype(&BIO_free)> memory(BIO_new(BIO_s_mem()), &BIO_free);
  PEM_write_bio_PrivateKey(memory.get(), key, nullptr, nullptr, 0, nullptr, nullptr);
  char* text = nullptr;
  const auto size = BIO_get_mem_data(memory.get(), &text);
  return {text, static_cast<std::size_t>(size)};
}

// Turns the URL alphabet into the usual one and restores the padding. A signature of 128 bytes
// comes as 171 characters: 171 % 4 is 3, so one '=' is added. A length that divides by 4 gets
// none, thanks to the outer % 4.
std::string FromBase64Url(std::string text) {
  std::ranges::replace(text, '-', '+');
  std::ranges::replace(text, '_', '/');
  return FromBase64(text.append((4 - text.size() % 4) % 4, '='));
}

// The signature follows the last dot and covers all that stands before it, header and claims with
// the dot between them. Before a key has been issued no token passes.
bool IsSignedBy(EVP_PKEY* key, const std::string& webToken) {
  const auto dot = webToken.rfind('.');
  if (!key || dot == std::string::npos) return false;
  const auto signature = FromBase64Url(webToken.substr(dot + 1));
  const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  // OpenSSL reports failures as 0 or as a negative number, so only 1 may count as success.
  return EVP_DigestVerifyInit(context.get(), nullptr, EVP_sha256(), nullptr, key) == 1 &&
         EVP_DigestVerify(context.get(), reinterpret_cast<const unsigned char*>(signature.data()), signature.size(),
                          reinterpret_cast<const unsigned char*>(webToken.data()), dot) == 1;
}

// Quotes are replaced too, so the text also fits into an attribute. The plus turns the char into
// an int, which makes '<' into "&#60;" rather than "&#<;". Other bytes stay as they are, and with
// them UTF-8.
std::string EscapeForPage(std::string_view text) {
  std::string escaped;
  for (const char c : text)
    escaped += std::string_view("<>&\"'").find(c) == std::string_view::npos ? std::string(1, c) : Format("&#{0};", +c);
  return escaped;
}

// A page of the payment service: what is said, and what may follow.
std::string ServicePage(std::string_view title, std::string_view text, std::string_view button = {}) {
  // The style goes in as an argument because its braces would be read as fields if it stood in the
  // format string.
  constexpr std::string_view kLook =
      "body{margin:0;min-height:100vh;display:grid;place-items:center;background:#0b1219;color:#f3efe4;font:20px "
      "sans-serif}main{max-width:26em;margin:1em;padding:2em;background:#1d2c39;border:1px solid "
      "#415a6e}h1{margin-top:0}a{display:inline-block;padding:.7em "
      "2em;background:#ffc847;color:#221703;font-weight:bold;text-decoration:none}";
  // Text and button are inserted as they are, since they may hold tags. Whoever calls this has to
  // escape what comes from elsewhere.
  return Format(
      "<!DOCTYPE html><html lang=en><meta charset=utf-8><meta name=viewport content='width=device-width'>"
      "<title>{0}</title><style>{1}</style><main><h1>{0}</h1><p>{2}</p>{3}</main>",
      title, kLook, text, button);
}

}  // namespace

WebAnswer OutsideServices::Post(const WebPost& request) {
  constexpr std::string_view kCollect = "/collect/";
  // A missing field read with at(), or one of the wrong type, throws a Json::exception, so a bad
  // body is answered with 400.
  try {
    // Has to come before the general prefix, or Collect would look for a service called "networks"
    // and answer 404. A wrong password also gets 200, with an empty token.
    if (request.path == "/collect/networks") {
      const auto record = ParseJson(request.body);
      return {200, Json{{"token",
                         SignIn(record.value("network", ""), record.value("name", ""), record.value("password", ""))}}
                       .dump()};
    }
    if (request.path.starts_with(kCollect)) return Collect(request.path.substr(kCollect.size()), request);
    if (request.path == "/s2s/v1/users/authorize") return Collect("webshop", request);
    if (request.path == "/queue/key") return IssueKey(request);
    if (request.path == "/queue/token") return IssueToken(request);
    // The topic between the two ends isn't looked at: all topics share one file.
    if (request.path.starts_with("/queue/v1/") && request.path.ends_with(":publish")) return Publish(request);
    return {404, ""};
  } catch (const FormatException&) {
    return {400, ""};
  } catch (const Json::exception&) {
    return {400, ""};
  }
}

WebAnswer OutsideServices::Page(std::string_view path) {
  if (path.starts_with(kPayment)) return PaymentPage(path.substr(kPayment.size()));
  // Stays set until the next installation asks for its attribution. It is atomic, so the mutex
  // isn't needed here.
  if (path.starts_with(kInvitation)) _isInvited = true;
  return {200, "<!DOCTYPE html><title>Stand-in</title><h1>Stand-in</h1><p>The game has opened this page:<p><code>" +
                   EscapeForPage(path) + "</code>"};
}

// The client knows where the pages of this host are.
std::string OutsideServices::OpenPayment(WebPayment payment) {
  const std::lock_guard lock(_mutex);
  if (_openPayments.size() >= kMostOpenPayments) _openPayments.clear();
  // Made before the payment is moved into the map, as its id may be empty afterwards. If the id is
  // open already, emplace keeps the earlier payment.
  auto address = "https://example.com/pay/" + payment.id;
  _openPayments.emplace(payment.id, std::move(payment));
  return address;
}

WebAnswer OutsideServices::PaymentPage(std::string_view address) {
  const bool isConfirmed = address.ends_with(kConfirmation);
  // "abc/confirm" has 11 characters and the ending 8, so 3 remain: "abc".
  const std::string id(address.substr(0, address.size() - (isConfirmed ? kConfirmation.size() : 0)));
  std::unique_lock lock(_mutex);
  const auto payment = _openPayments.find(id);
  if (payment == _openPayments.end())
    return {404,
            ServicePage("This link has ended", "It was paid already, or is too old. Nothing has been charged now.")};
  if (!isConfirmed) {
    // These names refer to the payment in the map, so the lock is held until the page is made.
    // Their order must follow the fields of WebPayment.
    const auto& [ignored, playerId, itemId, productId, description, price] = payment->second;
    // The link is relative: from /page/pay/abc it leads to /page/pay/abc/confirm.
    return {200, ServicePage("Your purchase", Format("{0}: <b>${1:F2}</b>", EscapeForPage(description), price),
                             Format("<a href='{0}{1}' rel=nofollow>Pay</a>", id, kConfirmation))};
  }
  auto node = _openPayments.extract(payment);  // A second click finds nothing to pay.
  // The delivery runs without the mutex, so it may take its time and call this object again
  // without a deadlock. The extracted node belongs to this call alone.
  lock.unlock();
  constexpr std::string_view kFailure = "That didn't work";
  try {
    // If nobody delivers, or the delivery is refused, the payment isn't put back and its link has
    // ended.
    if (_deliver && _deliver(node.mapped()))
      return {200, ServicePage("Thank you!", "Your purchase is waiting for you in the game.")};
    return {200, ServicePage(kFailure, "The game can't give you this purchase any more. You haven't been charged.")};
  } catch (const std::exception&) {  // The disk is full, for example.
    s_log.Error(std::current_exception(), "A payment can't be delivered");
    lock.lock();
    // Puts the payment back under its id, so the same link works again. In between, another click
    // was told that the link has ended.
    _openPayments.insert(std::move(node));
    // This page is already at ID/confirm, so "confirm" alone leads to the same address again.
    return {503, ServicePage(kFailure, "The game couldn't note your purchase. You haven't been charged.",
                             "<a href='confirm' rel=nofollow>Try again</a>")};
  }
}

std::string OutsideServices::SignIn(const std::string& network, const std::string& name, const std::string& password) {
  const std::lock_guard lock(_mutex);
  const auto file = _folder / "networks.json";
  // The file is read at each sign-in, so accounts outlast a restart, while the tokens are only in
  // memory.
  auto passwords = exists(file) ? Json::parse(ReadFile(file)) : Json::object();
  const auto account = network + " " + name;
  if (!passwords.contains(account)) {
    passwords[account] = password;
    std::filesystem::create_directories(_folder);
    ReplaceFile(file, passwords.dump());
  }
  if (passwords[account] != password) return "";
  const auto token = NewGuid();
  _networkTokens[token] = account;
  return token;
}

bool OutsideServices::IsTokenOf(const std::string& network, const std::string& name, const std::string& token) {
  const std::lock_guard lock(_mutex);
  const auto found = _networkTokens.find(token);
  // The account must be joined just as SignIn does it. The empty answer to a wrong password is
  // never stored as a token.
  return found != _networkTokens.end() && found->second == network + " " + name;
}

std::string OutsideServices::Received(const std::string& service) {
  const std::lock_guard lock(_mutex);
  // A file that doesn't exist yet reads as empty. Lines that have moved to the old file aren't
  // included.
  std::ifstream file(_folder / (service + ".jsonl"), std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

void OutsideServices::RevokeAccessTokens() {
  const std::lock_guard lock(_mutex);
  // The key stays, so a client that gets 401 from Publish can sign a new assertion and go on.
  _accessTokens.clear();
}

WebAnswer OutsideServices::Collect(const std::string& service, const WebPost& request) {
  if (std::ranges::find(kServices, service) == kServices.end()) return {404, ""};
  // Parsed before anything is written, so a malformed body leaves no line behind.
  const auto record = ParseJson(request.body);
  Append(service, record.dump() + '\n');
  auto answer = Json::object();
  if (service == "attribution") AnswerAttribution(record.contains("id"), answer);
  // A record with a topic is answered with a welcome message from that topic. Others get a token
  // made from the device's hash, so that a device which asks again while the server runs gets the
  // same one.
  if (service == "push" && record.contains("topic"))
    answer = {{"id", NewGuid()}, {"type", "welcome"}, {"title", "Welcome"}, {"from", record["topic"]}};
  else if (service == "push")
    answer["token"] = Format("stand-in-{0:X}", std::hash<std::string>()(record.value("device", "")));
  if (service == "webshop") answer["authorization_url"] = Format("http://{0}/page/hub/signed-in", request.host);
  // Raised without the mutex, so a handler may call this object. Missing fields arrive as empty
  // strings.
  if (service == "ads") AdWatched.Raise(record.value("user_id", ""), record.value("item_id", ""));
  return {200, answer.dump()};
}

// A player who installs the game after the invitation's page was opened has come by its link.
void OutsideServices::AnswerAttribution(bool isInstallation, nlohmann::ordered_json& answer) {
  // The exchange takes the invitation back in one step, so two phones can't both use it. A request
  // that isn't an installation stops before it and leaves the invitation for later.
  const bool isInvited = isInstallation && _isInvited.exchange(false);
  answer["af_status"] = isInvited ? "Non-organic" : "Organic";
  if (!isInvited) return;
  answer["media_source"] = "invitation";
  answer["campaign"] = "friends";
  answer["deep_link"] = {
      {"status", "FOUND"}, {"deep_link_value", "install_reward"}, {"is_deferred", true}, {"campaign_id", "friends"}};
}

WebAnswer OutsideServices::IssueKey(const WebPost& request) {
  const std::lock_guard lock(_mutex);
  // Made at the first request and kept, since later assertions are checked against it. If OpenSSL
  // fails, the pointer is null, the answer is 500, and the next request tries again.
  if (!_key) _key = {EVP_RSA_gen(kKeyBits), &EVP_PKEY_free};
  if (!_key) return {500, ""};
  return {200, Json{{"client_email", "client@stand-in.invalid"},
                    {"private_key", PemOf(_key.get())},
                    {"token_uri", Format("http://{0}/queue/token", request.host)}}
                   .dump()};
}

WebAnswer OutsideServices::IssueToken(const WebPost& request) {
  constexpr std::string_view kField = "assertion=";
  const auto start = request.body.find(kField);
  const std::lock_guard lock(_mutex);
  // Everything after "assertion=" up to the end of the body is taken as the token, so it has to be
  // the last field.
  if (start == std::string::npos || !IsSignedBy(_key.get(), request.body.substr(start + kField.size())))
    return {401, ""};
  if (_accessTokens.size() >= kMostAccessTokens) _accessTokens.clear();
  const auto token = NewGuid();
  // Kept with the prefix, so that Publish can compare the whole authorization header.
  _accessTokens.insert("Bearer " + token);
  return {200, Json{{"access_token", token}, {"expires_in", 3600}}.dump()};
}

WebAnswer OutsideServices::Publish(const WebPost& request) {
  // The lock lasts only for this if statement. Append locks the same mutex below and would wait
  // forever if it were still held.
  if (const std::lock_guard lock(_mutex); !_accessTokens.contains(request.authorization)) return {401, ""};
  const auto body = ParseJson(request.body);
  std::string lines;
  // All messages are decoded before the first is written, so one bad message rejects the whole
  // batch.
  for (const auto& message : body.at("messages")) lines += OneLine(FromBase64(message.at("data").get<std::string>()));
  Append("queue", lines);
  return {200, "{}"};
}

// A full file takes the place of the one before it.
void OutsideServices::Append(const std::string& service, const std::string& lines) {
  const std::lock_guard lock(_mutex);
  std::filesystem::create_directories(_folder);
  const auto file = _folder / (service + ".jsonl");
  // The size is checked before writing, so the last addition may carry a file beyond 8388608
  // bytes, and the next call then moves it away.
  if (exists(file) && file_size(file) > kLargestFile) rename(file, _folder / (service + ".old.jsonl"));
  // The stream is a temporary, so the file is closed before the lock is released, and Received
  // sees whole lines.
  std::ofstream(file, std::ios::app | std::ios::binary) << lines;
}

}  // namespace game
