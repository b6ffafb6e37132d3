#include <gmock/gmock.h>

#include <algorithm>
#include <cctype>
#include <functional>
#include <map>
#include <nlohmann/json.hpp>
#include <thread>

#include "backend/backend.h"
#include "framework/locators/global_services.h"
#include "framework/services/device_info.h"
#include "framework/time/time_service.h"
#include "meta/config/cached_config_manager.h"
#include "meta/config/registration.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "net/service/registration.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"
#include "platform/storage/temporary_folder.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using ::testing::HasSubstr;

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

// Real clients of a real server.
class BackendTest : public ::testing::Test {
 protected:
  class Credentials final : public Implements<ICredentialStore> {
   public:
    Task<> Unlock() override { return CompletedTask(); }
    std::string Get(const std::string& key) override { return _values[key]; }
    void Set(const std::string& key, const std::string& value) override { _values[key] = value; }

   private:
    std::map<std::string, std::string> _values;
  };

  // Runs from its making on. What a device keeps is in the folder and in the credentials.
  class Client {
   public:
    Client(const Backend& backend, int configPort, const std::filesystem::path& folder,
           const std::shared_ptr<ICredentialStore>& credentials) {
      ContainerBuilder builder;
      RegisterServiceManager(builder, std::make_shared<ServerSettings>(FromJson<ServerSettings>(Format(
                                          R"({{"_cdnBaseUrl": "http://127.0.0.1:{0}/configs", "_retryDelaySeconds": 0.1,
                                               "_localGrpcUrl": "127.0.0.1:{1}", "_savePeriodSeconds": 0.1,
                                               "_connection": {{"useGrpc": true, "callTimeoutInSeconds": 30}}}})",
                                          configPort, backend.GrpcPort()))));
      RegisterCachedConfig(builder);
      RegisterMetaServer(builder);
      RegisterDeviceInfo(builder);
      builder.RegisterInstance(credentials);
      builder.RegisterInstance<ICacheStorage>(New<LocalCacheStorage>(folder));
      builder.RegisterInstance<ITimeService>(New<Clock>());
      _container = builder.Build();
      GlobalServices::Initialize(_container);
      _container->Resolve<MetaServer>()->Initialize([] { return CompletedTask(); });
      EXPECT_TRUE(Finish(MetaServer::Connect()).isConnected);
    }
    Client(const Client&) = delete;
    ~Client() {
      _container->Dispose();
      for (int i = 0; i < 3; ++i) FrameLoop::RunFrame({});  // the connection says goodbye
      GlobalServices::Reset();
    }

   private:
    class Clock final : public Implements<ITimeService> {
     public:
      DateTime GetCurrentUtcTime() override { return {}; }
      DateTime GetLocalTime() override { return {}; }
      void UpdateActualBootTime(std::int64_t) override {}
      void SynchronizeWithServerResponseTime(std::int64_t) override {}
    };
    std::shared_ptr<Resolver> _container;
  };

  static constexpr int kNobody = 1;  // no server has this port

  const TemporaryFolder folder;
  const Config config = LoadGameContent();
};

TEST_F(BackendTest, APlayerComesBack) {
  const auto credentials = New<Credentials>();
  std::string id;
  {
    const Backend backend({.players = folder.Path() / "players"});
    const Client client(backend, backend.WebPort(), folder.Path(), credentials);
    id = MetaServer::Profile()->Id();
    EXPECT_EQ(*MetaServer::Config(), config);
    EXPECT_TRUE(MetaServer::Profile()->inventory->cards.Find("usa_infantry"));
    Finish(MetaServer::ModifyClientInfoAsync([](auto& clientInfo) { clientInfo.shopVisitsTotal = 7; }, {}));
  }
  const Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, kNobody, folder.Path(), credentials);  // needs no download
  EXPECT_EQ(MetaServer::Profile()->Id(), id);
  EXPECT_EQ(MetaServer::Profile()->clientInfo->shopVisitsTotal, 7);
  EXPECT_EQ(*MetaServer::Config(), config);
}

TEST_F(BackendTest, TheConfigurationComesWithoutTheWebToo) {
  const Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, kNobody, folder.Path(), New<Credentials>());
  EXPECT_EQ(*MetaServer::Config(), config);
}

TEST_F(BackendTest, TheWebSideKnowsItsAddresses) {
  const ConfigSections sections(config);
  ConfigWeb web(sections);
  web.SetStatus({.mode = ServerStatus::Mode::Maintenance, .maintenanceEnds = 7});
  EXPECT_THAT(web.Get("/status").body, HasSubstr(R"("maintenanceEnds":7)"));
  EXPECT_EQ(web.Get("/configs/any/cards/" + sections.Hashes().At("cards")).status, 200);
  for (const auto* const path : {"", "/", "/configs", "/configs/test/cards", "/configs/test/cards/0", "/configs/../x"})
    EXPECT_EQ(web.Get(path).status, 404) << path;
}

}  // namespace
}  // namespace game
