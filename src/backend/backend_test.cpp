#include <gmock/gmock.h>

#include <algorithm>
#include <cctype>
#include <functional>
#include <map>
#include <nlohmann/json.hpp>
#include <thread>

#include "backend/config_web.h"
#include "backend/game_content.h"
#include "meta/config/cached_config_manager.h"
#include "meta/items/item_parser.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"
#include "platform/storage/temporary_folder.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using ::testing::HasSubstr;
using ::testing::SizeIs;

template <class T>
T Finish(const Task<T>& task) {
  while (!task.IsDone()) {
    FrameLoop::RunFrame(std::chrono::milliseconds(100));
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return task.Result();
}

TEST(GameContentTest, NamesTheFileOfAMistake) {
  const TemporaryFolder folder;
  ReplaceFile(folder.Path() / "cards.json", R"({"cards": {"tank": {"colour": "green"}}})");
  try {
    LoadGameContent(folder.Path());
    FAIL();
  } catch (const Exception& error) {
    EXPECT_THAT(Describe(std::current_exception()), HasSubstr("cards.json"));
    EXPECT_THAT(Describe(std::current_exception()), HasSubstr("colour"));
  }
}

// Calls back with every text in the document and the name that it stands under. A number isn't a name.
void VisitTexts(const nlohmann::json& json, const std::string& name,
                const std::function<void(const std::string& name, const std::string& text)>& visit) {
  if (json.is_string()) visit(name, json.get<std::string>());
  if (json.is_array())
    for (const auto& element : json) VisitTexts(element, name, visit);
  if (json.is_object())
    for (const auto& [key, value] : json.items()) VisitTexts(value, std::isdigit(key[0]) ? name : key, visit);
}

TEST(GameContentTest, EveryIdIsKnown) {
  const auto config = LoadGameContent();
  const auto json = nlohmann::json::parse(protomodel::ToJson(config));
  const std::multimap<std::string, std::string> sections = {
      {"cardId", "/cards"}, {"units", "/cards"}, {"defaultCards", "/cards"}, {"selectedDeck", "/cards"},
      {"obtainableUnitCards", "/cards"}, {"skillIds", "/skillConfigs"}, {"passiveSkillsIds", "/passiveSkillsConfigs"},
      {"defaultGenerals", "/generalCards"}, {"softTutorialGeneral", "/generalCards"}, {"needId", "/needs"},
      {"questId", "/quests"}, {"productId", "/products"}, {"advProductId", "/products"}, {"maps", "/maps"},
      {"composition", "/subOffers"}, {"composition", "/customPopupPages"}, {"questAdId", "/ads"},
      {"leaderboardId", "/leaderboards"}, {"bonusId", "/skillCollection/bonuses"},
      {"contentGroupId", "/skillCollection/contentGroups"}, {"firstRollSkillId", "/skillCollection/skills"},
      {"chanceId", "/eventsCollection/dropChances"}, {"defaultAvatars", "/profileAvatars"},
      {"defaultFrames", "/profileFrames"},
  };
  const auto isItems = [](const std::string& name) {
    return name.ends_with("eward") || name.ends_with("ewards") || name.ends_with("ewardPremium") ||
           name == "dailyRewardByDays" || name == "rewardItemId" || name == "initialItems" || name == "items" ||
           name == "slots" || name == "featuredRewardsPool";
  };
  VisitTexts(json, "", [&](const std::string& name, const std::string& text) {
    const auto [first, last] = sections.equal_range(name);
    const auto holds = [&](const auto& section) {
      return json.at(nlohmann::json::json_pointer(section.second)).contains(text);
    };
    EXPECT_TRUE(first == last || std::any_of(first, last, holds)) << name << ": " << text;
    if (isItems(name) && !config.oneTimeRewards.Find(text))
      EXPECT_EQ(ItemParser::Parse(text, config).size(), 1 + std::ranges::count(text, ',')) << name << ": " << text;
  });
}

// A client whose first start downloads everything, and whose second one nothing.
TEST(ConfigWebTest, ServesAClient) {
  const auto config = LoadGameContent();
  const ConfigSections sections(config);
  ConfigWeb web(sections);
  std::vector<std::string> asked;
  const FrameServer server({.received = [](const ClientConnection&, const Frame&) {},
                            .get =
                                [&](const std::string& path) {
                                  asked.push_back(path);
                                  return web.Get(path);
                                }});

  const TemporaryFolder folder;
  const auto settings = std::make_shared<ServerSettings>(
      FromJson<ServerSettings>(Format(R"({{"_cdnBaseUrl": "http://127.0.0.1:{0}/configs"}})", server.WebPort())));
  for (const auto downloads : {sections.Hashes().size(), std::size_t(0)}) {
    asked.clear();
    const auto loader =
        New<RemoteConfigLoader>(settings, [] { return FromResult(std::make_shared<const ServerStatus>()); });
    const auto manager = New<CachedConfigManager>(New<LocalCacheStorage>(folder.Path()), loader, settings, nullptr);
    const auto login = std::make_shared<LoginResponse>();
    login->usedHashesByConfigId = sections.Hashes();
    Finish(manager->OnPartialConfig(login));
    EXPECT_EQ(*login->configPartial, config);
    EXPECT_THAT(asked, SizeIs(downloads));
  }

  protomodel::rpc::GetConfigRequest request;
  EXPECT_EQ(*sections.Answer(request).config, config);
  for (const auto& [id, hash] : sections.Hashes()) request.clientConfigHashes.push_back(hash);
  EXPECT_EQ(*sections.Answer(request).config, Config());

  web.SetStatus({.mode = ServerStatus::Mode::Maintenance, .maintenanceEnds = 7});
  EXPECT_THAT(web.Get("/status").body, HasSubstr(R"("maintenanceEnds":7)"));
  for (const auto* const path :
       {"", "/", "/configs", "/configs/test/cards", "/configs/test/cards/0", "/configs/test/../x"})
    EXPECT_EQ(web.Get(path).status, 404) << path;
}

}  // namespace
}  // namespace game
