/*
 * Publishes batches of Base64 messages over HTTP with a bearer token that it obtains and renews
 * itself. Publish asks for a token when the stored one has run out; RefreshAccessToken then loads
 * the account if there is none, signs a web token with its key and trades that for an access
 * token. The account, the token and its end are kept between calls, and resetting one of them is
 * how a refusal makes a later step fetch it again.
 */
#include "telemetry/metrics/message_queue_client.h"

#include <openssl/evp.h>
#include <openssl/pem.h>

#include <algorithm>

#include "framework/http/network_http_client.h"
#include "framework/storage/base64.h"
#include "framework/time/time_service.h"
#include "platform/core/format.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "telemetry/metrics/metric_json.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kTimeLimit = 30s;
// Taken off a token's lifetime, so that it doesn't run out while a request is on its way.
constexpr auto kRefreshAhead = 60s;
constexpr int kBadRequest = 400;
constexpr int kUnauthorized = 401;

struct TokenResponse {
  std::string accessToken;
  int expiresIn = 0;  // seconds

  void Visit(Fields& fields) {
    fields("access_token", accessToken);
    fields("expires_in", expiresIn);
  }
};

// The parser's own errors quote the text, which holds a secret here.
template <class T>
T ReadSecret(const std::string& json, std::string_view what) {
  try {
    return FromJson<T>(json);
  } catch (const FormatException&) {
    throw FormatException(Format("The {0} can't be read.", what));
  }
}

// Web tokens use the URL alphabet without padding: the bytes FB FF are "+/8=" in Base64 and become
// "-_8".
std::string ToBase64Url(const std::string& bytes) {
  auto text = ToBase64(bytes);
  std::ranges::replace(text, '+', '-');
  std::ranges::replace(text, '/', '_');
  std::erase(text, '=');
  return text;
}

std::string SignRs256(const std::string& text, const std::string& privateKey) {
  // The BIO reads the key's text in place and doesn't copy it, so privateKey has to outlive it.
  const std::unique_ptr<BIO, decltype(&BIO_free)> pem(
      BIO_new_mem_buf(privateKey.data(), static_cast<int>(privateKey.size())), &BIO_free);
  // Without a callback OpenSSL takes the last argument as the passphrase; a null there would make
  // it ask on the terminal for an encrypted key.
  const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
      PEM_read_bio_PrivateKey(pem.get(), nullptr, nullptr, const_cast<char*>("")), &EVP_PKEY_free);
  const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  // The key's size is an upper bound for the signature, 256 bytes for a key of 2048 bits; signing
  // sets size to the real length, to which the result is cut.
  std::string signature(key ? EVP_PKEY_get_size(key.get()) : 0, '\0');
  auto size = signature.size();
  if (!key || EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, key.get()) != 1 ||
      EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(signature.data()), &size,
                     reinterpret_cast<const unsigned char*>(text.data()), text.size()) != 1)
    throw FormatException("The service account's key can't sign.");
  return signature.substr(0, size);
}

// The signature covers the encoded header and claims with the dot between them, so exactly this
// text has to be sent.
std::string MakeWebToken(const std::string& claims, const std::string& privateKey) {
  const auto signedPart = ToBase64Url(R"({"alg":"RS256","typ":"JWT"})") + '.' + ToBase64Url(claims);
  return signedPart + '.' + ToBase64Url(SignRs256(signedPart, privateKey));
}

Task<HttpResponse> Post(std::string url, std::vector<std::string> headers, std::string body, CancellationToken token) {
  return SendHttp({HttpMethod::POST, std::move(url), std::move(headers), std::move(body), kTimeLimit}, token);
}

}  // namespace

void MessageQueueClient::ServiceAccount::Visit(Fields& fields) {
  fields("client_email", email);
  fields("private_key", privateKey);
  fields("token_uri", tokenUrl);
}

// The account is assigned last, so a failed load or parse leaves the former one in place.
Task<> MessageQueueClient::Initialize(CancellationToken token) {
  _account = ReadSecret<ServiceAccount>(co_await _options.loadKeyFile(token), "service account's key file");
}

Task<> MessageQueueClient::Publish(std::vector<std::string> messages, CancellationToken token) {
  std::string body = R"({"messages":[)";
  // Base64 needs no escaping in JSON. Each element ends in a comma, and the last comma becomes the
  // closing bracket, so at least one message is required: "QQ==" gives
  // {"messages":[{"data":"QQ=="}]}.
  for (const auto& data : messages) body.append(R"({"data":")").append(data).append(R"("},)");
  body.back() = ']';
  body += '}';

  // A token that the queue has withdrawn before its time gets one replacement.
  for (int attempts = 2; attempts-- > 0;) {
    // The end starts at zero, so the first call fetches a token here; a 401 sets it back to zero
    // for the same effect.
    if (GameTime::SinceStart() >= _accessTokenEnd) co_await RefreshAccessToken(token);
    std::vector<std::string> headers = {"Content-Type: application/json", "Authorization: Bearer " + _accessToken,
                                        "Expect:"};  // or a large request waits for the server's go-ahead
    const auto response = co_await Post(_options.publishUrl, std::move(headers), body, token);
    if (response.status == 200) co_return;
    if (response.status == kUnauthorized) _accessTokenEnd = {};
    // In the first round attempts is already 1, so a 401 goes round again; in the second it is 0
    // and the 401 is thrown. Other failures are thrown at once.
    if (response.status != kUnauthorized || attempts == 0) throw UnsuccessfulHttpCodeException(response.status, "");
  }
}

Task<> MessageQueueClient::RefreshAccessToken(CancellationToken token) {
  if (!_account) co_await Initialize(token);
  const auto now = ToEpochMilli(DeviceClock::UtcNow()) / 1000;
  const auto claims = JsonObjectText()
                          .Add("iss", _account->email)
                          .Add("scope", _options.scope)
                          .Add("aud", _account->tokenUrl)
                          .Add("iat", now)
                          .Add("exp", now + 3600)
                          .Text();
  // The lambda owns copies of the claims and the key, so the work in the background doesn't depend
  // on _account.
  const auto assertion =
      co_await RunInBackground([claims, key = _account->privateKey] { return MakeWebToken(claims, key); });
  std::vector<std::string> headers = {"Content-Type: application/x-www-form-urlencoded"};
  const auto response =
      co_await Post(_account->tokenUrl, std::move(headers),
                    "grant_type=urn%3Aietf%3Aparams%3Aoauth%3Agrant-type%3Ajwt-bearer&assertion=" + assertion, token);
  if (response.status == kBadRequest || response.status == kUnauthorized) _account.reset();  // the key was replaced
  if (response.status != 200) throw UnsuccessfulHttpCodeException(response.status, "");
  const auto granted = ReadSecret<TokenResponse>(response.body, "access token");
  _accessToken = granted.accessToken;
  // Granted 3600 seconds at second 100, a token counts as valid until second 3640.
  _accessTokenEnd = GameTime::SinceStart() + std::chrono::seconds(granted.expiresIn) - kRefreshAhead;
}

}  // namespace game
