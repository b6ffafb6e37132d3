#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <cctype>
#include <functional>
#include <map>
#include <nlohmann/json.hpp>
#include <thread>

#include "backend/config_web.h"
#include "backend/game_content.h"
#include "framework/locators/global_services.h"
#include "framework/services/device_info.h"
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
#include "protomodel/player/profile.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using ::testing::HasSubstr;
using ::testing::IsEmpty;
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

// A backend that lets everybody in, and a client of it from the container.
class LoginTest : public ::testing::Test {
 protected:
  struct Client {
    explicit Client(LoginTest& test) {
      ContainerBuilder builder;
      RegisterServiceManager(builder, test.settings);
      RegisterCachedConfig(builder);
      RegisterMetaServer(builder);
      RegisterDeviceInfo(builder);
      builder.Register<NoStore>(Lifetime::Singleton).As<ICredentialStore>();
      builder.RegisterInstance<ICacheStorage>(New<LocalCacheStorage>(test.folder.Path()));
      builder.RegisterInstance<ITimeService>(New<Clock>());
      container = builder.Build();
      GlobalServices::Initialize(container);
      container->Resolve<MetaServer>()->Initialize([] { return CompletedTask(); });
    }
    ~Client() {
      container->Dispose();
      GlobalServices::Reset();
    }
    std::shared_ptr<Resolver> container;
  };

  // The configuration that a client has after its login.
  Config Start() {
    asked.clear();
    const Client client(*this);
    EXPECT_TRUE(Finish(MetaServer::Connect()).isConnected);
    return *MetaServer::Config();
  }

  TemporaryFolder folder;  // of the client
  const Config config = LoadGameContent();
  const ConfigSections sections{config};
  ConfigWeb web{sections};
  std::atomic<bool> isWebAway = false;
  std::vector<std::string> asked;
  const FrameServer server{{.received = [this](const auto& client, const Frame& frame) { Answer(client, frame); },
                            .get =
                                [this](const std::string& path) {
                                  asked.push_back(path);
                                  return isWebAway ? WebAnswer{503, ""} : web.Get(path);
                                }}};
  const std::shared_ptr<ServerSettings> settings = std::make_shared<ServerSettings>(FromJson<ServerSettings>(Format(
      R"({{"_cdnBaseUrl": "http://127.0.0.1:{0}/configs", "_localGrpcUrl": "127.0.0.1:{1}",
               "_connection": {{"useGrpc": true, "callTimeoutInSeconds": 30}}}})",
      server.WebPort(), server.GrpcPort())));

 private:
  class NoStore final : public Implements<ICredentialStore> {
   public:
    Task<> Unlock() override { return CompletedTask(); }
    std::string Get(const std::string&) override { return {}; }
    void Set(const std::string&, const std::string&) override {}
  };
  class Clock final : public Implements<ITimeService> {
   public:
    DateTime GetCurrentUtcTime() override { return {}; }
    DateTime GetLocalTime() override { return {}; }
    void UpdateActualBootTime(std::int64_t) override {}
    void SynchronizeWithServerResponseTime(std::int64_t) override {}
  };

  void Answer(const ClientConnection& client, Frame frame) const {
    if (frame.method == RpcMethod::SignUp) {
      LoginResponse login;
      login.profile.Set();
      login.usedHashesByConfigId = sections.Hashes();
      frame.payload = protomodel::Any::Pack(login);
    } else if (const auto request = frame.payload->Unpack<protomodel::rpc::GetConfigRequest>()) {
      frame.payload = protomodel::Any::Pack(sections.Answer(*request));
    }
    client->Send(frame);
  }
};

TEST_F(LoginTest, TheConfigurationIsDownloadedOnce) {
  EXPECT_EQ(Start(), config);
  EXPECT_THAT(asked, SizeIs(sections.Hashes().size()));
  EXPECT_EQ(Start(), config);
  EXPECT_THAT(asked, IsEmpty());
}

TEST_F(LoginTest, TheBackendStandsInForItsWebSide) {
  isWebAway = true;
  EXPECT_EQ(Start(), config);
  EXPECT_EQ(Start(), config);
  EXPECT_THAT(asked, IsEmpty());
}

TEST_F(LoginTest, TheWebSideKnowsItsAddresses) {
  web.SetStatus({.mode = ServerStatus::Mode::Maintenance, .maintenanceEnds = 7});
  EXPECT_THAT(web.Get("/status").body, HasSubstr(R"("maintenanceEnds":7)"));
  for (const auto* const path : {"", "/", "/configs", "/configs/test/cards", "/configs/test/cards/0", "/configs/../x"})
    EXPECT_EQ(web.Get(path).status, 404) << path;
}

}  // namespace
}  // namespace game
