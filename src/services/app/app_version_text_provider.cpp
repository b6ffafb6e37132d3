/*
 * Builds the version text on the first call and keeps it for the rest of the run.
 */
#include "services/app/app_version_text_provider.h"

#include "platform/assets/assets.h"
#include "platform/core/format.h"
#include "platform/device/application.h"

namespace game {
namespace {

std::string ReadBuildNumber() {
  constexpr auto kAddress = "bundleVersion";
  if (Assets::Find(kAddress).empty()) return "";
  const auto asset = Assets::Load<TextAsset>(kAddress);
  asset.Wait();
  const auto& text = asset.Result()->Content();
  // Drops the line break that may end the asset: "456\r\n" gives "456". Without a break, the whole
  // text is taken.
  return text.substr(0, text.find_first_of("\r\n"));
}

}  // namespace

const std::string& AppVersionTextProvider::Version() {
  static const auto version = Format("v{0} ({1})", Application::Version(), ReadBuildNumber());
  return version;
}

}  // namespace game
