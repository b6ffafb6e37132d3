// One look at all that tutorials name: nodes, settings, elements, texts, places, squads and steps have to exist, and
// each task has to show the player where.
#include <nlohmann/json.hpp>
#include <set>

#include "client/testing/journey.h"
#include "framework/ui/ui_element_id.h"
#include "meta/server/meta_server.h"
#include "platform/assets/assets.h"
#include "platform/core/enum_names.h"
#include "platform/core/errors.h"
#include "platform/device/application.h"
#include "platform/graph/graph.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/json_file.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "services/guidance/tutorial_step_data.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

// Addresses come without an ending, as the content names them: "Tutorial/Graphs/A" is read from
// Tutorial/Graphs/A.json in the content folder. The order of the keys in the file is kept.
Json ReadContent(const std::string& address) {
  return ReadJsonFile(Application::ContentFolder() / (address + ".json"));
}

// Goes through the whole tree and visits strings only. The entries of an array go by the array's
// own key and not by their index: {"Elements": ["A", "B"]} gives "Elements" twice, once with each
// text.
void ForEachText(const Json& json, const std::function<void(const std::string& key, const std::string& text)>& visit,
                 const std::string& key = "") {
  if (json.is_string()) visit(key, json.get<std::string>());
  if (json.is_structured())
    for (const auto& [name, value] : json.items()) ForEachText(value, visit, json.is_array() ? key : name);
}

// Gathers the ids that controls bear and then holds the tutorials' files against them and against
// the scenes, maps and decks. FindElements has to run before _borne is asked; the other checks
// read what they need themselves.
class TutorialContent : public Journey {
 protected:
  // Those that code gives to controls as it fills them.
  std::set<std::string> _borne{"BootCamp_Chapter1",
                               "BootCamp_Chapter2",
                               "BootCamp_Reward1",
                               "BuildingSpot_Select",
                               "BuildingSpot_Watchtower_Construct",
                               "MetaCard_MetaTutorialCard",
                               "MetaCard_MetaTutorialUseCardBtn",
                               "UpgradeTier_2",
                               "WidgetMetaCards_DeckSlot_Rifleman",
                               "WidgetSquadHire_Tier_1_Infantry"};

  // Not every asset is a JSON file, so addresses without one are passed over. The themes are read
  // from their folder directly, whether or not they are listed as assets.
  void FindElements() {
    for (const auto& address : Assets::Keys())
      if (exists(Application::ContentFolder() / (address + ".json"))) Take(ReadContent(address));
    for (const auto& entry : std::filesystem::directory_iterator(Application::ContentFolder() / "Theme"))
      Take(ReadJsonFile(entry.path()));
  }

  // An id can stand under any of three keys, at any depth.
  void Take(const Json& screen) {
    ForEachText(screen, [this](const std::string& key, const std::string& text) {
      if (key == "_id" || key == "$id" || key == "_uiElementId") _borne.insert(text);
    });
  }

