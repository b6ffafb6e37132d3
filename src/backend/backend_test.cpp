#include <gmock/gmock.h>

#include <functional>
#include <thread>

#include "backend/config_web.h"
#include "backend/game_content.h"
#include "meta/config/cached_config_manager.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"
#include "platform/storage/temporary_folder.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"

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
