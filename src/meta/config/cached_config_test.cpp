/*
 * Plays whole logins against a temporary folder, a map in the network's place and one prepared
 * backend answer. Start builds a new manager over the same folder, so calling it again acts like a
 * restart of the client with the files the last one left. The fixture records the requests in
 * downloads and the hashes sent to the backend in held, and the tests compare these with the
 * merged login and the files on the disk. The storage, the loader and the table of sections are
 * also tested on their own, without a manager.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <map>
#include <set>
#include <thread>

#include "meta/config/cached_config_manager.h"
#include "meta/config/config_id.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/config/config.h"
#include "protomodel/poll/polls.proto.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::FromJson;
using protomodel::rpc::GetConfigResponse;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::UnorderedElementsAre;

// With a status of default values the loader does ask the network. The last test sets
// cdnConfigsDisabled instead.
Task<std::shared_ptr<const ServerStatus>> Online() { return FromResult(std::make_shared<const ServerStatus>()); }

// A configuration with one entry in this section.
Config ConfigWith(std::string_view configId) {
  // A section can be a map of messages, a map of texts, a list or a single message, so the
  // contents are tried until one parses. "{}" has to come last: an empty map would parse as well,
  // but wouldn't count as set.
  for (const auto* content : {"{\"1\": {}}", "{\"1\": \"Coins\"}", "[{}]", "{}"}) {
    try {
      // Doubled braces stand for single ones: "polls" with the first content gives {"polls": {"1":
      // {}}}.
      return FromJson<Config>(game::Format("{{\"{0}\": {1}}}", configId, content));
    } catch (const FormatException&) {
    }
  }
  // A section of yet another kind fails the test that asked, instead of passing as an empty
  // configuration.
  ADD_FAILURE() << configId;
  return {};
}

TEST(ConfigIdTest, EverySectionIsCopiedAlone) {
  // These three fields are no sections. They are filled so that a copy which took more than its
  // section would differ from ConfigWith(id) below.
  Config all = FromJson<Config>(R"({"revision": 7, "version": 8, "tag": "nine"})");
  for (const auto id : ConfigId::All()) {
    // Checked before the section is set, this also shows that setting the earlier ones left it
    // alone.
    EXPECT_FALSE(ConfigId::IsSetByConfigId(all, id)) << id;
    ConfigId::SetByConfigId(all, ConfigWith(id), id);
  }
  for (const auto id : ConfigId::All()) {
    Config one;
    ConfigId::SetByConfigId(one, all, id);
    EXPECT_EQ(one, ConfigWith(id)) << id;
    EXPECT_TRUE(ConfigId::IsSetByConfigId(one, id)) << id;
    // Copying from a configuration without the section clears it in the destination, so nothing
    // remains in one.
    ConfigId::SetByConfigId(one, {}, id);
    EXPECT_EQ(one, Config()) << id;
  }

  Config other;
  ConfigId::SetByConfigId(other, all, "cards");
  // Share assigns each map entry from source.Hold(), so the copied entry must give the same Hold()
  // as the one it came from.
  EXPECT_EQ(other.cards.At("1").Hold(), all.cards.At("1").Hold());
  // Ids have to match exactly, case and blanks included, and the plain fields aren't found
  // although all has values in them. Such ids copy nothing and don't throw.
  for (const auto* const id : {"Cards", " cards", "revision", "version", "tag", ""}) {
    EXPECT_FALSE(ConfigId::IsSetByConfigId(all, id)) << id;
    Config none;
    ConfigId::SetByConfigId(none, all, id);
    EXPECT_EQ(none, Config()) << id;
  }
}

// The callbacks that Start hands out read network and backend at each request, so a test can
// change both between logins. They hold a bare pointer to the fixture, so no manager may be used
// after it is gone.
class CachedConfigTest : public ::testing::Test {
 protected:
  using Texts = std::map<std::string, std::string>;

  // Starts the client anew.
  std::shared_ptr<CachedConfigManager> Start() {
    // Base address and server together make addresses that begin with "cdn/dev/", the prefix that
    // Answer cuts off. Change them together.
    const auto settings =
        std::make_shared<ServerSettings>(game::FromJson<ServerSettings>(R"({"_cdnBaseUrl": "cdn", "_server": 1})"));
    const auto loader = New<RemoteConfigLoader>(
        settings, &Online, [this](HttpRequest request, CancellationToken) { return FromResult(Answer(request.url)); });
    return New<CachedConfigManager>(New<LocalCacheStorage>(folder.Path()), loader, settings,
                                    [this](std::vector<std::string> hashes) {
                                      held = std::move(hashes);
                                      return FromResult(backend);
                                    });
  }

  static std::shared_ptr<LoginResponse> Login(const std::string& json) {
    return std::make_shared<LoginResponse>(FromJson<LoginResponse>(json));
  }

  // Lists subfolders by their name too, and drafts that were left behind. Without the folder the
  // set is empty, whereas directory_iterator would throw.
  std::set<std::string> Files() const {
    std::set<std::string> names;
    const auto caches = folder.Path() / "LocalCaches";
    if (is_directory(caches))
      for (const auto& file : std::filesystem::directory_iterator(caches)) names.insert(file.path().filename());
    return names;
  }

  // The path is relative to the temporary folder, so "x.bytes" lies beside LocalCaches and not in
  // it.
  void Write(const std::string& file, const std::string& content) {
    create_directories((folder.Path() / file).parent_path());
    ReplaceFile(folder.Path() / file, content);
  }

  TemporaryFolder folder;
  Texts network;  // contents by "section/hash"
  // Null stands for a backend that doesn't answer.
  std::shared_ptr<GetConfigResponse> backend;
  // One entry for each request, as "section/hash", repeated tries included.
  std::vector<std::string> downloads;
  std::vector<std::string> held;  // of the last question to the backend

 private:
  HttpResponse Answer(const std::string& url) {
    // Recorded before the lookup, so that failed requests count too. "cdn/dev/polls/p1" becomes
    // "polls/p1"; if the network lacks it, the loader's three tries leave three such entries.
    downloads.push_back(url.substr(std::string("cdn/dev/").size()));
    const auto content = network.find(downloads.back());
    if (content == network.end()) return {.status = 404};
    return {.status = 200, .body = content->second};
  }
};

// A section found nearer by isn't replaced from farther away: where the backend sends an empty
// "leagues" with hash l2, the leagues from l1 on the disk stay in the result. An empty file or
// download for a listed section isn't taken at its word either, and the backend is asked about it.
TEST_F(CachedConfigTest, SectionsComeFromTheNearestPlaceThatHasThem) {
  const auto bytes = [](const std::string& json) { return protomodel::Serialize(FromJson<Config>(json)); };
  const std::string leagues = R"({"leagues":[{"points":1}]})";
  const std::string polls = R"({"polls":{"a":{}}})";
  const std::string both = R"({"leagues":[{"points":1}],"polls":{"a":{}}})";
  const std::string used = R"("usedHashesByConfigId": {"leagues": "l1", "polls": "p1"})";

  const struct {
    std::string name;
    std::string login;  // without its braces
    // Contents by hash: "l1" becomes LocalCaches/l1.bytes.
    Texts disk;
    Texts network;
    std::string backend;
    std::string result;
    // Compared after sorting, so a case has to list them in alphabetical order.
    std::vector<std::string> downloads;
    std::set<std::string> files;
    // Zero means that the first login stored all it needs. When the backend sends polls as p2
    // while the login lists p1, the section is used but not stored, so the next start tries the
    // network three times again. It is 1 where the network answers at once but the result can't be
    // kept.
    std::size_t downloadsAgain = 0;  // at the next start
  } cases[] = {
      {"all there, and one that isn't used",
       used,
       {{"l1", bytes(leagues)}, {"p1", bytes(polls)}, {"old", ""}},
       {},
       "",
       both,
       {},
       {"l1.bytes", "p1.bytes"}},
      {"damaged and missing files",
       used,
       {{"l1", "\xff"}},
       {{"leagues/l1", bytes(leagues)}, {"polls/p1", bytes(both)}},
       "",
       both,
       {"leagues/l1", "polls/p1"},
       {"l1.bytes", "p1.bytes"}},
      {"a file that has lost its content",
       used,
       {{"l1", bytes(leagues)}, {"p1", ""}},
       {{"polls/p1", bytes(polls)}},
       "",
       both,
       {"polls/p1"},
       {"l1.bytes", "p1.bytes"}},
      {"the network has nothing, the backend has",
       used,
       {{"l1", bytes(leagues)}},
       {},
       R"({"config": {"polls": {"a": {}}, "leagues": []}, "usedHashesByConfigId": {"polls": "p1", "leagues": "l2"}})",
       both,
       {"polls/p1", "polls/p1", "polls/p1"},
       {"l1.bytes", "p1.bytes"}},
      {"the backend has a newer version",
       used,
       {{"l1", bytes(leagues)}},
       {},
       R"({"config": {"polls": {"a": {}}}, "usedHashesByConfigId": {"polls": "p2"}})",
       both,
       {"polls/p1", "polls/p1", "polls/p1"},
       {"l1.bytes"},
       3},
      {"nobody has it, the login brought it",
       used + R"(, "configPartial": {"polls": {"a": {}}})",
       {},
       {{"leagues/l1", bytes(leagues)}},
       "",
       both,
       {"leagues/l1", "polls/p1", "polls/p1", "polls/p1"},
       {"l1.bytes"},
       3},
      {"two sections with one hash",
       R"("usedHashesByConfigId": {"leagues": "x", "polls": "x"})",
       {},
       {{"leagues/x", bytes(leagues)}, {"polls/x", bytes(polls)}},
       "",
       both,
       {"leagues/x", "polls/x"},
       {"x.bytes"}},
      {"an entry without the section",
       R"("usedHashesByConfigId": {"leagues": "x", "polls": "x"})",
       {{"x", bytes(leagues)}},
       {{"polls/x", bytes(polls)}},
       "",
       both,
       {"polls/x"},
       {"x.bytes"}},
      {"an empty section, which the backend confirms",
       R"("usedHashesByConfigId": {"leagues": "x", "polls": "x"})",
       {},
       {{"leagues/x", bytes(leagues)}, {"polls/x", ""}},
       R"({"config": {"leagues": [{"points": 1}]}, "usedHashesByConfigId": {"leagues": "x", "polls": "x"}})",
       leagues,
       {"leagues/x", "polls/x"},
       {"x.bytes"}},
      {"an empty section, which the backend doesn't mention",
       used,
       {{"l1", bytes(leagues)}},
       {{"polls/p1", ""}},
       "{}",
       leagues,
       {"polls/p1"},
       {"l1.bytes", "p1.bytes"}},
      {"an empty answer in the network's place",
       used,
       {{"l1", bytes(leagues)}},
       {{"polls/p1", ""}},
       R"({"config": {"polls": {"a": {}}}, "usedHashesByConfigId": {"leagues": "l1", "polls": "p1"}})",
       both,
       {"polls/p1"},
       {"l1.bytes", "p1.bytes"}},
      {"an empty answer while the backend is silent",
       used,
       {{"l1", bytes(leagues)}},
       {{"polls/p1", ""}},
       "",
       leagues,
       {"polls/p1"},
       {"l1.bytes"},
       1},
      {"hashes of other kinds",
       R"("usedHashesByConfigId": {"leagues": "sha256:l1", "polls": "p+1 ?&="})",
       {},
       {{"leagues/sha256:l1", bytes(leagues)}, {"polls/p+1 ?&=", bytes(polls)}},
       "",
       both,
       {"leagues/sha256:l1", "polls/p+1 ?&="},
       {"sha256:l1.bytes", "p+1 ?&=.bytes"}},
      {"a hash that leads elsewhere",
       R"("usedHashesByConfigId": {"leagues": "../l1"})",
       {},
       {{"leagues/../l1", bytes(leagues)}},
       "",
       leagues,
       {"leagues/../l1"},
       {},
       1},
      {"a section that only newer clients know",
       R"("usedHashesByConfigId": {"leagues": "l1", "news": "n1"})",
       {{"l1", bytes(leagues)}},
       {},
       "",
       leagues,
       {},
       {"l1.bytes"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The cases share one fixture, so files of the case before would otherwise count as this
    // one's.
    std::filesystem::remove_all(folder.Path() / "LocalCaches");
    for (const auto& [hash, content] : c.disk) Write("LocalCaches/" + hash + ".bytes", content);
    network = c.network;
    // Without a text the backend is silent, whereas "{}" is an answer that names no section. The
    // difference decides whether an empty download is stored.
    backend = c.backend.empty() ? nullptr : std::make_shared<GetConfigResponse>(FromJson<GetConfigResponse>(c.backend));
    downloads.clear();

    auto login = Login("{" + c.login + "}");
    Finish(Start()->OnPartialConfig(login), 100ms);
    EXPECT_EQ(protomodel::ToJson(*login->configPartial), c.result);
    // Sections are loaded side by side, so the order of the requests is no part of the result.
    std::ranges::sort(downloads);
    EXPECT_EQ(downloads, c.downloads);
    EXPECT_EQ(Files(), c.files);

    downloads.clear();
    // The first login now holds the merged sections in configPartial and would bring them along
    // itself, so the second start needs a fresh one.
    login = Login("{" + c.login + "}");
    Finish(Start()->OnPartialConfig(login), 100ms);
    EXPECT_EQ(protomodel::ToJson(*login->configPartial), c.result);
    EXPECT_EQ(downloads.size(), c.downloadsAgain);
  }
}

TEST_F(CachedConfigTest, TellsWhatItHas) {
  network = {{"leagues/l1", protomodel::Serialize(ConfigWith("leagues"))}};
  const auto manager = Start();
  EXPECT_EQ(manager->UsedHashesByConfigIdSerialized(), "{}");
  // Nobody has polls here, and its hash contains quotation marks, which the serialized form must
  // escape.
  Finish(manager->OnPartialConfig(Login(R"({"usedHashesByConfigId": {"polls": "\"p\"", "leagues": "l1"}})")), 100ms);
  // Reports the hashes as the login listed them and in its order, even for a section that was
  // never found. Hashes() below names just what the device has.
  EXPECT_EQ(manager->UsedHashesByConfigIdSerialized(), R"({"polls":"\"p\"","leagues":"l1"})");
  EXPECT_THAT(manager->Hashes(), ElementsAre("l1"));
  // The backend is asked after the download, and l1 counts as held by then. Otherwise it would
  // send leagues a second time.
  EXPECT_THAT(held, ElementsAre("l1"));

  // A login that lists no sections must not be taken for one that needs none: the cache stays as
  // it is, and so does the login.
  const auto login = Login("{}");
  Finish(manager->OnPartialConfig(login), 100ms);
  EXPECT_FALSE(login->configPartial);
  EXPECT_THAT(manager->Hashes(), ElementsAre("l1"));

  Finish(manager->ClearCacheAsync());
  EXPECT_EQ(manager->UsedHashesByConfigIdSerialized(), "{}");
  EXPECT_THAT(manager->Hashes(), IsEmpty());
  EXPECT_THAT(Files(), IsEmpty());
}

TEST_F(CachedConfigTest, AFullDiskKeepsNobodyFromPlaying) {
  Config large;
  // A thousand entries take far more than the 100 bytes that a file may have below.
  for (int i = 0; i < 1000; ++i) large.polls[std::to_string(i)].Set();
  network = {{"polls/p1", protomodel::Serialize(large)}};
  const auto login = Login(R"({"usedHashesByConfigId": {"polls": "p1"}})");

  rlimit old{};
  getrlimit(RLIMIT_FSIZE, &old);
  // Writing past the limit raises SIGXFSZ, which by default ends the process. Ignored, it lets the
  // write fail with an error that the storage can handle.
  const auto former = std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit goes down. An ordinary process couldn't raise a lowered hard limit again.
  const rlimit small{100, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  Finish(Start()->OnPartialConfig(login), 100ms);
  // The limit goes back before the signal's handling, so that no write meets the small limit while
  // the signal is deadly. Both hold for the whole process, which is why the checks wait until
  // afterwards.
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, former);

  EXPECT_EQ(*login->configPartial, large);
  // Neither a cut-off file nor its draft may remain, as either would show up here.
  EXPECT_THAT(Files(), IsEmpty());
}

TEST_F(CachedConfigTest, StorageTouchesOnlyItsOwnFiles) {
  for (const auto* const file : {"a.bytes", "b.bytes.tmp", "notes.txt", ".bytes", "c/d.bytes", "broken.bytes"})
    Write(std::string("LocalCaches/") + file, "\xff");
  // This one lies beside the folder, and loading the catalog removes it.
  Write("LocalCache.bytes", "of an earlier version");
  Write("x.bytes", "");
  const auto storage = New<LocalCacheStorage>(folder.Path());
  // The catalog goes by names alone: directly in the folder, ending in ".bytes", with something
  // before that. So "broken" is listed, and only loading it shows that its content can't be read.
  EXPECT_THAT(Finish(storage->LoadCatalogAsync({})), UnorderedElementsAre("a", "broken"));
  EXPECT_FALSE(exists(folder.Path() / "LocalCache.bytes"));
  EXPECT_EQ(Finish(storage->LoadConfigAsync("broken", {})), nullptr);

  const auto config = std::make_shared<Config>(ConfigWith("cards"));
  // These would lead out of the folder or into a subfolder, or are no file names. All four
  // operations pass over them without throwing, and x.bytes, where "../x" leads, must keep its
  // content.
  for (const auto* const hash : {"../x", "c/d", "..", ".", "", "x\\y"}) {
    EXPECT_FALSE(Finish(storage->ExistsAsync(hash, {}))) << hash;
    EXPECT_EQ(Finish(storage->LoadConfigAsync(hash, {})), nullptr) << hash;
    Finish(storage->SaveConfigAsync(hash, config, {}));
    Finish(storage->DeleteConfigAsync(hash, {}));
  }
  EXPECT_THAT(Files(), UnorderedElementsAre("a.bytes", "b.bytes.tmp", "notes.txt", ".bytes", "c", "broken.bytes"));
  EXPECT_EQ(ReadFile(folder.Path() / "x.bytes"), "");

  CancellationTokenSource source;
  const auto saving = storage->SaveConfigAsync("e", config, source.Token());
  while (!exists(folder.Path() / "LocalCaches" / "e.bytes")) std::this_thread::sleep_for(1ms);
  // The file is there, but no frame has run since the save began, so the task is still open.
  // Cancelling now makes it throw, yet the file stays whole, as the load below shows.
  source.Cancel();
  EXPECT_THROW(Finish(saving), OperationCancelledException);
  // With a token that is already cancelled nothing is deleted.
  EXPECT_THROW(Finish(storage->DeleteConfigAsync("e", source.Token())), OperationCancelledException);
  EXPECT_EQ(*Finish(storage->LoadConfigAsync("e", {})), *config);

  // Removes the folder itself, and with it notes.txt and the subfolder that the catalog leaves
  // out.
  Finish(storage->ClearAllAsync({}));
  EXPECT_FALSE(exists(folder.Path() / "LocalCaches"));
}

TEST(RemoteConfigLoaderTest, TriesAgainWithPauses) {
  const auto settings = std::make_shared<ServerSettings>();
  const auto content = protomodel::Serialize(ConfigWith("polls"));
  const struct {
    std::string name;
    std::vector<HttpResponse> answers;  // a status of 0 stands for no answer
    bool isLoaded;
    // There is a pause of at least a second between tries: no answer, 503 and then 200 make two
    // pauses, so 2s. A refusal counts as a failure even when its body could be parsed.
    GameTime::Duration shortest;
  } cases[] = {
      {"at once", {{200, content}}, true, 0s},
      {"the server is away for a while", {{0, ""}, {503, "Busy"}, {200, content}}, true, 2s},
      {"the answer is something else", {{200, "<html>"}, {200, content}}, true, 1s},
      {"it refuses", {{403, content}, {403, content}, {403, content}}, false, 2s},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::size_t next = 0;
    const auto loader =
        New<RemoteConfigLoader>(settings, &Online, [&](HttpRequest, CancellationToken) -> Task<HttpResponse> {
          // The counter rises before at() looks, so a request too many shows in the comparison
          // with answers.size() even if the loader catches the exception.
          const auto answer = c.answers.at(next++);
          // This lambda is no coroutine, so the exception leaves the call itself, before there is
          // a task to await.
          if (answer.status == 0) throw ConnectionToServerException(HttpFailure::ConnectionError, "Nobody is there");
          return FromResult(answer);
        });
    const auto start = GameTime::SinceStart();
    protomodel::Map<std::string, protomodel::String> hashes;
    hashes.Set("polls", "p1");
    const auto configs = Finish(loader->LoadConfigsAsync(hashes, "test", {}), 100ms);
    // A section that couldn't be loaded is left out of the map; the loader doesn't throw for it.
    EXPECT_EQ(configs.size(), c.isLoaded ? 1 : 0);
    EXPECT_EQ(next, c.answers.size());
    EXPECT_GE(GameTime::SinceStart() - start, c.shortest);
  }
}

// A slow line needs its time for the whole configuration. Only silence ends a download.
TEST(RemoteConfigLoaderTest, AllSectionsComeAtOnceHoweverLongTheyTake) {
  std::size_t begun = 0;
  const auto loader = New<RemoteConfigLoader>(std::make_shared<ServerSettings>(), &Online,
                                              [&](HttpRequest request, CancellationToken token) -> Task<HttpResponse> {
                                                EXPECT_EQ(request.timeLimit, 0s);
                                                EXPECT_GT(request.longestSilence, 0s);
                                                ++begun;
                                                co_await Delay(10min, token);
                                                co_return {.status = 200};
                                              });
  protomodel::Map<std::string, protomodel::String> hashes;
  for (const auto id : ConfigId::All()) hashes.Set(id, "1");
  const auto loading = loader->LoadConfigsAsync(hashes, "test", {});
  FrameLoop::RunFrame(1s);
  // Each download takes ten minutes, so if one waited for another, a single frame couldn't have
  // begun them all.
  EXPECT_EQ(begun, hashes.size());
  // An answer of 200 without a body still counts as a loaded section.
  EXPECT_EQ(Finish(loading, 1s).size(), hashes.size());
}

TEST(RemoteConfigLoaderTest, StaysAwayWhenTheNetworkIsOff) {
  const auto loader = New<RemoteConfigLoader>(
      std::make_shared<ServerSettings>(),
      [] { return FromResult(std::make_shared<const ServerStatus>(ServerStatus{.cdnConfigsDisabled = true})); },
      [](HttpRequest, CancellationToken) -> Task<HttpResponse> { throw InvalidOperationException("It was asked."); });
  protomodel::Map<std::string, protomodel::String> hashes;
  hashes.Set("polls", "p1");
  // The status alone settles it, and the result looks the same as after a failed download.
  EXPECT_TRUE(Finish(loader->LoadConfigsAsync(hashes, "test", {}), 100ms).empty());
}

}  // namespace
}  // namespace game