  // What a graph of a battle names on its map.
  static void CheckPlaces(const std::string& graph, const Json& json) {
    // Looks for the scenes that name the graph. The quotes around it make sure that "A" isn't
    // found in a scene that only names "A2". A graph that no scene names has nothing to be checked
    // against.
    for (const auto& address : Assets::Keys()) {
      if (!address.starts_with("Scenes/")) continue;
      const auto scene = ReadContent(address);
      if (scene.dump().find('"' + graph + '"') == std::string::npos) continue;
      // The scene's name tells both maps, split at the first underscore: "Scenes/Forest_Night"
      // gives "Battle/Maps/Night" here and "Battle/Maps/Forest" below, where the 7 skips
      // "Scenes/".
      const auto map = "Battle/Maps/" + address.substr(address.find('_') + 1);
      const auto land = ReadContent("Battle/Maps/" + address.substr(7, address.find('_') - 7)).dump();
      const auto squads = ReadContent(map).dump() + ReadContent("Battle/Places").dump();
      ForEachText(json, [&](const std::string& key, const std::string& text) {
        if (text.starts_with("/Zones/"))
          EXPECT_TRUE(scene["children"]["Zones"]["children"].contains(text.substr(7))) << graph << " wants " << text;
        // Only texts under these keys are taken for squads; others pass. "0" and "1" are names
        // within objects, as ForEachText never hands on an array's index.
        const std::set<std::string> keys{
            "SpawnUnit",       "GetSquadShield", "SquadTag", "Tag", "_tag", "0", "1", "SetInvulnerabilityHpThreshold",
            "AttackTaggedUnit"};
        // Fits the text that dump writes without indentation, where no space follows the colon.
        // With the closing quote only the whole tag counts.
        const auto tag = R"("tag":")" + text + '"';
        EXPECT_TRUE(!keys.contains(key) || squads.find(tag) != std::string::npos || land.find(tag) != std::string::npos)
            << graph << " wants the squad " << text;
      });
    }
  }

  // Each task shows where: each wait for the player has a pointer, and the control that it wants is there.
  static void CheckGuidance(const std::string& graph, const Json& flow) {
    // Each control with the panel that holds it: while the panel is hidden, the control can't be
    // reached either.
    const std::pair<const char*, const char*> panels[] = {{"GetRecruitButton", "RecruitmentPanel"},
                                                          {"GetGeneralSkillButton", "BattleHud_GeneralPanel"},
                                                          {"TroopsFeatureRetreat", "BattleHud_TroopsControl"}};
    // What is hidden and whether something points are carried from node to node, so the nodes have
    // to be read in the order of the flow. Each flow starts with all in sight and no pointer.
    std::set<std::string> hidden;
    bool isPointing = false;
    for (const auto& node : flow) {
      const auto text = node.dump();
      const auto has = [&text](const std::string& part) { return text.find(part) != std::string::npos; };
      if (has("\"HideUIElements\"")) {
        const auto& elements = node["HideUIElements"];
        for (const std::string element : (elements.is_string() ? ReadContent(elements) : elements)["Elements"])
          hidden.insert(element);
      }
      if (has("\"ShowUIElementNode\"")) hidden.erase(node["ShowUIElementNode"].get<std::string>());
      // Taken back first and set afterwards: a node that removes one pointer and shows another
      // counts as pointing. The waiting is judged last, so a node may bring the pointer for its
      // own wait.
      if (has("\"HideNavigationArrowNode\"") || has("\"HideFinger\"")) isPointing = false;
      if (has("\"ShowNavigationArrowNode\"") || has("\"ShowFingerWithoutConfig\"")) isPointing = true;
      if (has("\"WaitGameTriggerNode\"") || has("\"WaitObjectOnScreen\""))
        EXPECT_TRUE(isPointing) << graph << " points at nothing during " << text;
      // Asked after the node's own hiding and showing, so a node that brings a panel back may also
      // want its control.
      for (const auto& [control, panel] : panels)
        EXPECT_FALSE(has(control) && hidden.contains(panel)) << graph << " has hidden what it wants in " << text;
    }
  }

  // A chapter is the same for every player, so it brings the cards and skills that it speaks of.
  static void CheckDeck(const std::string& address, const Json& battle) {
    // Gathers what the battle's own deck brings, finds the graph that its scene runs, and holds
    // each card, skill and building that the graph asks for against the deck.
    std::set<std::string> cards;
    for (const auto& card : battle.value("/PlayerDeck/Cards"_json_pointer, Json::array())) cards.insert(card["Id"]);
    const auto general =
        MetaServer::Config()->generalCards.Get(battle.value("/PlayerDeck/General/Id"_json_pointer, ""));
    // Without a known general there are 0 skills, so any skill that the graph asks for is
    // reported.
    const auto skills = general ? general->skillIds.size() : 0;
    const auto buildings = battle.value("/PlayerDeck/Buildings"_json_pointer, Json::array()).size();

    // From the battle to its graph in three steps: the map's address without its last part is a
    // file that names the scene, and the scene's tutorial object names the graph.
    const std::string map = battle["Map"];
    const std::string scene = ReadContent(map.substr(0, map.rfind('/')))["Map"]["scene"];
    const std::string graph = ReadContent("Scenes/" + scene)["children"]["Tutorial"]["GraphRunner"]["graph"];
    ForEachNode(ReadContent(graph), [&](const std::string& key, const Json& value) {
      if (key == "GetRecruitButton" || key == "BlockAllRecruitButtonsExceptOne")
        EXPECT_TRUE(cards.contains(value)) << address << " doesn't bring the card " << value;
      // Skills are asked for by an index from 0: with two of them 0 and 1 pass, and 2 is reported.
      if (key == "GetGeneralSkillButton" || key == "BlockAllGeneralSkillButtonsExceptOne")
        EXPECT_LT(value.get<std::size_t>(), skills) << address << " doesn't bring the general's skill " << value;
      if (key == "GetBuildingButton")
        EXPECT_LT(value.get<std::size_t>(), buildings) << address << " doesn't bring the building";
    });
  }

  // Unlike ForEachText this visits values of every kind, as skills and buildings are given as
  // numbers. The entries of an array are searched but not visited themselves, since they have no
  // name.
  static void ForEachNode(const Json& json,
                          const std::function<void(const std::string& key, const Json& value)>& visit) {
    if (!json.is_structured()) return;
    for (const auto& [name, value] : json.items()) {
      if (json.is_object()) visit(name, value);
      ForEachNode(value, visit);
    }
  }
};

