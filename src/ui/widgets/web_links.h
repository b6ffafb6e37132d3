// Buttons that lead to pages outside the game.
#pragma once

#include <string>

#include "framework/services/company_web_links.h"
#include "ui/widgets/button.h"

namespace game {

// Opens the page that its template names.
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

// Opens the community's chat.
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
