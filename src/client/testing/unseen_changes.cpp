#include "client/testing/unseen_changes.h"

#include <algorithm>
#include <map>
#include <nlohmann/json.hpp>
#include <set>

#include "client/testing/seen_objects.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/storage/files.h"
#include "platform/storage/player_prefs.h"
#include "platform/ui/canvas.h"
#include "platform/ui/label.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using namespace std::chrono_literals;

using Looks = std::map<std::string, std::string>;  // of objects, by their paths

// Numbers are left out, because times run on by themselves.
std::string LookOf(const GameObject& object) {
  const auto label = object.GetComponent<Label>();
  auto text = label ? label->GetText() : "";
  std::erase_if(text, [](char letter) { return letter >= '0' && letter <= '9'; });
  return (object.IsActive() ? "shown " : "hidden ") + text;
}

void AddLooks(const GameObject& object, const std::string& above, Looks& looks) {
  if (object.Name() == "OffersBanner") return;  // where offers take turns
  auto path = above + "/" + object.Name();
  while (looks.contains(path)) path += "'";
  looks[path] = LookOf(object);
  for (const auto* const child : object.GetTransform()->ChildList()) AddLooks(*child->GetGameObject(), path, looks);
}

struct Sight {
  std::string top;  // the window that the player looks at
  std::set<std::string> seen;
  std::map<std::string, Looks> windows;
  nlohmann::json kept;  // profile and settings

  static Sight Now() {
    Sight sight;
    for (const auto& window : SeenWindows()) {
      if (sight.seen.empty()) sight.top = window->Name();
      sight.seen.insert(window->Name());
    }
    for (const auto* const canvas : Canvas::All())
      if (canvas->IsRoot()) AddLooks(*canvas->GetGameObject(), "", sight.windows[canvas->GetGameObject()->Name()]);
    PlayerPrefs::DeleteKey("AppActiveMinutes");
    PlayerPrefs::Save();
    const auto settings = Application::PersistentDataFolder() / "preferences.json";
    sight.kept = {{"profile", nlohmann::json::parse(protomodel::ToJson(*MetaServer::Profile()))},
                  {"settings", nlohmann::json::object()}};
    if (std::filesystem::exists(settings)) sight.kept["settings"] = nlohmann::json::parse(ReadFile(settings));
    sight.kept["settings"].erase("LeaderboardStatus:sprint_victory|sprint_victory");  // comes again by itself
    return sight;
  }
};

// By path, so that what changes by itself can be taken away.
Looks Changes(const Sight& before, const Sight& after) {
  // A screen that closes may save what he has seen himself do there, and those below follow the profile.
  if (before.top != after.top && before.kept["profile"] != after.kept["profile"]) return {};
  Looks changes;
  for (const auto& [name, looks] : before.windows) {
    const auto same = after.windows.find(name);
    if (name == before.top || name == after.top || same == after.windows.end()) continue;
    // The notice below a store's sheet, for example, goes with it.
    if (before.top != after.top && before.seen.contains(name) != after.seen.contains(name)) continue;
    for (const auto& [path, look] : looks)
      if (const auto now = same->second.find(path); now != same->second.end() && now->second != look)
        changes[path] = look + " -> " + now->second;
  }
  const bool isSeen = before.top != after.top || before.windows.at(before.top) != after.windows.at(after.top);
  if (isSeen) return changes;
  for (const auto& change : nlohmann::json::diff(before.kept, after.kept))
    changes[change["path"].get<std::string>()] = change.dump();
  return changes;
}

}  // namespace

std::string UnseenChanges(Journey& journey, const std::function<void()>& act) {
  // Of what changes by itself. To wait for that each time would take far longer than the act.
  static std::set<std::string> s_restless;
  const auto before = Sight::Now();
  act();
  auto last = Sight::Now();
  auto changes = Changes(before, last);
  const auto forgetTheRestless = [&] {
    std::erase_if(changes, [](const auto& change) { return s_restless.contains(change.first); });
  };
  forgetTheRestless();
  // What changes again without a key isn't its doing. The leaderboards come anew each minute.
  for (int seconds = 0; seconds < 70 && !changes.empty(); seconds += 2) {
    journey.Wait(2s);
    auto now = Sight::Now();
    for (const auto& [path, change] : Changes(last, now)) s_restless.insert(path);
    forgetTheRestless();
    last = std::move(now);
  }
  std::string text;
  for (const auto& [path, change] : changes) text.append(path).append(": ").append(change).append("\n");
  return text;
}

}  // namespace game
