/*
 * Opens the company's pages by addresses that are read from the settings controller at the time of
 * the call, and leaves support and data deletion to a facade.
 */
#include "features/settings/company_pages.h"

#include "framework/locators/global_services.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "services/integrations/web_pages.h"
#include "services/settings/settings_controller.h"

namespace game::settings {

void OpenTermsOfService() { Application::OpenUrl(SettingsController::CompanyWebLinks()->termsOfService); }
void OpenPrivacyPolicy() { Application::OpenUrl(SettingsController::CompanyWebLinks()->privacyPolicy); }
bool HasSupport() { return GlobalServices::Get<IContactSupportFacade>()->IsAvailable(); }
void OpenSupport() { GlobalServices::Get<IContactSupportFacade>()->OpenUniversalContactSupport(); }
void OpenDataDeletion() {
  GlobalServices::Get<IContactSupportFacade>()->OpenContactSupport(SupportCategory::DeleteData);
}

std::vector<std::pair<std::string, std::function<void()>>> SocialPages() {
  // Makes the action for one network. It keeps just the pointer to the member, so the address is
  // looked up when the action runs, not when the list is built. The address goes through
  // Translate, which lets a language have a page of its own.
  const auto page = [](std::string CompanyWebLinks::* address) {
    return [address] { Application::OpenUrl(Translate((*SettingsController::CompanyWebLinks()).*address)); };
  };
  return {{"Networks/DISCORD", page(&CompanyWebLinks::discordUrl)},
          {"Networks/FACEBOOK", page(&CompanyWebLinks::facebookUrl)},
          {"Networks/YOUTUBE", page(&CompanyWebLinks::youtubeUrl)},
          {"Networks/INSTAGRAM", page(&CompanyWebLinks::instagramUrl)},
          {"Networks/TIKTOK", page(&CompanyWebLinks::tiktokUrl)}};
}

}  // namespace game::settings
