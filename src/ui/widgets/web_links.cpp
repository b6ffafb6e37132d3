#include "ui/widgets/web_links.h"

#include "framework/scene/resource_manager.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"

namespace game {
namespace {

// The link may be a localisation key or a plain URL.
void OpenChat() {
  const auto& link = ResourceManager::Load<CompanyWebLinks>("CompanyWebLinks")->discordUrl;
  const auto translation = Translate(link);
  Application::OpenUrl(translation.empty() ? link : translation);
}

}  // namespace

void URLOpener::OnWake() { GetComponent<Button>()->Clicked.Subscribe(this, &URLOpener::OpenLink); }
void URLOpener::OpenLink() { Application::OpenUrl(_url); }

void DiscordButton::OnWake() { _onClick = _button->Clicked.Subscribe(&OpenChat); }

}  // namespace game
