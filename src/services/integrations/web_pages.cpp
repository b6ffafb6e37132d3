/*
 * Builds the addresses of the web shop's hub and the support forms and hands them to the system's
 * browser. Both openers read the settings that For has filled, and an empty address there means a
 * logged warning instead of a page. The hub has two ways to sign the player in: a feature flag
 * selects a link that carries the player's tag, otherwise a key lets the hub's API give out a
 * link. Support forms have fixed numbers, and the logs go out before the form opens.
 */
#include "services/integrations/web_pages.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/http/network_http_client.h"
#include "framework/logging/log_manager.h"
#include "framework/storage/build_settings.h"
#include "net/auth/authenticator.h"
#include "platform/core/guid.h"
#include "platform/device/application.h"
#include "telemetry/collector/collector.h"
#include "telemetry/metrics/metric_json.h"
#include "telemetry/metrics/send_logs_to_server_facade.h"

namespace game {
namespace {

struct AuthorizeResponse {
  std::string url;
  void Visit(Fields& fields) { fields("authorization_url", url); }
};

// The help desk's numbers of its forms.
constexpr int kUniversalForm = 28;
// A category without a row here makes OpenContactSupport throw, so a new value of the enum needs
// one too.
constexpr std::pair<SupportCategory, int> kForms[] = {
    {SupportCategory::PaymentIssue, 29},      {SupportCategory::TechnicalIssue, 10}, {SupportCategory::ReportBug, 32},
    {SupportCategory::SuggestNewFeature, 30}, {SupportCategory::DeleteData, 31},     {SupportCategory::Other, 15},
};

}  // namespace

WebPageSettings WebPageSettings::For(const ServerSettings& backend) {
  if (const auto standIn = StandInUrl(backend, ""); !standIn.empty())
    return {standIn + "/page/hub", standIn + "/s2s/v1", "none", standIn + "/page/support"};
  return {BuildSettings::Get("GAME_HUB_URL"), BuildSettings::Get("GAME_HUB_API_URL"),
          BuildSettings::Get("GAME_HUB_KEY"), BuildSettings::Get("GAME_HELP_DESK_URL")};
}

// Starts from the plain hub address and replaces or extends it if a sign-in is possible. Without
// the flag and without a key the plain address is opened as it is.
Task<> OpenGameHub::Open(std::string playerId, std::string playerTag, std::string redirect) {
  const LoggerOf<OpenGameHub> log;
  auto url = _settings->hubUrl;
  if (url.empty()) co_return log.Warning("The hub isn't set up for this backend");
  if (_featureFlags->IsActive(FeatureNames::newAghanimUrl)) {
    // The tag is escaped because it becomes a value in the query. The redirect comes ready-made
    // with its own "&" and is appended unescaped.
    url += "/go/login?player_id=" + EscapeForUrl(playerTag) + redirect;
  } else if (!_settings->hubKey.empty()) {
    try {
      // The address is assigned only when the request has succeeded, so after a failure it still
      // holds the plain hub page.
      url = co_await AuthorizeUserAsync(playerId);
    } catch (const OperationCancelledException&) {
      // A cancelled call must not open the browser, so this one doesn't end in the fallback below.
      throw;
    } catch (...) {
      log.Error(std::current_exception(), "Cannot get password less open. Use default link");
    }
  }
  Application::OpenUrl(url);
}

Task<std::string> OpenGameHub::AuthorizeUserAsync(std::string playerId) {
  // Each request gets a fresh nonce, sent without the dashes of the GUID.
  auto nonce = NewGuid();
  std::erase(nonce, '-');
  const auto response =
      co_await SendHttp({.method = HttpMethod::POST,
                         .url = _settings->hubApiUrl + "/users/authorize",
                         .headers = {"Authorization: Bearer " + _settings->hubKey, "Content-Type: application/json"},
                         .body = JsonObjectText().Add("player_id", playerId).Add("nonce", nonce).Text()});
  // Integer division accepts the whole 2xx range: 204 / 100 is 2, while 302 / 100 is 3 and throws.
  // Open catches that and uses the plain page.
  if (response.status / 100 != 2) throw UnsuccessfulHttpCodeException(response.status, "");
  const auto url = FromJson<AuthorizeResponse>(response.body).url;
  // The link goes on to the system, which may open other schemes with other programs. An empty
  // link fails here as well.
  if (!url.starts_with("https://") && !url.starts_with("http://")) throw FormatException("The answer has no web link.");
  co_return url;
}

void ContactSupportFacade::OpenUniversalContactSupport() { OpenForm(kUniversalForm, "universal"); }

void ContactSupportFacade::OpenContactSupport(SupportCategory category) {
  const auto* const form = std::ranges::find(kForms, category, &std::pair<SupportCategory, int>::first);
  if (form == std::end(kForms)) throw ArgumentOutOfRangeException("category");
  OpenForm(form->second, ToString(category));
}

void ContactSupportFacade::OpenForm(int requestType, const std::string& name) {
  const LoggerOf<ContactSupportFacade> log;
  if (!IsAvailable()) return log.Warning("The help desk isn't set up for this backend");
  // The form's number is part of the path, so a payment issue leads to ".../create/29". The
  // player's id and the version prefill two fields of the form.
  const auto url =
      Format("{0}/servicedesk/customer/portal/2/group/3/create/{1}?customfield_10152={2}&customfield_10123={3}",
             _settings->helpDeskUrl, requestType, EscapeForUrl(_authenticator->PlayerId()),
             EscapeForUrl(Application::Version()));
  _sendLogs->SendLogs(ReasonOfSendingLogs::ContactSupportButtonWasPressed);
  // The placeholders go by index: the name is the second argument but comes first in the text.
  log.Information("Open url to contact {1} support {0}", url, name);
  Application::OpenUrl(url);
}

}  // namespace game
