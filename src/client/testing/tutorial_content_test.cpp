// One look at all that tutorials name: nodes, settings, elements, texts, places, squads and steps have to exist.
#include <nlohmann/json.hpp>
#include <set>

#include "client/testing/journey.h"
#include "framework/ui/ui_element_id.h"
#include "platform/assets/assets.h"
#include "platform/core/enum_names.h"
#include "platform/core/errors.h"
#include "platform/device/application.h"
#include "platform/graph/graph.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/files.h"
#include "services/guidance/tutorial_step_data.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

Json ReadContent(const std::string& address) {
  return Json::parse(ReadFile(Application::ContentFolder() / (address + ".json")));
}

void ForEachText(const Json& json, const std::function<void(const std::string& key, const std::string& text)>& visit,
                 const std::string& key = "") {
  if (json.is_string()) visit(key, json.get<std::string>());
  if (json.is_structured())
    for (const auto& [name, value] : json.items()) ForEachText(value, visit, json.is_array() ? key : name);
}

class TutorialContent : public Journey {
 protected:
  // Those that code gives to controls as it fills them.
  std::set<std::string> _borne{"BootCamp_Chapter1",
                               "BootCamp_Chapter2",
                               "BootCamp_Reward1",
                               "BuildingSpot_Select",
                               "BuildingSpot_Watchtower_Construct",
                               "WidgetSquadHire_Tier_1_Infantry"};

  void FindElements() {
    for (const auto& address : Assets::Keys())
      if (exists(Application::ContentFolder() / (address + ".json"))) Take(ReadContent(address));
    for (const auto& entry : std::filesystem::directory_iterator(Application::ContentFolder() / "Theme"))
      Take(Json::parse(ReadFile(entry.path())));
  }

  void Take(const Json& screen) {
    ForEachText(screen, [this](const std::string& key, const std::string& text) {
      if (key == "_id" || key == "$id" || key == "_uiElementId") _borne.insert(text);
    });
  }

  // What a graph of a battle names on its map.
  static void CheckPlaces(const std::string& graph, const Json& json) {
    for (const auto& address : Assets::Keys()) {
      if (!address.starts_with("Scenes/")) continue;
      const auto scene = ReadContent(address);
      if (scene.dump().find('"' + graph + '"') == std::string::npos) continue;
      const auto map = "Battle/Maps/" + address.substr(address.find('_') + 1);
      const auto land = ReadContent("Battle/Maps/" + address.substr(7, address.find('_') - 7)).dump();
      const auto squads = ReadContent(map).dump() + ReadContent("Battle/Places").dump();
      ForEachText(json, [&](const std::string& key, const std::string& text) {
        if (text.starts_with("/Zones/"))
          EXPECT_TRUE(scene["children"]["Zones"]["children"].contains(text.substr(7))) << graph << " wants " << text;
        const std::set<std::string> keys{
            "SpawnUnit",       "GetSquadShield", "SquadTag", "Tag", "_tag", "Tags", "SetInvulnerabilityHpThreshold",
            "AttackTaggedUnit"};
        const auto tag = R"("tag":")" + text + '"';
        EXPECT_TRUE(!keys.contains(key) || squads.find(tag) != std::string::npos || land.find(tag) != std::string::npos)
            << graph << " wants the squad " << text;
      });
    }
  }

  // Nobody could go on where a squad has fallen before the graph waits for its end.
  static void CheckFoes(const std::string& graph, const Json& json) {
    for (const auto& flow : json.value("flows", Json::array())) {
      std::set<std::string> mortal;
      std::set<std::string> perhapsFallen;
      for (const auto& node : flow) {
        if (!node.is_object()) continue;
        if (node.contains("SpawnUnit")) mortal.insert(node["SpawnUnit"]);
        if (node.contains("SetInvulnerabilityHpThreshold")) mortal.erase(node["SetInvulnerabilityHpThreshold"][0]);
        if (node.contains("Delay")) perhapsFallen.insert(mortal.begin(), mortal.end());
        const auto foe = node.value("/WaitGameTriggerNode/Trigger/SquadDestroyedTrigger/SquadTag"_json_pointer, "");
        EXPECT_FALSE(perhapsFallen.contains(foe)) << graph << " waits for the end of " << foe;
      }
    }
  }
};

TEST_F(TutorialContent, NamesOnlyWhatExists) {
  Start();
  FindElements();
  const auto keys = Assets::Keys();
  const std::set<std::string> addresses(keys.begin(), keys.end());
  for (const auto& address : addresses) {
    if (!address.starts_with("Tutorial/") || !exists(Application::ContentFolder() / (address + ".json"))) continue;
    const auto json = ReadContent(address);
    ForEachText(json, [&](const std::string&, const std::string& text) {
      if (text.starts_with("Tutorial/"))
        EXPECT_TRUE(addresses.contains(text) || Translate(text) != text) << address << " wants " << text;
      if (ParseEnum<UIElementId>(text)) EXPECT_TRUE(_borne.contains(text)) << address << " wants " << text;
    });
    if (address.starts_with("Tutorial/Graphs/")) {
      const auto graph = graph::GraphAsset::Load(address);
      Until([&] { return graph.IsDone(); }, address);
      EXPECT_FALSE(graph.Error()) << (graph.Error() ? Describe(graph.Error()) : "");
      CheckPlaces(address, json);
      CheckFoes(address, json);
    }
    if (address.starts_with("Tutorial/Steps/") && json.contains("name")) {
      const auto step = Assets::Load<TutorialStepData>(address);
      Until([&] { return step.IsDone(); }, address);
      std::set<std::string> passed{address};
      for (auto next = json.value("defaultNextStep", ""); !next.empty();
           next = ReadContent(next).value("defaultNextStep", ""))
        ASSERT_TRUE(passed.insert(next).second) << address << " leads into a ring at " << next;
    }
  }
}

}  // namespace
}  // namespace game
