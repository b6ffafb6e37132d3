// The pages outside the game that it opens in the browser: the web shop's hub and the forms of customer support.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "platform/tasks/task.h"

namespace game {

class Authenticator;
class IFeatureFlags;
class ISendLogsToServerFacade;
class ServerSettings;

struct WebPageSettings {
  std::string hubUrl;
  std::string hubApiUrl;
  std::string hubKey;  // a secret; without it the hub opens without a sign-in
  std::string helpDeskUrl;

  // With the stand-in backend all pages are its own. Otherwise they come from the settings GAME_HUB_URL,
  // GAME_HUB_API_URL, GAME_HUB_KEY and GAME_HELP_DESK_URL (BuildSettings), and a page without an address doesn't
  // open.
  static WebPageSettings For(const ServerSettings& backend);
};

// Opens the hub signed in for the player where that is possible, and its plain page otherwise.
class OpenGameHub final : public Object {
 public:
  OpenGameHub(std::shared_ptr<WebPageSettings> settings, std::shared_ptr<IFeatureFlags> featureFlags)
      : _settings(std::move(settings)), _featureFlags(std::move(featureFlags)) {}

  Task<> OpenHub(std::string playerId, std::string playerTag) { return Open(playerId, playerTag, ""); }
  Task<> OpenDailyRewards(std::string playerId, std::string playerTag) {
    return Open(playerId, playerTag, "&redirect_path=/daily-rewards");
  }

 private:
  Task<> Open(std::string playerId, std::string playerTag, std::string redirect);
  Task<std::string> AuthorizeUserAsync(std::string playerId);

  const std::shared_ptr<WebPageSettings> _settings;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
};

enum class SupportCategory : std::uint8_t {
  PaymentIssue,
  TechnicalIssue,
  ReportBug,
  SuggestNewFeature,
  DeleteData,
  Other
};

// Each uploads the logs, so that the support team can read them, and opens a form that names the player.
class IContactSupportFacade : public virtual Object {
 public:
  virtual bool IsAvailable() const = 0;  // not at a backend that somebody runs for the players of his network
  virtual void OpenUniversalContactSupport() = 0;
  virtual void OpenContactSupport(SupportCategory category) = 0;
};

class ContactSupportFacade final : public Implements<IContactSupportFacade> {
 public:
  ContactSupportFacade(std::shared_ptr<WebPageSettings> settings, std::shared_ptr<ISendLogsToServerFacade> sendLogs,
                       std::shared_ptr<Authenticator> authenticator)
      : _settings(std::move(settings)), _sendLogs(std::move(sendLogs)), _authenticator(std::move(authenticator)) {}

  bool IsAvailable() const override { return !_settings->helpDeskUrl.empty(); }
  void OpenUniversalContactSupport() override;
  void OpenContactSupport(SupportCategory category) override;

 private:
  void OpenForm(int requestType, const std::string& name);

  const std::shared_ptr<WebPageSettings> _settings;
  const std::shared_ptr<ISendLogsToServerFacade> _sendLogs;
  const std::shared_ptr<Authenticator> _authenticator;
};

}  // namespace game
