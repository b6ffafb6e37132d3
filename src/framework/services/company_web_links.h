#pragma once

#include <string>

namespace game {

class Fields;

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

}  // namespace game
