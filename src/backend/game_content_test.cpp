/*
 * Checks that the content which ships with the game fits together, and that the rules cope with it
 * and with changes to it. One group of tests walks the configuration's JSON form, mainly through
 * VisitTexts, and compares ids, texts, pictures and battle files with each other. Another creates
 * profiles from the starting players and runs CatchUp, draws, purchases or calls on them. Time is
 * held by StoppedClock objects, each in force for its scope, so a test can jump between days.
 * Removing or altering parts of a loaded copy stands for a release that changes the configuration.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cctype>
#include <functional>
#include <map>
#include <nlohmann/json.hpp>
#include <regex>
#include <set>
#include <tuple>
#include <utility>

#include "backend/answers.h"
#include "backend/catch_up.h"
#include "backend/draws.h"
#include "backend/game_content.h"
#include "backend/rewards.h"
#include "backend/starting_player.h"
#include "backend/store_purchases.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/testing/test_log.h"
#include "meta/config/config_id.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/deck_collection.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/local_profile_manager.h"
#include "meta/rules/marathon.h"
#include "meta/rules/server_need_sender.h"
#include "meta/testing/test_messages.h"
#include "net/calls/collection_calls.h"
#include "net/calls/event_calls.h"
#include "net/calls/match_calls.h"
#include "platform/assets/asset_catalogue.h"
#include "platform/core/format.h"
#include "platform/storage/files.h"
#include "platform/storage/files_below.h"
#include "platform/storage/json_file.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/clock.h"
#include "protomodel/events/contest_match_model.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"
#include "protomodel/shop/i_offer_config.h"
#include "services/scenes/scene_names.h"

namespace game {
namespace {

using ::testing::AllOf;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsSupersetOf;
using ::testing::Not;
using ::testing::SizeIs;

// Each case writes one faulty file, loads it and expects an error with both the file's name and
// the reason. The broken cards.json is still there when the players' files are tried, so those
// errors must come from reading the player.
TEST(GameContentTest, NamesTheFileOfAMistake) {
  const TemporaryFolder folder;
  create_directory(folder.Path() / "players");
  const auto expect = [&](const char* file, const char* json, const char* reason) {
    const bool isPlayer = std::string_view(file).starts_with("players/");
    ReplaceFile(folder.Path() / file, json);
    try {
      if (isPlayer)
        StartingPlayer(folder.Path(), "novice");
      else
        LoadGameContent(folder.Path());
      // Reached only if loading has thrown nothing.
      ADD_FAILURE() << json;
    } catch (const Exception& error) {
      EXPECT_THAT(error.Message(), AllOf(HasSubstr(file), HasSubstr(reason)));
    }
  };
  expect("cards.json", R"({"cards": {"tank": {"colour": "green"}}})", "colour");
  // The comma after the first section is missing, which a parser notices at the start of the
  // second line.
  expect("cards.json", "{\"cards\": {}\n \"skills\": {}}", "line 2");
  expect("players/novice.json", R"({"profil": {}})", "profil");
  expect("players/novice.json", R"({"profile": {"hat": 1}})", "hat");
  // An unknown base is answered with the names that could be used, here the file itself.
  expect("players/novice.json", R"({"base": "expert"})", "There are: novice.");
  expect("players/novice.json", R"({"base": "novice"})", "takes itself over");
}

// The later of two entries with one name would take the other's place, and nobody would hear of it.
TEST(GameContentTest, NoNameStandsTwice) {
  using Event = nlohmann::json::parse_event_t;
  // Starts one folder above the backend's, so it covers the other content as well.
  for (const auto& file : FilesBelow(GameContentFolder().parent_path())) {
    if (file.extension() != ".json") continue;
    std::vector<std::set<std::string>> names;  // of the objects that are open
    // The parser reports each key as it reads it, before a later one of the same name can replace
    // the earlier value.
    const auto note = [&](int, Event event, const nlohmann::json& part) {
      if (event == Event::object_start) names.emplace_back();
      if (event == Event::object_end) names.pop_back();
      if (event == Event::key)
        EXPECT_TRUE(names.back().insert(part.get<std::string>()).second) << file << " has " << part << " twice";
      // True tells the parser to keep the part.
      return true;
    };
    // The last argument turns exceptions off, so a file with broken syntax ends quietly here.
    std::ignore = nlohmann::json::parse(ReadFile(file), note, false);  // Other tests tell what isn't JSON.
  }
  // The first half looks within single objects. This one looks across files, which are merged into
  // one configuration and could overwrite each other there.
  std::map<std::string, std::string> files;  // by the entries of the configuration's sections
  for (const auto& file : std::filesystem::directory_iterator(GameContentFolder())) {
    if (file.path().extension() != ".json") continue;
    const auto sections = ReadJsonFile(file.path());
    for (const auto& [section, entries] : sections.items())
      for (const auto& entry : entries.items()) {
        // An array would offer its indexes as keys, and those recur in every file.
        if (!entries.is_object()) continue;
        const auto name = section + '/' + entry.key();
        // The first file stays in the map when a second one has the same entry, so the message can
        // name both.
        const auto [first, isNew] = files.emplace(name, file.path().filename());
        EXPECT_TRUE(isNew) << first->second << " and " << file.path().filename() << " have " << name;
      }
  }
}

// Calls back with every text in the document and the name that it stands under. A number isn't a name.
void VisitTexts(const nlohmann::json& json, const std::string& name,
                const std::function<void(const std::string& name, const std::string& text)>& visit) {
  // Elements of an array go by the array's name. A key that begins with a digit is skipped in
  // favour of the name above it: in {"leagueRewards": {"3": "Coins#5"}} the text is reported under
  // "leagueRewards".
  if (json.is_string()) visit(name, json.get<std::string>());
  if (json.is_array())
    for (const auto& element : json) VisitTexts(element, name, visit);
  if (json.is_object())
    for (const auto& [key, value] : json.items()) VisitTexts(value, std::isdigit(key[0]) ? name : key, visit);
}

// Tells by the name whether a text lists items. The endings lack their first letter so that
// "reward" and "basicReward" both match.
bool IsItems(const std::string& name) {
  return name.ends_with("eward") || name.ends_with("ewards") || name.ends_with("ewardPremium") ||
         name == "dailyRewardByDays" || name == "rewardItemId" || name == "initialItems" || name == "items" ||
         name == "slots" || name == "featuredRewardsPool";
}

TEST(GameContentTest, EveryIdIsKnown) {
  const auto config = LoadGameContent();
  const auto json = nlohmann::json::parse(protomodel::ToJson(config));
  // Maps the name of a field to the section that its ids must be in. Names with two entries, such
  // as "composition", may point into either.
  const std::multimap<std::string, std::string> sections = {
      {"cardId", "/cards"},
      {"units", "/cards"},
      {"defaultCards", "/cards"},
      {"selectedDeck", "/cards"},
      {"obtainableUnitCards", "/cards"},
      {"skillIds", "/skillConfigs"},
      {"passiveSkillsIds", "/passiveSkillsConfigs"},
      {"defaultGenerals", "/generalCards"},
      {"softTutorialGeneral", "/generalCards"},
      {"needId", "/needs"},
      {"questId", "/quests"},
      {"productId", "/products"},
      {"advProductId", "/products"},
      {"maps", "/maps"},
      {"composition", "/subOffers"},
      {"composition", "/customPopupPages"},
      {"questAdId", "/ads"},
      {"leaderboardId", "/leaderboards"},
      {"bonusId", "/skillCollection/bonuses"},
      {"contentGroupId", "/skillCollection/contentGroups"},
      {"firstRollSkillId", "/skillCollection/skills"},
      {"chanceId", "/eventsCollection/dropChances"},
      {"defaultAvatars", "/profileAvatars"},
      {"defaultFrames", "/profileFrames"},
  };
  VisitTexts(json, "", [&](const std::string& name, const std::string& text) {
    const auto [first, last] = sections.equal_range(name);
    const auto holds = [&](const auto& section) {
      return json.at(nlohmann::json::json_pointer(section.second)).contains(text);
    };
    // A name that the table lacks passes. To have a new kind of reference checked, enter it above.
    EXPECT_TRUE(first == last || std::any_of(first, last, holds)) << name << ": " << text;
    // "Coins#5,Tokens#2" has one comma and must give two items, so an item that the parser doesn't
    // recognise shows as a wrong count. The key of a one-time reward is no such list and is
    // exempt.
    if (IsItems(name) && !config.oneTimeRewards.Find(text))
      EXPECT_EQ(ItemParser::Parse(text, config).size(), 1 + std::ranges::count(text, ',')) << name << ": " << text;
  });
  // Some screens go by the league that a card names, and others by the league's list.
  for (const auto& league : config.leagues)
    for (const auto& id : league->cardIds) EXPECT_EQ(config.cards.Get(id).OrEmpty().leagueId, league->id) << id;
}

TEST(GameContentTest, EveryTextAndPictureExists) {
  const auto content = GameContentFolder().parent_path();
  // A table and a term in capitals: "Products/EVENT_PASS" is looked up as EVENT_PASS in
  // Products.json. The whole text must match, so ordinary sentences aren't taken for keys.
  const std::regex textKey("(\\w+)/([A-Z0-9_]+)");
  const auto json = nlohmann::json::parse(protomodel::ToJson(LoadGameContent()));
  VisitTexts(json, "", [&](const std::string&, const std::string& text) {
    // Pictures may ship with the game or be among the remote assets.
    if (text.ends_with(".svg"))
      EXPECT_TRUE(exists(content / text) || exists(GameContentFolder() / "assets" / text)) << text;
    if (std::smatch parts; std::regex_match(text, parts, textKey)) {
      const auto table = content / "Localisation/English" / (parts[1].str() + ".json");
      EXPECT_TRUE(exists(table) && nlohmann::json::parse(ReadFile(table)).contains(parts[2].str())) << text;
    }
  });
}

TEST(GameContentTest, TheCatalogueKnowsAllRemoteAssets) {
  // The catalogue is written for a copy of the assets, so the test changes nothing in the sources,
  // and both versions must agree byte for byte.
  const TemporaryFolder copied;
  copy(GameContentFolder() / "assets", copied.Path(), std::filesystem::copy_options::recursive);
  AssetCatalogue::Write(copied.Path());
  EXPECT_EQ(ReadFile(GameContentFolder() / "assets" / AssetCatalogue::kFileName),
            ReadFile(copied.Path() / AssetCatalogue::kFileName))
      << "asset_catalogue content/backend/assets writes it anew";
}

// Addresses, and what a language calls itself, are the same in every one.
TEST(GameContentTest, EveryTextIsInEachLanguage) {
  const auto folder = GameContentFolder().parent_path() / "Localisation";
  const auto load = [](const std::filesystem::path& table) {
    // A missing table counts as an empty one, so each of its terms is reported rather than the
    // test breaking off.
    const auto texts = exists(table) ? ReadJsonFile(table) : nlohmann::ordered_json::object();
    for (const auto& [term, text] : texts.items()) EXPECT_TRUE(text.is_string()) << table << ": " << term;
    return texts;
  };
  // Collects placeholders such as {0} and tags such as <b>. A multiset ignores their order, which
  // a translation may change, but notices if one is lost or doubled.
  const auto places = [](const std::string& text) {
    static const std::regex place("\\{[^}]*\\}|<[^>]*>");
    std::multiset<std::string> all;
    for (std::sregex_iterator at(text.begin(), text.end(), place), end; at != end; ++at) all.insert(at->str());
    return all;
  };
  // The empty name stands for the file beside the language's folder, such as English.json. The
  // others are the tables within it.
  std::vector<std::string> tables{""};
  for (const auto& entry : std::filesystem::directory_iterator(folder / "English"))
    tables.push_back('/' + entry.path().stem().string());
  for (const auto& language : std::filesystem::directory_iterator(folder)) {
    // Each folder is a language, and the files beside them are read through the empty table name.
    // English is compared with itself, which does no harm.
    if (!language.is_directory()) continue;
    for (const auto& table : tables) {
      const auto translated = load(language.path().string() + table + ".json");
      const auto english = load(folder / ("English" + table + ".json"));
      for (const auto& [term, value] : english.items()) {
        const auto text = value.get<std::string>();
        if (text.starts_with("https://") || term.starts_with("LANGUAGE_")) continue;
        SCOPED_TRACE(language.path().stem().string() + table + '/' + term);
        // A term that the translation lacks is read as an empty text. This one fails then if the
        // English text has placeholders, the next whenever it has any words at all.
        EXPECT_EQ(places(translated.value(term, "")), places(text));
        EXPECT_TRUE(text.empty() || !translated.value(term, "").empty());
      }
    }
  }
}

TEST(GameContentTest, EveryLanguageCanBeChosen) {
  const auto content = GameContentFolder().parent_path();
  const auto names = nlohmann::json::parse(ReadFile(content / "Localisation/English/Settings.json"));
  const auto phone = ReadFile(content / "Windows/SettingsUIWindow.json");
  const auto config = LoadGameContent();
  // A language in the configuration needs two things outside it: its name among the texts and its
  // button in the settings window.
  for (const auto language : config.availableLocalizationConfig->languageCode) {
    const auto name = ToString(language);
    EXPECT_TRUE(names.contains("LANGUAGE_" + name))
        << "The English settings' texts don't say what " << name << " is called";
    // This searches the plain text of the file, so the spacing between "param" and its value
    // matters.
    EXPECT_NE(phone.find(Format(R"("param": "{0}")", name)), phone.npos)
        << "SettingsUIWindow.json has no button for " << name;
  }
}

TEST(GameContentTest, EveryIdHasItsLook) {
  const auto json = nlohmann::json::parse(protomodel::ToJson(LoadGameContent()));
  // Pairs a section with the table of its looks. Active and passive skills share one.
  const std::pair<const char*, std::string> looks[] = {
      {"cards", "Squads"}, {"generalCards", "Generals"}, {"skillConfigs", "Skills"}, {"passiveSkillsConfigs", "Skills"},
      {"maps", "Maps"},    {"unitSkins", "Skins"},       {"lootboxes", "Tooltips"}};
  for (const auto& [section, table] : looks) {
    const auto text = ReadFile(GameContentFolder().parent_path() / "VisualConfig" / (table + ".json"));
    for (const auto& [id, entry] : json.at(section).items())
      EXPECT_NE(text.find('"' + id + '"'), std::string::npos) << id << " in " << table;
  }
}

TEST(GameContentTest, EveryProductHasItsName) {
  const auto names =
      nlohmann::json::parse(ReadFile(GameContentFolder().parent_path() / "Localisation/English/Products.json"));
  for (const auto& [id, product] : LoadGameContent().products) EXPECT_TRUE(names.contains(std::string(id))) << id;
}

// The same configuration is moved on day after day for 200 days, as in a backend that runs on. A
// gap between rounds, or an error that adds up over several moves, would leave a day without an
// active season.
TEST(GameContentTest, ThereIsAlwaysASeason) {
  auto config = LoadGameContent();
  const auto start = protomodel::DeviceNow();
  for (int day = 0; day < 200; ++day) {
    const auto now = start + day * protomodel::kDay;
    MoveSeasons(config, now);
    EXPECT_TRUE(std::ranges::any_of(config.battlePasses, [&](const auto& season) {
      return BattlePassOps::IsActive(*season.second, now);
    })) << day;
  }
}

TEST(GameContentTest, EverythingCanBeWonOrBought) {
  const auto config = LoadGameContent();
  std::set<std::string> given;
  // Follows a reward to everything it can lead to: items of a list, and contents of a lootbox for
  // each league. An item that is already known ends the search, so lists that contain each other
  // don't make it endless.
  const std::function<void(std::string_view)> give = [&](std::string_view reward) {
    for (const auto& item : ItemParser::Parse(reward, config)) {
      if (!given.insert(item->Id).second) continue;
      for (const auto& entry : config.itemsLists.Get(item->Id).OrEmpty().items) give(entry->id);
      for (const auto& [league, content] : config.lootboxes.Get(item->Id).OrEmpty().leagueRewards) give(content);
    }
  };
  auto json = nlohmann::json::parse(protomodel::ToJson(config));
  json.erase("lootboxes");  // Only those count that are given themselves.
  VisitTexts(json, "", [&](const std::string& name, const std::string& text) {
    // What newcomers start with counts as obtainable too.
    if (IsItems(name) || name.starts_with("default")) give(text);
  });
  // Skins with a price can be bought directly, without being part of any reward.
  for (const auto& [id, skin] : config.unitSkins)
    if (skin->priceAmount > 0) given.insert(id);

  // Each of these sections holds things a player can own. An entry that nothing leads to fails
  // here, unless it is the tutorial's general.
  for (const auto* const section : {"cards", "generalCards", "unitSkins", "profileAvatars", "profileFrames", "maps"})
    for (const auto& [id, entry] : json.at(section).items())
      EXPECT_TRUE(given.contains(id) || entry.value("isTutorialGeneral", false)) << id;  // That one is only lent.
  for (const auto& [value, name] : EnumeratorsOf(protomodel::common::CurrencyId()))
    EXPECT_TRUE(given.contains(std::string(name))) << name;
}

// Somebody who has plenty of everything does all there is to do, as often as it goes. What he can't spend is of no use,
// and where he doesn't get nobody does.
TEST(GameContentTest, EverythingHasAUseAndCanBeReached) {
  using protomodel::common::CurrencyId;
  // Currencies are set back to this amount after each call, so no step fails for want of money.
  constexpr std::int64_t kPlenty = 100'000'000;
  TestLog::Install();
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  const auto config = LoadGameContent();
  const TemporaryFolder folder;
  Players players(folder.Path());
  Answers answers(players, [&](Profile& profile) { UpdateFunds(config, profile); });
  AddMatchAnswers(config, answers);
  AddCollectionAnswers(config, answers);
  AddSkillAnswers(config, answers);
  AddEventAnswers(config, players, answers);
  Player player{.profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(config)};
  player.isDeleted = true;  // so that nothing is written
  auto& profile = player.profile;
  for (const auto& [value, name] : EnumeratorsOf(CurrencyId()))
    profile.currencies[static_cast<CurrencyId>(value)] = kPlenty;
  // Gives 10000 each of the item with the card's own id and of the one with the prefix "mp_",
  // which the upgrades below use up.
  for (const auto& [id, card] : config.cards) Grant(Format("{0}#10000,mp_{0}#10000", id), config, profile);
  for (const auto& [id, general] : config.generalCards) Grant(id + "#10000", config, profile);
  // All events are activated whatever their conditions, so that the draws and gachas below have
  // one to belong to.
  for (const auto& [id, event] : config.events) InGameEventsOps::ActivateEventById(id, profile, config);

  std::set<std::int32_t> spent;
  // Sends a call through its registered handler and tells whether it has changed the profile at
  // all. A currency that has gone down is noted as spent.
  const auto works = [&](const auto& call, const auto&... values) {
    const auto before = profile;
    (*answers.Find(call.method))(player, protomodel::Serialize(call.Message(values...)));
    // Must be compared before the currencies are refilled, as the refill would itself look like a
    // change.
    const bool hasWorked = !(profile == before);
    for (auto& [currency, amount] : profile.currencies) {
      if (amount < before.currencies.Get(currency)) spent.insert(currency);
      amount = kPlenty;
    }
    return hasWorked;
  };
  const auto repeat = [&](const auto&... call) {
    // Goes on until a call changes nothing, which means that the top is reached. The bound turns
    // an upgrade without end into a failure.
    for (int times = 0; works(call...); ++times) ASSERT_LT(times, 100) << "It never ends.";
  };

  for (const auto& [id, draw] : config.eventsCollection->draws) works(calls::BuyDraw, id, 1, false);
  for (const auto& [id, gacha] : config.gachaEvents) works(calls::BuyGacha, id, 1);
  for (const auto& [id, skin] : config.unitSkins) works(calls::BuyUnitSkin, id);
  // A ranked match is begun twice, once paid with each kind of ticket.
  protomodel::requests::MatchState ranked;
  ranked.battleMode = protomodel::requests::BattleMode::RankedMatches;
  works(calls::BeginMatch, ranked);
  profile.currencies[CurrencyId::StandardTickets] = 0;  // Only then the other kind pays.
  works(calls::BeginMatch, ranked);
  for (const auto& [id, card] : config.cards) {
    using protomodel::cards::UpgradeAction;
    // One whole level in a single batch: with 5 sublevels, five SubLevelUpCard and then one
    // LevelUpCard. The parentheses matter, as braces would make a list of two elements.
    std::vector level(CardCollection::GetCardsSettings(id, config)->subLevels, UpgradeAction::SubLevelUpCard);
    level.push_back(UpgradeAction::LevelUpCard);
    repeat(calls::BatchLevelUpCard, id, level);
    repeat(calls::LevelUpMastery, id, 1);
    // Goes from slot to slot until setting a skill no longer changes anything, and raises the
    // skill in each as far as it goes.
    for (int slot = 0; works(calls::SetSkill, id, "", slot); ++slot)
      repeat(calls::BatchSkillUpgrade, id, slot,
             std::vector{protomodel::rpc::BatchSkillUpgradeRequest::UpgradeAction::SkillLevelUp});
  }
  for (const auto& [id, general] : config.generalCards) repeat(calls::BatchLevelUpGeneral, id, 1);

  for (const auto& [value, name] : EnumeratorsOf(CurrencyId())) EXPECT_TRUE(spent.contains(value)) << name;
  // The nation's level must have no successor in the configuration: if level 31 were configured,
  // whoever is stuck at 30 would fail here.
  for (const auto nation : config.common->nationsEnabled)
    EXPECT_FALSE(config.progressLevels.Find(profile.LevelByNation(nation) + 1)) << ToString(nation);
  for (const auto& [id, general] : profile.inventory->generals)
    EXPECT_EQ(general->level, config.generalsSettings->upCostByLevel.size()) << id;
  // After all these upgrades each fund's progress must reach its dearest reward. Funds that depend
  // on a nation which isn't enabled can't get there and are left out.
  for (const auto& [id, fund] : config.growthFunds) {
    const auto& nation = fund->nationLevelCondition;
    if (nation && !IsListed(nation->nation, config.common->nationsEnabled)) continue;
    for (const auto& [step, reward] : fund->rewards)
      EXPECT_GE(profile.growthFunds.At(id)->progress, reward->points) << id;
  }
  for (const auto& [mode, search] : config.matchmakingByMode)  // Nobody must be left without an opponent on his way.
    for (const auto& tier : search->values)
      EXPECT_EQ(tier->botsEnabled, search->values.front()->botsEnabled) << mode << " from " << tier->minRating;
}

// Players would get what a release forgets here for nothing, or never.
TEST(GameContentTest, EveryStepUpHasItsPriceAndItsGain) {
  const auto config = LoadGameContent();
  for (const auto& [rarity, ladder] : config.cardsSettings->byRarity) {
    SCOPED_TRACE(Format("Cards of rarity {0}", rarity));
    for (int level = ladder->defaultLevel; level <= ladder->maxLevel; ++level) {
      EXPECT_TRUE(ladder->modifierByLevel.Find(level)) << "The strength of level " << level;
      EXPECT_TRUE(ladder->skillsByLevel.Find(level)) << "The number of skills at level " << level;
      // The last level has a strength and skills, but no step up from it and so no price.
      if (level == ladder->maxLevel) break;
      EXPECT_GT(ladder->upCostByLevel.Get(level), 0) << "Shards for the step from level " << level;
      // Sublevels are counted on through all levels. With 5 per level, level 3 has the steps 10 to
      // 14, whose prices stand under these numbers and whose strengths stand under 11 to 15.
      for (int step = ladder->subLevels * (level - 1); step < ladder->subLevels * level; ++step) {
        EXPECT_GT(ladder->upCostBySubLevel.Get(step), 0) << "Coins for training " << step;
        EXPECT_TRUE(ladder->modifierBySubLevel.Find(step + 1)) << "The strength after training " << step;
      }
    }
    for (int level = 1; level <= config.common->maxMasteryLevel; ++level) {
      const auto& mastery = config.masterySettings->masteryConfigByMasteryLevel.Get(level).OrEmpty();
      EXPECT_TRUE(mastery.masteryPriceByRarity.Find(rarity)) << "Mastery " << level;
    }
  }
  for (const auto& [rarity, skills] : config.skillCollection->settings->byRarity)
    for (int level = 1; level < skills->maxLevel; ++level)
      EXPECT_GT(skills->upCostByCurrentLevel.Get(level), 0) << "Skills of rarity " << rarity << " at level " << level;
}

TEST(GameContentTest, TheStartingPlayersAreReadyToFight) {
  const auto config = LoadGameContent();
  for (const auto& file : std::filesystem::directory_iterator(GameContentFolder() / "players")) {
    SCOPED_TRACE(file.path());
    // The log is emptied for each player, so the check at the end sees only what creating and
    // testing this one has written.
    TestLog::Install().Clear();
    const auto profile = StartingPlayer(GameContentFolder(), file.path().stem()).CreateProfile(config);
    EXPECT_TRUE(DeckCollection::Validate(*profile.GetCurrentDeck(), config, false));
    EXPECT_TRUE(profile.GetCurrentGeneral());
    const auto teams = profile.IsBattleModeAvailable(protomodel::requests::BattleMode::PvpMode2X2, config);
    // A player may have the mode for two against two exactly if his highest rating has reached
    // what it asks for. Either deviation would show an inconsistent start.
    EXPECT_EQ(teams.isAvailable, profile.ratingTotalMax >= teams.battleModeRating);
    // Nothing should be marked as new to somebody who has just begun.
    EXPECT_FALSE(profile.HasNewIcon() || profile.HasNewFrame());
    for (const auto& [nation, presets] : profile.inventory->deckSet->byNation)
      for (const auto& id : presets->byIndex.At(0)->cardIds) EXPECT_TRUE(profile.IsCardInInventory(id)) << id;
    for (const auto& [id, card] : profile.inventory->cards) EXPECT_EQ(card->id, id);
    // Rewards noted as collected must exist on the rating road.
    for (const auto& id : profile.leagues->collectedRatingRewards)
      EXPECT_TRUE(FindById(id, config.ratingRewards)) << id;
    EXPECT_EQ(TestLog::Install().Text(), "");
  }
  // A name that leads out of the players' folder is refused, even though such a path could point
  // to a file.
  EXPECT_THROW(StartingPlayer(GameContentFolder(), "../common"), Exception);
}

// Each section is left out in turn, which also leaves the ids that point into it dangling.
TEST(GameContentTest, TheRulesGoOnWithoutAnySectionOrPartOfTheProfile) {
  const auto whole = LoadGameContent();
  // Taken from the whole configuration, so that with a section missing many of these rewards name
  // things that are unknown.
  const auto rewards = Join(ItemParser::GetAllPossibleRewardsInGame(whole), ",");
  const auto returning = StartingPlayer(GameContentFolder(), "returning").CreateProfile(whole);
  const auto statistics =
      MessageFrom<protomodel::requests::MatchStatistics>(R"({"won": true, "killedUnitsAmount": 99})");
  // With time standing still, the second CatchUp below has no new day to react to.
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  for (const auto section : ConfigId::All()) {
    SCOPED_TRACE(section);
    TestLog::Install().Clear();
    auto config = whole;
    // Copies the section from an empty configuration, which is the same as leaving it out.
    ConfigId::SetByConfigId(config, Config(), section);
    // An empty profile, one with a history under the whole configuration, and a new one made under
    // the reduced configuration. Each section gets fresh copies.
    for (auto profile : {Profile(), returning, LocalProfileManager::CreateProfile(config)}) {
      Grant(rewards, config, profile);
      InGameEventsOps::GenerateEvents(TriggerType::OnLogin, {}, profile, config);
      ServerNeedSender::ProcessEndMatchEvents(statistics, {}, profile, config);
      CatchUp(config, profile);
      const auto caughtUp = profile;
      CatchUp(config, profile);
      // A second run at the same moment must change nothing, or every login would alter the
      // profile again.
      EXPECT_TRUE(profile == caughtUp);
    }
  }
}

TEST(GameContentTest, WhoseClockWasOnceAheadWaitsForNothingLater) {
  const auto config = LoadGameContent();
  auto profile = StartingPlayer(GameContentFolder(), "returning").CreateProfile(config);
  const auto now = protomodel::DeviceNow();
  // First a month ahead, then the right time, then a day later.
  for (const int day : {30, 0, 1}) {
    const protomodel::StoppedClock clock(now + day * protomodel::kDay);
    CatchUp(config, profile);
    if (day != 30) continue;
    const auto ahead = protomodel::SynchronizedNow();
    // Leaves marks in the future, as play under the wrong clock would. Without correction they
    // would hold things back for 30 days.
    profile.inventory->hornOfPlenty.Set().refreshed = ahead;
    InGameEventsOps::ActivateEventById("gacha_supplies", profile, config);
    profile.eventsCollection->activeEvents.back()->progress = 1;
    profile.offersCollection.Set().activeOffers.emplace_back().Set().startTime = ahead;
  }
  const auto tomorrow = now + protomodel::kDay;
  // What is renewed daily was renewed again on the following day. The three marks checked after
  // these were pulled back to the present on the second visit and stayed there on the third.
  EXPECT_EQ(profile.dailyQuestsSession->startTime, tomorrow);
  EXPECT_EQ(profile.dailyOffers->refreshed, tomorrow);
  EXPECT_EQ(profile.dailyLootboxes->refreshed, tomorrow);
  EXPECT_EQ(profile.inventory->hornOfPlenty->refreshed, now);
  EXPECT_EQ(profile.eventsCollection->activeEvents.back()->startTime, now);
  EXPECT_EQ(profile.offersCollection->activeOffers.back()->startTime, now);
}

TEST(GameContentTest, WhoseClockWasOnceBehindKeepsHisQuestsPointsAndPasses) {
  using protomodel::kDay;
  const auto config = LoadGameContent();
  // One hour past the start of a day, so that going back six hours below ends up in the day
  // before.
  const auto now = protomodel::DeviceNow() / kDay * kDay + kDay / 24;
  Player player;
  auto& profile = player.profile;
  {
    const protomodel::StoppedClock clock(now);
    profile = StartingPlayer(GameContentFolder(), "climber").CreateProfile(config);
  }
  // Visits at the given time, starts the sprint again if it has gone, and returns its entry. The
  // pointer is into the profile's list, so it is looked up anew after each visit.
  const auto catchUp = [&](std::int64_t time) {
    const protomodel::StoppedClock clock(time);
    CatchUp(config, {}, player);
    if (!FindById("sprint_victory", profile.eventsCollection->activeEvents))
      InGameEventsOps::ActivateEventById("sprint_victory", profile, config);
    return FindById("sprint_victory", profile.eventsCollection->activeEvents);
  };
  auto& sprint = *catchUp(now);
  sprint.isPremium = true;
  sprint.progress = 1;
  // A copy, since the entry itself may change or be replaced during the visits.
  const auto before = sprint;
  const auto quests = profile.dailyQuestsSession;
  // Back into the day before and forth again: the pass and the day's quests must survive this.
  catchUp(now - kDay / 4);
  EXPECT_TRUE(catchUp(now)->isPremium);
  EXPECT_EQ(profile.dailyQuestsSession, quests);
  // Eight days back is before the sprint began. It must still return with the same pass and
  // points.
  catchUp(now - 8 * kDay);
  EXPECT_TRUE(*catchUp(now) == before);
}

TEST(GameContentTest, EventsComeAgainAndOldPurchasesAreForgotten) {
  const auto config = LoadGameContent();
  auto profile = StartingPlayer(GameContentFolder(), "climber").CreateProfile(config);
  const auto first = protomodel::DeviceNow();
  for (const int day : {0, 20, 40}) {
    SCOPED_TRACE(day);
    const protomodel::StoppedClock clock(first + day * protomodel::kDay);
    CatchUp(config, profile);
    std::set<std::string> events;
    // GenerateEvents only returns the new events. The test adds them itself, so that the next
    // round sees them as active.
    for (auto& event : InGameEventsOps::GenerateEvents(TriggerType::OnLogin, {}, profile, config)) {
      events.insert(event.id);
      profile.eventsCollection->activeEvents.emplace_back(std::move(event));
    }
    EXPECT_THAT(events, IsSupersetOf({"draw_skins", "draw_units", "gacha_supplies", "sprint_victory"}));
    BookPayment({Format("order{0}", day), "event_pass"}, "sprint_victory", {}, config, profile);
    // On day 20 the purchases of days 0 and 20 count. On day 40 the first is older than 30 days
    // and dropped, which leaves those of days 20 and 40.
    EXPECT_EQ(profile.gameInfo->purchasesLast30Days.size(), day == 0 ? 1u : 2u);
  }
}

// Else its points stand below each result, and nothing in the menu tells what they are for.
TEST(GameContentTest, NoSprintRunsBeforeTheMenuHasEvents) {
  const auto config = LoadGameContent();
  for (const auto& [id, event] : config.events) {
    if (event->type != protomodel::events::InGameEventType::Sprint) continue;
    const auto& ratings = event->conditions.OrEmpty().ratings;
    // At least one range of ratings must begin no lower than the rating that opens events in the
    // menu. A sprint without any range fails as well.
    EXPECT_TRUE(std::ranges::any_of(ratings, [&](const auto& range) {
      return range->ratingMin >= config.features.At(FeatureNames::sprintEvents)->openingRating;
    })) << id;
  }
}

TEST(GameContentTest, AnAdPaysWhatItsButtonSays) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  const auto config = LoadGameContent();
  auto profile = StartingPlayer(GameContentFolder(), "climber").CreateProfile(config);
  InGameEventsOps::ActivateEventById("sprint_victory", profile, config);
  // The offer is generated here directly, whether or not the player would meet its conditions.
  profile.offersCollection.Set().activeOffers.emplace_back(
      *config.GetOfferConfig("scouts")->GenerateOffer(profile, config, protomodel::DeviceNow(), ""));
  const auto coins = [&] { return profile.GetCurrencyAmount(protomodel::common::CurrencyId::Coins); };
  const auto before = coins();
  // The values are totals since the start. The sprint's ad pays a point at once, while the offer's
  // pack must be watched for three times before its 500 coins come.
  const struct {
    const char* item;
    int points, coins;  // of all ads so far
  } ads[] = {{"sprint_victory", 1, 0},
             {"scouts|scouts_pack", 1, 0},
             {"scouts|scouts_pack", 1, 0},
             {"scouts|scouts_pack", 1, 500}};
  for (const auto& ad : ads) {
    CreditAd(ad.item, config, profile);
    EXPECT_EQ(FindById("sprint_victory", profile.eventsCollection->activeEvents)->progress, ad.points);
    EXPECT_EQ(coins() - before, ad.coins);
  }
}

TEST(GameContentTest, ADrawGivesWhatItGuaranteesOnTime) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  auto config = LoadGameContent();
  auto& draw = *config.eventsCollection->draws.At("draw_units");
  // With all chances at zero, whatever comes of these kinds comes from a guarantee, which makes
  // the openings predictable.
  draw.rareDropChance = draw.epicDropChance = draw.mainDropChance = 0;
  auto profile = StartingPlayer(GameContentFolder(), "veteran").CreateProfile(config);
  InGameEventsOps::ActivateEventById("draw_units", profile, config);
  FeatureItems(config, profile);
  auto& event = *profile.eventsCollection->activeEvents.back();
  // The first item on offer is as good as any other, as its name is looked up below.
  event.selectedFeaturedItem = SelectableItems(draw, event, config).front();
  // For each item, the numbers of the openings that brought it, counted from 1.
  std::map<std::string, std::vector<int>> openings;
  for (int opening = 1; opening <= 31; ++opening)
    for (const auto& token : OpenDraw(draw, event, config, profile))
      openings[ItemParser::TryParseToken(token, config)->Id].push_back(opening);
  const std::string featured = ItemParser::TryParseToken(event.selectedFeaturedItem, config)->Id;
  EXPECT_THAT(openings["usa_super_heavy_tank"], ElementsAre(30));
  // The featured item is due every tenth time. At the 30th the tank takes its place, so it follows
  // at the 31st.
  EXPECT_THAT(openings[featured], ElementsAre(10, 20, 31));

  // The chosen item disappears while the event runs. Each opening must still give something.
  config.cards.Remove(featured);
  FeatureItems(config, profile);
  for (int opening = 1; opening <= 10; ++opening) EXPECT_FALSE(OpenDraw(draw, event, config, profile).empty());

  profile.eventsCollection->activeEvents.pop_back();
  InGameEventsOps::ActivateEventById("draw_units", profile, config);
  FeatureItems(config, profile);
  // 41 openings have been made, and the 30th brought the tank. The 11 since then must carry over
  // to the next event of this kind.
  EXPECT_EQ(profile.eventsCollection->activeEvents.back()->drawCount, 11) << "which he has paid for the last time";
}

TEST(GameContentTest, EachPlaceOnALeaderboardHasItsReward) {
  constexpr std::int64_t kHour = 60 * protomodel::kMinute;
  const auto config = LoadGameContent();
  const auto now = protomodel::DeviceNow();
  std::map<std::string, Player> players;  // who have the same points, and stand in this order
  // Eleven players, because the last kind of reward begins at the 11th place. Players are keyed by
  // the ids of their profiles.
  while (players.size() < 11) {
    const protomodel::StoppedClock clock(now);
    Player player{.profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(config)};
    player.id = player.profile.Id();
    InGameEventsOps::ActivateEventById("sprint_victory", player.profile, config);
    players[player.id] = std::move(player);
  }
  // For each the sprint ends an hour later than for the one before, who has begun the next one by then.
  for (int place = 1; auto& [id, player] : players) {
    auto& sprint = *player.profile.eventsCollection->activeEvents.back();
    // Everybody has the maximum, so the points can't decide the order.
    sprint.progress = config.sprintEvents.At("sprint_victory")->maxProgress;
    // Moves the start back so that the sprint ends just before a full hour from now: for place 2,
    // one unit of time before two hours have passed.
    sprint.startTime += place++ * kHour - sprint.lifetime - 1;
  }
  for (int place = 1; auto& [id, player] : players) {
    // Each player comes at his own time, when his sprint has just ended and those of the players
    // after him still run.
    const protomodel::StoppedClock clock(now + place * kHour);
    CatchUp(config, players, player);
    // Place 1, places 2 and 3, places 4 to 10, and the rest each have their own reward.
    const std::string reward = place == 1    ? "Tokens#200,usa_heavy_tank#10"
                               : place <= 3  ? "Tokens#100,usa_heavy_tank#5"
                               : place <= 10 ? "Tokens#50"
                                             : "Coins#200";
    // Exactly one message: the sprint must pay neither twice nor not at all.
    ASSERT_EQ(player.profile.mailbox->new_.size(), 1) << place;
    EXPECT_EQ(player.profile.mailbox->new_.begin()->second->items, reward) << place;
    ++place;
  }
}

TEST(GameContentTest, ASprintThatIsTakenOutPaysItsLeaderboardAtOnce) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  auto config = LoadGameContent();
  Player player{.profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(config)};
  InGameEventsOps::ActivateEventById("sprint_victory", player.profile, config);
  player.id = player.profile.Id();
  player.profile.eventsCollection->activeEvents.back()->progress =
      config.sprintEvents.At("sprint_victory")->maxProgress;
  // Only the event goes. Its sprint's settings stay in the configuration, and its time isn't over
  // yet.
  config.events.Remove("sprint_victory");
  CatchUp(config, {{player.id, player}}, player);
  EXPECT_EQ(player.profile.mailbox->new_.size(), 1);
}

// The points are below what level 12 costs now. CatchUp raises them to that price rather than
// taking the level away.
TEST(GameContentTest, APassKeepsTheLevelThatHasComeToCostMore) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  const auto config = LoadGameContent();
  auto profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(config);
  auto& pass = *profile.battlePass;
  pass.level = 12;
  pass.points = 1100;  // which were enough for it
  CatchUp(config, profile);
  EXPECT_EQ(std::pair(pass.level, pass.points), std::pair(12, config.battlePasses.At(pass.id)->blocks.At(12)->points));
}

TEST(GameContentTest, APassGetsTheLevelsThatItsSeasonGetsLater) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  auto config = LoadGameContent();
  auto profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(config);
  auto& pass = *profile.battlePass;
  auto& levels = config.battlePasses.At(pass.id)->blocks;
  // One past the present end, assuming that the levels are numbered from 1 without gaps.
  const int last = static_cast<int>(levels.size()) + 1;
  levels[last].Set().reward = "Coins#7";
  pass.level = last;
  CatchUp(config, profile);
  // The profile was created before the level existed, so its reward must have been added to the
  // running pass.
  EXPECT_EQ(TokensOf(BattlePassOps::GetBlockReward(profile, config, last, false).items), "Coins#7");
}

TEST(GameContentTest, APassOutlastsASeasonThatIsMissingForAWhileOrRenamed) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  const auto config = LoadGameContent();
  Player player{.profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(config)};
  // A first visit before anything is bought, so that the pass is caught up with the season as it
  // stands.
  CatchUp(config, {}, player);
  auto& pass = player.profile.battlePass;
  pass->purchased = true;
  pass->level = 5;
  CatchUp(config, {}, player);
  const auto bought = *pass;
  auto changed = config;
  changed.battlePasses.Remove(bought.id);
  // A visit without the season, then one with it again. The paid pass must come out unchanged.
  for (const auto& current : {changed, config}) CatchUp(current, {}, player);
  EXPECT_TRUE(*pass == bought);

  // The same season under another id, while the former id is gone. The pass must move to it with
  // its purchase and level.
  changed.battlePasses["renamed"] = config.battlePasses.At(bought.id);
  changed.battlePasses.At("renamed")->id = "renamed";
  CatchUp(changed, {}, player);
  EXPECT_EQ(pass->id, "renamed");
  EXPECT_TRUE(pass->purchased);
  EXPECT_EQ(pass->level, 5);
}

TEST(GameContentTest, ASeasonThatIsTakenOutPaysLikeOneThatIsStillThere) {
  const protomodel::StoppedClock before(protomodel::DeviceNow());
  auto config = LoadGameContent();
  const TemporaryFolder folder;
  Players players(folder.Path());
  auto& player = players.Create(StartingPlayer(GameContentFolder(), "recruit").CreateProfile(config));
  player.profile.battlePass->purchased = true;
  player.profile.battlePass->level = 4;
  auto without = config;
  without.battlePasses.Clear();
  // The second visit finds no seasons at all. What the pass needs to pay out later must survive
  // that and the saving after it.
  for (const auto& current : {config, without}) CatchUp(current, {}, player);
  players.Save(player);
  const std::string id = player.profile.battlePass->id;
  const auto former = ValueAt("/currencies", player.profile);

  // A day past the season's end. This clock takes over from the first one, which is still in
  // scope.
  const protomodel::StoppedClock after(config.battlePasses.At(id)->endTime + protomodel::kDay);
  MoveSeasons(config, protomodel::DeviceNow());
  auto changed = config;
  // Takes out the whole family of seasons, so that the former pass can't find a relative to
  // continue in.
  for (const auto& [other, season] : config.battlePasses)
    if (season->family == config.battlePasses.At(id)->family) changed.battlePasses.Remove(other);
  // Read from the disk by a second Players object, so this copy knows only what was saved.
  auto other = *Players(folder.Path()).Find(player.id);
  CatchUp(config, {}, player);
  EXPECT_NE(ValueAt("/currencies", player.profile), former);
  // Twice without the season and then with it again. The currencies must match those of the player
  // who never missed it, after each visit, so the season pays once and not again.
  for (const auto& current : {changed, changed, config}) {
    CatchUp(current, {}, other);
    EXPECT_NE(std::string(other.profile.battlePass->id), id);
    EXPECT_EQ(ValueAt("/currencies", other.profile), ValueAt("/currencies", player.profile));
  }
}

TEST(GameContentTest, WhoSignsUpWhileThereIsNoMarathonGetsTheNextOne) {
  const protomodel::StoppedClock before(protomodel::DeviceNow());
  const auto config = LoadGameContent();
  auto without = config;
  without.marathonDays.Clear();
  auto profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(without);
  // Three days after signing up, the marathon appears in the configuration for the first time.
  const protomodel::StoppedClock after(protomodel::DeviceNow() + 3 * protomodel::kDay);
  CatchUp(config, profile);
  EXPECT_EQ(profile.marathon->days.size(), config.marathonDays.size());
  // Its days count from when he got it. Had they been counted from signing up, he would have
  // missed some.
  EXPECT_EQ(Quests::Marathon::CalculateDayNumber(profile, config), 1);
}

TEST(GameContentTest, ASeasonThatBeganWithoutWeeklyQuestsGetsThemOnceThereAreSome) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  const auto config = LoadGameContent();
  auto without = config;
  without.weeklyQuests.clear();
  auto profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(without);
  // A reference into the profile, so the checks below see what CatchUp adds.
  const auto& weeks = profile.battlePass->weeks;
  CatchUp(config, profile);
  const auto& season = *config.battlePasses.At(profile.battlePass->id);
  EXPECT_EQ(std::ssize(weeks), season.questWeeks);
  // Each week has the free quests and those of the premium pass together, whether or not it was
  // bought.
  for (const auto& [index, week] : weeks)
    EXPECT_EQ(std::ssize(week->quests), season.questsPerWeek + season.premiumQuestsPerWeek) << index;
  const auto begun = *profile.battlePass;
  // Once begun, the weeks must not be lost or drawn anew when the quests vanish for a while.
  for (const auto& current : {without, config}) CatchUp(current, profile);
  EXPECT_TRUE(*profile.battlePass == begun);
}

TEST(GameContentTest, AnEventThatIsConfiguredNoLongerPaysAndCanComeAgain) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  const auto config = LoadGameContent();
  auto without = config;
  without.events.Remove("sprint_victory");
  auto profile = StartingPlayer(GameContentFolder(), "climber").CreateProfile(config);
  InGameEventsOps::ActivateEventById("sprint_victory", profile, config);
  profile.eventsCollection->activeEvents.back()->progress = 10;
  const auto coins = [&] { return profile.GetCurrencyAmount(protomodel::common::CurrencyId::Coins); };
  const auto before = coins();
  CatchUp(without, profile);
  // Ten points are worth 50 coins here, and they are paid on the first visit without the event.
  EXPECT_EQ(coins(), before + 50);
  EXPECT_FALSE(FindById("sprint_victory", profile.eventsCollection->activeEvents));
  const auto next = InGameEventsOps::GenerateEvents(TriggerType::OnLogin, {}, profile, config);
  // With the event configured again, its early end must not keep it from being offered.
  EXPECT_TRUE(std::ranges::count(next, "sprint_victory", &protomodel::events::InGameEvent::id));
}

// Or the backend would refuse every change to them.
TEST(GameContentTest, DecksFollowAConfigurationThatHasShrunk) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  auto config = LoadGameContent();
  auto profile = StartingPlayer(GameContentFolder(), "veteran").CreateProfile(config);
  // A reference to the deck in the profile, which follows each CatchUp below.
  const auto& deck = *profile.inventory->deckSet->byNation.At(protomodel::cards::Nation::USA)->byIndex.At(0);
  const std::string general = deck.generalCardId;
  config.cards.Remove("usa_infantry");
  config.generalCards.Remove(general);
  // Three changes at once: a card and the general of this deck are gone, and the deck may hold
  // only six cards.
  config.deckSettings->maxCards = 6;
  CatchUp(config, profile);
  EXPECT_THAT(deck.cardIds, AllOf(SizeIs(6), Not(Contains("usa_infantry"))));
  EXPECT_EQ(deck.generalCardId, general);  // for want of another
  // Now that the player owns a general who is still configured, the next visit can replace the
  // missing one.
  profile.inventory->generals["usa_general_air"].Set();
  CatchUp(config, profile);
  EXPECT_EQ(deck.generalCardId, "usa_general_air");
  // The selected nation is no longer enabled, so the selection must move to one that is.
  std::erase(config.common->nationsEnabled, protomodel::cards::Nation::USA);
  CatchUp(config, profile);
  EXPECT_EQ(profile.SelectedNation(), protomodel::cards::Nation::Germany);
}

TEST(GameContentTest, WhoWasThereBeforeGetsMoreDecksToo) {
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  const auto before = LoadGameContent();
  auto config = before;
  config.deckSettings->MaxDeckPresets += 2;
  auto profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(before);
  CatchUp(config, profile);
  // Decks are counted from 0, so this switches to the last of the two new ones. It must exist and
  // be fit for battle at once.
  EXPECT_TRUE(profile.inventory->TrySwitchDeck(config.deckSettings->MaxDeckPresets - 1));
  EXPECT_TRUE(DeckCollection::Validate(*profile.GetCurrentDeck(), config, false));
}

TEST(GameContentTest, WhoWasThereBeforeANationBeginsInItLikeNewcomers) {
  using protomodel::cards::Nation;
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  const auto config = LoadGameContent();
  auto before = config;
  auto& common = *before.common;
  // The earlier configuration lacks the nation and its default cards and generals, which otherwise
  // would be handed out to a player from before it.
  std::erase(common.nationsEnabled, Nation::Germany);
  for (auto* const ids : {&common.defaultCards, &common.defaultGenerals})
    std::erase_if(*ids, [](std::string_view id) { return id.starts_with("germany"); });
  const StartingPlayer recruit(GameContentFolder(), "recruit");
  auto profile = recruit.CreateProfile(before);
  // Returns a copy of the nation's second deck, so what is compared doesn't change with the
  // profile.
  const auto deckOf = [](const protomodel::player::Profile& player) {
    return *player.inventory->deckSet->byNation.At(Nation::Germany)->byIndex.At(1);
  };
  EXPECT_TRUE(deckOf(profile).cardIds.empty());
  CatchUp(config, profile);
  const auto newcomer = recruit.CreateProfile(config);
  const auto deck = deckOf(profile);
  const auto expected = deckOf(newcomer);
  EXPECT_FALSE(expected.cardIds.empty() || expected.generalCardId.empty());
  // The deck must be the same as a newcomer's down to each field, not merely valid.
  EXPECT_EQ(ToJson(deck), ToJson(expected));
  EXPECT_EQ(profile.inventory->cards.size(), newcomer.inventory->cards.size());
  EXPECT_TRUE(DeckCollection::Validate(deck, config, false));
}

// A file of the battles' content, on top of the one that it is based on.
nlohmann::json ReadBattleFile(const std::filesystem::path& file) {
  nlohmann::json own = ReadJsonFile(file);
  const auto base = own.find("base");
  if (base == own.end() || !base->is_string()) return own;
  // The base may have one of its own, so this goes down to the last and merges on the way back.
  // Paths are relative to the content folder and lack the extension.
  auto all = ReadBattleFile(GameContentFolder().parent_path() / (base->get<std::string>() + ".json"));
  // A merge patch: fields of the file replace those of its base, null removes one, and arrays are
  // replaced as a whole.
  all.merge_patch(own);
  return all;
}

// Configuration and battles meet in hashes of their ids only, which would hide a slip.
TEST(GameContentTest, BattlesKnowTheSameIds) {
  const auto battle = GameContentFolder().parent_path() / "Battle";
  // Ids that the battles' files define, to be compared with those that the configuration offers.
  std::set<std::string> known;
  for (const auto& file : std::filesystem::recursive_directory_iterator(battle)) {
    if (file.path().extension() != ".json") continue;
    const auto json = ReadBattleFile(file.path());
    VisitTexts(json, "", [&](const std::string& name, const std::string& text) {
      if (name == "id") known.insert(text == "." ? file.path().stem().string() : text);  // a file's name for short
      // "Bridge_Tutorial" counts as "Bridge". A name without an underscore is taken whole.
      if (name == "scene") known.insert(text.substr(0, text.find('_')));  // the tutorial's maps are variants of others
    });
  }
  known.erase("creeping_mine");  // Nobody owns it: the id is for its sign on the minimap.

  const auto config = LoadGameContent();
  std::set<std::string> offered;
  const auto add = [&](const auto& section) {
    for (const auto& [id, entry] : section) offered.insert(id);
  };
  add(config.cards);
  add(config.skillConfigs);
  add(config.passiveSkillsConfigs);
  for (const auto& [id, map] : config.maps) {
    // Maps go by the scene's name, as the battles' files know nothing of the configuration's map
    // ids.
    offered.insert(map->sceneName);
    EXPECT_TRUE(SceneName::IsBattleScene(map->sceneName)) << "BattleScenes lacks " << id;
  }
  std::vector<std::string> knownToOneSide;
  // Needs both sides sorted, which sets are. An id that is missing on either side ends up in the
  // result, so slips show in both directions.
  std::ranges::set_symmetric_difference(known, offered, std::back_inserter(knownToOneSide));
  EXPECT_THAT(knownToOneSide, ::testing::IsEmpty());
}

TEST(GameContentTest, EveryDayHasRulesOfItsOwnWhichSayWhatTheyChange) {
  const auto content = GameContentFolder().parent_path();
  const auto json = nlohmann::json::parse(ReadFile(content / "BattleModesConfig.json"));
  std::set<std::string> terms;
  std::map<std::string, std::string> iconOf;
  std::map<std::string, nlohmann::json> changeOf;  // a modifier has one text, whatever the mode
  for (const auto* const list : {"_numericModifierAssets", "_flagModifierAssets"})
    for (const auto& asset : json.at(list)) {
      terms.insert(asset.at("Locale"));
      iconOf[asset.at("Key")] = asset.at("IconRef");
    }
  std::set<std::string> modes;
  for (const auto& mode : json.at("_battleModes")) {
    modes.insert(mode.at("_key"));
    terms.insert(Format("BattleModifiers/MODE_{0}", mode.at("_key").get<std::string>()));
    for (const auto& modifiers : mode.at("_modifiers"))
      for (const auto& modifier : modifiers) {
        EXPECT_TRUE(iconOf.contains(modifier.at("Key"))) << modifier;
        // The first mode that uses a modifier sets its entry, and emplace leaves that in place for
        // later modes, which must then have the same.
        const auto& change = changeOf.emplace(modifier.at("Key"), modifier).first->second;
        // That skills are ready again "much sooner" fits each mode.
        if (modifier.at("Key") != "GeneralSkillCooldownModifier") EXPECT_EQ(change, modifier);
      }
  }
  // Every modifier that is used has an icon, as checked above, so equal numbers mean that none is
  // left unused.
  EXPECT_EQ(changeOf.size(), iconOf.size());
  for (const auto* const language : {"English", "German"}) {
    const auto texts = nlohmann::json::parse(ReadFile(content / "Localisation" / language / "BattleModifiers.json"));
    // The terms carry their table's name, such as "BattleModifiers/MODE_...", while the file has
    // only what follows the slash.
    for (const auto& term : terms) EXPECT_TRUE(texts.contains(term.substr(term.find('/') + 1))) << term;
  }

  const auto config = LoadGameContent();
  std::set<std::string> presets;
  // Goes through a whole week from the start of today, one minute past each hour. Hour 25 is 01:01
  // tomorrow.
  for (int hour = 0; hour < 7 * 24; ++hour) {
    const protomodel::StoppedClock clock(protomodel::DeviceNow() / protomodel::kDay * protomodel::kDay +
                                         (hour * 60 + 1) * protomodel::kMinute);
    int ready = 0;
    for (const auto& [id, contest] : config.contests) {
      if (contest->mode != protomodel::events::ContestMode::WhatIf || !contest->IsReadyToPlay()) continue;
      ++ready;
      presets.insert(contest->presetId);
    }
    // At each hour exactly one such contest can be played: no gap and no overlap.
    EXPECT_EQ(ready, 1) << hour;
  }
  // Over the week, each mode of the battles must have its turn, and no contest may name a mode
  // that they lack.
  EXPECT_EQ(presets, modes);
}

}  // namespace
}  // namespace game
