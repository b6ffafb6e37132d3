// In every language: what goes by itself stays until somebody who reads slowly has read it.
#include "platform/localisation/reading_time.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "platform/assets/assets.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/json_file.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

// The address is relative to the content folder and has no extension, so one found by Assets::Find
// can be passed as it is.
Json ReadContent(const std::string& address) {
  return ReadJsonFile(Application::ContentFolder() / (address + ".json"));
}

// Translate uses the language that is set at the moment, so the caller sets it first. A text that
// needs exactly the given seconds still passes.
void ExpectReadable(const std::string& term, float seconds) {
  const auto text = Translate(term);
  EXPECT_LE(SecondsToRead(text), seconds) << Localisation::Language() << ", " << term << ": " << text;
}

// Each line and task that a lesson takes away after a while, and not after something that the player does.
void CheckLesson(const Json& flow) {
  // The term is the text now being timed, empty when there is none, and seconds adds up the delays
  // since. A hint followed by delays of 2 and 3 must be readable in 5 seconds, which is checked
  // when the next line or hint node comes.
  std::string term;
  float seconds = 0;
  for (const auto& node : flow) {
    const auto name = node.is_string() ? node.get<std::string>() : node.begin().key();
    const bool isLine = name.ends_with("DialogueNode");
    if (name == "Delay") seconds += node["Delay"].get<float>();
    // From here on the player sets the pace, so the text on show is dropped unchecked.
    if (name.starts_with("Wait")) term.clear();
    if (!isLine && !name.ends_with("StandaloneHint")) continue;
    if (!term.empty() && seconds > 0) ExpectReadable(term, seconds);
    term.clear();
    seconds = 0;
    // A node that doesn't begin with Show only ends the text before it, and a line with
    // WaitForClick goes by a click, not by time.
    if (!name.starts_with("Show") || (isLine && node[name].contains("WaitForClick"))) continue;
    const auto& shown = isLine ? node[name]["Character Message"]["TranslationTerm"] : node[name];
    term = shown.is_array() ? shown[0] : shown;
  }
}

TEST(ReadingTimeTest, WhatGoesByItselfHasBeenRead) {
  Assets::UseFolder(Application::ContentFolder());
  const auto former = Localisation::Language();
  const std::pair<const char*, float> tables[] = {
      {"LoadingTips", 5}, {"BattleNotices", ReadContent("NotificationsSettings")["DefaultLifeTime"].get<float>()}};
  for (const auto& language : Localisation::Languages()) {
    Localisation::SetLanguage(language);
    for (const auto& [table, seconds] : tables) {
      // The English table gives only the keys. The texts come from the language set above.
      const auto texts = ReadContent(std::string("Localisation/English/") + table);
      for (const auto& entry : texts.items()) ExpectReadable(std::string(table) + "/" + entry.key(), seconds);
    }
    for (const auto& graph : Assets::Find("Tutorial/Graphs")) {
      const auto flows = ReadContent(graph).value("flows", Json::array());
      for (const auto& flow : flows) CheckLesson(flow);
    }
  }
  Localisation::SetLanguage(former);
}

}  // namespace
}  // namespace game
