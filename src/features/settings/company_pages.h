// The pages that the settings lead to, in the system's browser.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace game::settings {

void OpenTermsOfService();
void OpenPrivacyPolicy();
bool HasSupport();  // without it the next two open nothing
void OpenSupport();
void OpenDataDeletion();

// Discord, Facebook, YouTube, Instagram and TikTok: the term of each name, and what opens the page.
std::vector<std::pair<std::string, std::function<void()>>> SocialPages();

}  // namespace game::settings
