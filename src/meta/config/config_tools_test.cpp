/*
 * Checks the configuration tools with small JSON configurations and files in temporary folders.
 * Some tests run in stages, where a later step relies on what an earlier one left in the storage
 * or the folder, so their order matters. Shell scripts stand in for the external parser, and its
 * output is caught by a console handler that the fixture installs and takes away again.
 */
#include <gmock/gmock.h>

#include <map>

#include "framework/logging/log_manager.h"
#include "framework/testing/test_log.h"
#include "meta/config/config_creator.h"
#include "meta/config/config_id.h"
#include "meta/config/feature_flags.h"
#include "meta/config/growth_fund_reward.h"
#include "meta/config/known_entries.h"
#include "meta/config/video_compatibility.h"
#include "meta/config/words_blacklist.h"
#include "platform/logging/console.h"
#include "platform/storage/files.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using protomodel::cards::Nation;
using protomodel::config::Config;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

TEST(GrowthFundRewardTest, FundsOfNations) {
  for (const auto nation : {Nation::Germany, Nation::USSR, Nation::USA, Nation::UK, Nation::Japan})
    EXPECT_EQ(GrowthFundRewardExt::TryGetNationFromFundId(GrowthFundRewardExt::ToGrowthFundId(nation)), nation);
  EXPECT_EQ(GrowthFundRewardExt::TryGetNationFromFundId("uk"), Nation::UK);
  EXPECT_EQ(GrowthFundRewardExt::ToGrowthFundId(Nation::NoNation), "USA");
  // NoNation is a name that the enum can parse, yet it must come back as no nation at all.
  for (const auto* const id : {"", "Mastery", "NoNation"})
    EXPECT_EQ(GrowthFundRewardExt::TryGetNationFromFundId(id), std::nullopt) << id;
  EXPECT_EQ(GrowthFundRewardExt::GetRewardKeyFromIndex(0), 10);
  EXPECT_EQ(GrowthFundRewardExt::GetRewardKeyFromIndex(9), 100);

  // Fund 1 has no condition and is passed over. Funds 2 and 3 both match Japan, so the result
  // shows that the search ends at the first.
  const auto config = protomodel::FromJson<Config>(R"({"growthFunds": {
    "1": {"id": "all"}, "2": {"id": "first", "nationLevelCondition": {"nation": "Japan"}},
    "3": {"id": "second", "nationLevelCondition": {"nation": "Japan"}}}})");
  EXPECT_EQ(GrowthFundRewardExt::GetNationConfig(Nation::Japan, config)->id, "first");
  EXPECT_EQ(GrowthFundRewardExt::GetNationConfig(Nation::NoNation, config), nullptr);
}

// The backend may be ahead of this version.
TEST(KnownEntriesTest, WhatNoScreenCanShowIsLeftOut) {
  TestLog::Install().Clear();
  // The values 99 and 999 have no name in the enums. Some entries go only because of others: the
  // cloud skin through its card, gem_sale through its first part and gem_draw through the currency
  // of its draw.
  auto config = protomodel::FromJson<protomodel::config::Config>(R"({
    "common": {"nationsEnabled": [99, "USA"]},
    "cards": {"tank": {"id": "tank"}, "airship": {"type": 99}, "relic": {"rarity": 99}},
    "unitSkins": {"snow": {"cardId": "tank", "currencyId": 999, "priceAmount": 5},
      "cloud": {"cardId": "airship"}, "gold": {"cardId": "tank", "rarity": 99}},
    "generalCards": {"lee": {"id": "lee"}, "martian": {"nation": 99}},
    "shopItems": {"coins": {"id": "coins"}, "gems": {"priceCurrency": 999}},
    "subOffers": {"for_coins": {}, "for_gems": {"firstCurrencyId": 999}},
    "offers": {"sale": {"composition": ["for_coins", "for_gems"]}, "gem_sale": {"composition": ["for_gems"]}},
    "events": {"sprint": {"id": "sprint"}, "gem_draw": {"id": "gem_draw"}},
    "eventsCollection": {"draws": {"gem_draw": {"currencyId": 999}}},
    "cardsSettings": {"byRarity": {"1": {"maxLevel": 5, "upCostByLevel": {"1": 10, "2": 20}},
      "2": {"maxLevel": 2, "upCostByLevel": {"1": 10, "2": 20}}}}})");
  LeaveOutUnknownEntries(config);
  EXPECT_EQ(config.cards.size() + config.generalCards.size() + config.shopItems.size(), 3);
  EXPECT_TRUE(config.cards.Find("tank") && config.generalCards.Find("lee") && config.shopItems.Find("coins"));
  EXPECT_TRUE(config.unitSkins.Find("snow") && config.offers.Find("sale") && config.events.Find("sprint"));
  EXPECT_EQ(config.unitSkins.size() + config.offers.size() + config.events.size(), 3);
  EXPECT_EQ(config.unitSkins.Get("snow")->priceAmount, 0);  // Who owns it wears it.
  EXPECT_EQ(config.common->nationsEnabled, std::vector{protomodel::cards::Nation::USA});
  EXPECT_EQ(config.cardsSettings->byRarity.At(1)->maxLevel, 3);  // Nothing can be paid for the fourth level.
  // Prices at levels 1 and 2 would lead to level 3, but a limit is only ever lowered: 2 stays 2.
  EXPECT_EQ(config.cardsSettings->byRarity.At(2)->maxLevel, 2);
  EXPECT_NE(TestLog::Install().Text().find("The card airship"), std::string::npos);
}

