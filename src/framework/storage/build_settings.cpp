/*
 * Looks a setting up by name, first in the process's environment and then in a JSON file of names
 * and texts. The file is read anew whenever the environment has no answer.
 */
#include "framework/storage/build_settings.h"

#include <cstdlib>
#include <map>

#include "framework/logging/log_manager.h"
#include "platform/core/json.h"
#include "platform/device/application.h"
#include "platform/storage/files.h"

namespace game {
namespace {

const LoggerOf<BuildSettings> s_log;

}  // namespace

std::string BuildSettings::Get(const std::string& name) {
  return Get(name, Application::ContentFolder() / "BuildSettings.json");
}

std::string BuildSettings::Get(const std::string& name, const std::filesystem::path& file) {
  // A variable that is set but empty counts as an answer too, and the file is then not consulted.
  if (const char* const value = std::getenv(name.c_str())) return value;
  if (!std::filesystem::exists(file)) return {};
  try {
    const auto all = FromJson<std::map<std::string, std::string>>(ReadFile(file));
    const auto found = all.find(name);
    return found == all.end() ? "" : found->second;
  } catch (const std::exception&) {  // Its text may quote a secret.
    s_log.Error("The build's settings can't be read: {0}", file.string());
    return {};
  }
}

}  // namespace game
