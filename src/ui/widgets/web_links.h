// Buttons that lead to pages outside the game.
#pragma once

#include <string>

#include "ui/widgets/button.h"

namespace game {

// The asset of this name. The pages on other services are terms, so that each language can have its own.
struct CompanyWebLinks {
  std::string discordUrl;
  std::string facebookUrl;
  std::string youtubeUrl;
  std::string tiktokUrl;
  std::string instagramUrl;
  std::string mail;
  std::string privacyPolicy;
  std::string termsOfService;
  void Visit(Fields& fields);
};

// To the page that its template names.
class URLOpener final : public Component {
 public:
  using Needs = Components<Button>;

  void OpenLink();
  void Visit(Fields& fields) override { fields("_url", _url); }

 protected:
  void OnWake() override;

 private:
  std::string _url = "https://";
};

// To the community's chat.
class DiscordButton final : public Component {
 public:
  void Visit(Fields& fields) override { fields("_button", _button, "."); }

 protected:
  void OnWake() override;
  void OnDestroy() override { _onClick.End(); }

 private:
  Ref<UIButton> _button;
  Subscription _onClick;
};

}  // namespace game