// Of the refused cases, 33 is below 34, 99999999999 doesn't fit an int, and Debian doesn't match
// the pattern. "Android OS 13 " does match but has no API number, so even a minimum of 0 doesn't
// help. The lower-case name and the nested brackets must pass.
TEST(VideoCompatibilityTest, ReadsTheApiLevel) {
  const struct {
    const char* system;
    int minimum;
    bool isCompatible;
  } cases[] = {
      {"Android OS 13 / API-33 (TP1A)", 26, true},           {"android 8.0.0 / API-26 (a/b (c))", 26, true},
      {"Android OS 13 / API-33 (TP1A)", 34, false},          {"Android OS 13 ", 0, false},
      {"Android OS 13 / API-99999999999 (TP1A)", 26, false}, {"Debian GNU/Linux 12", 0, false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(AndroidVideoCompatibilityInfo::IsVideoCompatibleAndroid(c.system, c.minimum), c.isCompatible) << c.system;
}

TEST(FeatureFlagsTest, TheLastRunAnswersUntilTheLogin) {
  class Storage final : public Implements<IDataStorage> {
   public:
    std::string Get(const std::string& key) override { return texts[key]; }
    void Set(const std::string& key, std::string value) override { texts[key] = std::move(value); }
    Task<> SetAsync(std::string, std::string) override { throw NotSupportedException("No task is needed."); }
    std::map<std::string, std::string> texts;
  };
  const auto storage = New<Storage>();
  std::shared_ptr<Config> config;
  // Each call plays a new start of the game: no configuration yet and nothing kept in memory,
  // while the storage stays. The provider reads config by reference, so assigning it later acts as
  // the login.
  const auto start = [&] {
    config = nullptr;
    const auto provider = New<DataProviderBase>(storage, New<JsonSerializer>(), New<GenericEncoder>());
    return New<FeatureFlagsFromConfigs>([&] { return config; }, New<FeatureFlagsCacheRepository>(provider));
  };

  auto flags = start();
  EXPECT_FALSE(flags->IsActive("a"));
  config = std::make_shared<Config>(
      protomodel::FromJson<Config>(R"({"featureFlags": {"a": {"isEnabled": true}, "b": {}}})"));
  // Listing the flags doesn't write the cache; the first IsActive that sees a configuration does.
  EXPECT_THAT(flags->GetActiveFlagIds(), ElementsAre("a"));
  EXPECT_THAT(storage->texts["feature-flags-cache-data"], IsEmpty());
  EXPECT_TRUE(flags->IsActive("a"));
  EXPECT_FALSE(flags->IsActive("b"));
  EXPECT_FALSE(flags->IsActive("unknown"));
  EXPECT_EQ(storage->texts["feature-flags-cache-data"], R"({"EnabledFeatureFlags":["a"]})");

  flags = start();
  EXPECT_TRUE(flags->IsActive("a"));
  EXPECT_FALSE(flags->IsActive("b"));
  EXPECT_THAT(flags->GetActiveFlagIds(), ElementsAre("a"));
}

TEST(WordsBlacklistTest, OneWordALine) {
  const TemporaryFolder folder;
  // A carriage return is cut off, an empty line skipped, and a space within a line kept.
  ReplaceFile(folder.Path() / "words", "one\r\n\ntwo words");
  EXPECT_THAT(LoadWordsBlacklist(folder.Path() / "words"), ElementsAre("one", "two words"));
  EXPECT_THAT(LoadWordsBlacklist(folder.Path() / "none"), IsEmpty());
}

class ConfigCreatorTest : public ::testing::Test {
 protected:
  // What the console is told.
  class Lines final : public Implements<IConsoleHandler> {
   public:
    void LogFormat(ConsoleMessageType type, std::string_view format,
                   std::span<const FormatArgument> arguments) override {
      all.push_back(ToString(type) + " " + FormatSpan(format, arguments));
    }
    void LogException(const std::exception_ptr&) override { all.emplace_back("Exception"); }
    std::vector<std::string> all;
  };

  void InstallParser(const std::string& script) {
    const auto file = folder.Path() / "linux" / "ConfigParser";
    create_directories(file.parent_path());
    ReplaceFile(file, "#!/bin/sh\n" + script);
    permissions(file, std::filesystem::perms::owner_all);
  }

  // The order of these members matters: creator needs the folder, and former installs lines while
  // it is initialised, keeping the earlier handler for the destructor to restore.
  TemporaryFolder folder;
  const ConfigCreator creator{folder.Path()};
  const std::shared_ptr<Lines> lines = New<Lines>();
  const std::shared_ptr<IConsoleHandler> former = Console::SetHandler(lines);
  ~ConfigCreatorTest() override { Console::SetHandler(former); }
};

TEST_F(ConfigCreatorTest, PassesSourcesAndResults) {
  const auto config = protomodel::FromJson<Config>(R"({"revision": 7})");
  ReplaceFile(folder.Path() / "result", protomodel::Serialize(config));
  // The script prints its arguments, an empty line, an error and its input, then delivers the
  // prepared result. The empty line leaves no entry. Output and errors are separate streams, so
  // the order of the entries isn't fixed.
  InstallParser("echo \"$@\"; echo; echo wrong >&2; cat ConfigTemp.json 2>&1; cp result Config.bin");
  EXPECT_EQ(*creator.CreateFromText("{}", true), config);
  EXPECT_THAT(lines->all,
              ::testing::UnorderedElementsAre("Log -i -f ConfigTemp.json Config.bin", "Error wrong", "Log {}"));

  // A key with a quote and a space must reach the parser as one argument.
  InstallParser("echo \"$2\"; cp result Config.bin");
  lines->all.clear();
  EXPECT_EQ(*creator.CreateFromKey("a\" b"), config);
  EXPECT_THAT(lines->all, ElementsAre("Log a\" b"));

  // An old result isn't taken for a new one, and stays.
  for (const auto* const script : {"exit 0", "exit 1", "echo nonsense >Config.bin", "kill $$"}) {
    // The scripts succeed without a result, fail, write what can't be parsed, or kill their own
    // shell. Each must give null, and the copy must still hold the last configuration that was
    // created.
    InstallParser(script);
    EXPECT_EQ(creator.CreateFromKey("key"), nullptr) << script;
    creator.CopyConfigTo(folder.Path() / "copy");
    EXPECT_EQ(protomodel::Parse<Config>(ReadFile(folder.Path() / "copy")), config);
  }
  // Without a parser, running it directly throws, while creating a configuration turns the failure
  // into null.
  std::filesystem::remove_all(folder.Path() / "linux");
  EXPECT_THROW(creator.RunParserProcess({}), std::exception);
  EXPECT_EQ(creator.CreateFromText("{}", false), nullptr);

  const auto empty = ConfigCreator::CreateEmpty();
  EXPECT_TRUE(ConfigId::IsSetByConfigId(empty, "common"));
  EXPECT_FALSE(ConfigId::IsSetByConfigId(empty, "shopSettings"));
}

}  // namespace
}  // namespace game