// Walks over all tutorial files once. Every text is checked wherever it stands; graphs, battles
// and steps then get the checks of their kind, told apart by the beginning of the address.
TEST_F(TutorialContent, NamesOnlyWhatExists) {
  Start();
  FindElements();
  const auto keys = Assets::Keys();
  const std::set<std::string> addresses(keys.begin(), keys.end());
  for (const auto& address : addresses) {
    if (!address.starts_with("Tutorial/") || !exists(Application::ContentFolder() / (address + ".json"))) continue;
    const auto json = ReadContent(address);
    ForEachText(json, [&](const std::string&, const std::string& text) {
      // Such a text is either another file's address or the key of a translation. Translate gives
      // back the key itself when it has no text for it, so an unchanged result means that neither
      // exists.
      if (text.starts_with("Tutorial/"))
        EXPECT_TRUE(addresses.contains(text) || Translate(text) != text) << address << " wants " << text;
      // Only texts that are known element ids are looked up; other words mean something else and
      // pass.
      if (ParseEnum<UIElementId>(text)) EXPECT_TRUE(_borne.contains(text)) << address << " wants " << text;
    });
    if (address.starts_with("Tutorial/Graphs/")) {
      const auto graph = graph::GraphAsset::Load(address);
      // Loading goes on over several frames, so the error can be asked for only when it is done.
      Until([&] { return graph.IsDone(); }, address);
      EXPECT_FALSE(graph.Error()) << (graph.Error() ? Describe(graph.Error()) : "");
      CheckPlaces(address, json);
      for (const auto& flow : json.value("flows", Json::array())) CheckGuidance(address, flow);
    }
    // Without a deck of its own a battle takes the player's.
    if (address.starts_with("Tutorial/Battles/") && json.contains("PlayerDeck")) CheckDeck(address, json);
    if (address.starts_with("Tutorial/Steps/") && json.contains("name")) {
      const auto step = Assets::Load<TutorialStepData>(address);
      Until([&] { return step.IsDone(); }, address);
      // Follows the default next steps until one has none. With A leading to B and B back to A,
      // the second A can't be inserted again and the test ends there; it has to be an ASSERT, as a
      // mere EXPECT would go round forever.
      std::set<std::string> passed{address};
      for (auto next = json.value("defaultNextStep", ""); !next.empty();
           next = ReadContent(next).value("defaultNextStep", ""))
        ASSERT_TRUE(passed.insert(next).second) << address << " leads into a ring at " << next;
    }
  }
}

}  // namespace
}  // namespace game
