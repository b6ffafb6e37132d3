/*
 * Binds each link to the name under which Fields knows it; a renamed key would no longer match
 * assets with the old one.
 */
#include "framework/services/company_web_links.h"

#include "platform/core/fields.h"

namespace game {

void CompanyWebLinks::Visit(Fields& fields) {
  fields("discordUrl", discordUrl);
  fields("facebookUrl", facebookUrl);
  fields("youtubeUrl", youtubeUrl);
  fields("tiktokUrl", tiktokUrl);
  fields("instagramUrl", instagramUrl);
  fields("mail", mail);
  fields("privacyPolicy", privacyPolicy);
  fields("termsOfService", termsOfService);
}

}  // namespace game
