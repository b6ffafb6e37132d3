/*
 * Exercises loading by address, sharing, release, failure, scenes and remote catalogues against
 * real files in a temporary folder and a test server. The fixture writes a chain of assets, from
 * Looks through Card and Row down to Coin, and logs the file events as "+name" and "-name", so
 * that a test can check what was loaded and in which order it went. Tests that add files to that
 * folder call UseFolder again before they load them. Loads advance while frames run, which ErrorOf
 * and the loops in the tests see to; Wait finishes a load without them.
 */
#include "platform/assets/assets.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <thread>

#include "platform/assets/asset_catalogue.h"
#include "platform/assets/asset_reference.h"
#include "platform/core/errors.h"
#include "platform/core/text.h"
#include "platform/core/unobserved_errors.h"
#include "platform/device/application.h"
#include "platform/graphics/sprite.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/life_cycle.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/testing/test_server.h"

namespace game {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::ThrowsMessage;

// Holds the three kinds of reference that a template can have: a picture, a component of another
// template, and an address that is loaded only on demand. The third argument for "details" is the
// address it has when the template doesn't write one.
class Card final : public Component {
 public:
  Ref<Sprite> Icon;
  Ref<Card> Row;
  AssetReference<Card> Details;
  void Visit(Fields& fields) override {
    fields("icon", Icon);
    fields("row", Row);
    fields("details", Details, "Cards/Details");
  }
};

// A plain record rather than a component. OnLoaded copies Count, so Loaded is 3 only if the hook
// ran after the fields were read.
struct Looks {
  int Count = 0;
  Ref<Card> Template;
  std::vector<AssetReference<Card>> Cards;
  int Loaded = 0;
  void Visit(Fields& fields) {
    fields("count", Count);
    fields("template", Template);
    fields("cards", Cards);
  }
  void OnLoaded() { Loaded = Count; }
};

// Runs frames until the operation is done, then gives its error message, or "" for success.
// Comparing with "" therefore also shows the message when a test fails.
std::string ErrorOf(const AssetOperation& operation) {
  while (!operation.IsDone()) FrameLoop::RunFrame(std::chrono::milliseconds(1));
  return operation.Error() ? MessageOf(operation.Error()) : "";
}

class AssetsTest : public ::testing::Test {
 protected:
  AssetsTest() {
    ComponentClasses::Register<Card>();
    Write("Icons/Coin.png", New<Texture>("Coin", 4, 2)->ToPng());
    // The area cuts a 2 by 2 piece out of the 4 by 2 coin, so the size of a sprite tells which of
    // the two addresses it came from.
    Write("Icons/Half.json", R"({"texture": "Icons/Coin.png", "area": [0, 0, 2, 2]})");
    Write("Cards/Row.json", R"({"Card": {"icon": "Icons/Coin.png"}})");
    // Nothing is written at "Card", but the address ends with the name of a registered class, so
    // Details leads to a plain template.
    Write("Cards/Card.json", R"({"Card": {"icon": "Icons/Half", "row": "asset:Cards/Row", "details": "Card"}})");
    Write("Looks.json", R"({"count": 3, "template": "Cards/Card", "cards": ["Cards/Row", ""]})");
    Assets::UseFolder(_folder.Path());
    // Makes a handler with the given sign in front. Only the file name is kept, since the path of
    // the temporary folder differs from run to run.
    const auto log = [this](std::string what) {
      return [this, what = std::move(what)](const std::string& file) {
        _log.push_back(what + std::filesystem::path(file).filename().string());
      };
    };
    auto& events = Assets::BundleEvents();
    _onLoaded = events.Loaded.Subscribe(log("+"));
    _onUnloaded = events.Unloaded.Subscribe(log("-"));
  }
  ~AssetsTest() override {
    // Runs before the members are destroyed, so the folder and the log are still there for
    // whatever the scenes let go of.
    Scenes::Clear();
    UnobservedErrors::SetHandler(nullptr);
  }

  void Write(const std::string& file, const std::string& content) {
    create_directories((_folder.Path() / file).parent_path());
    ReplaceFile(_folder.Path() / file, content);
  }

  TemporaryFolder _folder;
  // Declared before the subscriptions, whose handlers write to it, so it is destroyed after them.
  std::vector<std::string> _log;
  Subscription _onLoaded;
  Subscription _onUnloaded;
};

TEST_F(AssetsTest, LoadsWhatAnAssetRefersToAndLetsGoOfItTogether) {
  // The folder's name serves as a key that its assets share, and the addresses come without
  // ".json".
  EXPECT_THAT(Assets::Find("Cards"), ElementsAre("Cards/Card", "Cards/Row"));
  auto looks = Assets::Load<Looks>("Looks");
  const auto again = Assets::Load<Looks>("Looks");
  EXPECT_EQ(again, looks);
  ASSERT_EQ(ErrorOf(looks), "");
  const auto record = looks.Result();
  EXPECT_EQ(record->Loaded, 3);
  EXPECT_EQ(record->Template->Icon->Size(), (Vector2{2, 2}));
  EXPECT_EQ(record->Template->Row->Icon->Size(), (Vector2{4, 2}));
  // Half and Coin are different sprites over one texture, which is why "+Coin.png" appears just
  // once below.
  EXPECT_EQ(record->Template->Row->Icon->GetTexture(), record->Template->Icon->GetTexture());
  EXPECT_TRUE(record->Cards.at(0) && !record->Cards.at(1));
  // What is referred to is reported before what refers to it. The exchange also empties the log
  // for the check of the unloading.
  EXPECT_THAT(std::exchange(_log, {}),
              ElementsAre("+Coin.png", "+Half.json", "+Row.json", "+Card.json", "+Looks.json"));

  auto card = Assets::Load<Card>("Cards/Card");
  EXPECT_EQ(card.Result(), record->Template);
  // The record is now held by "again" alone, and the card by its own handle too. Nothing may go
  // until both are released.
  looks = {};
  EXPECT_TRUE(record);
  card.Release();
  const_cast<AssetHandle<Looks>&>(again).Release();
  EXPECT_FALSE(record);
  // The order runs from the user to the used: Coin comes last because both Half and Row need it.
  // No frame is run in between, so the release takes effect at once.
  EXPECT_THAT(_log, ElementsAre("-Looks.json", "-Card.json", "-Half.json", "-Row.json", "-Coin.png"));
}

TEST_F(AssetsTest, CopiesKeepTheirTemplatesAssets) {
  const auto card = Finish(Assets::Instantiate<Card>("Cards/Card"));
  // This copies the copy, not the template, so the assets have to stay although the object that
  // Assets made is destroyed next.
  const auto copy = Instantiate(card);
  Destroy(card->GetGameObject());
  FrameLoop::RunFrame({});
  EXPECT_TRUE(copy->Icon);
  const auto plain = Finish(copy->Details.Instantiate());  // there is no written template
  EXPECT_EQ(plain->Details.Address(), "Cards/Details");
  _log.clear();
  Destroy(copy->GetGameObject());
  FrameLoop::RunFrame({});
  EXPECT_THAT(_log, ElementsAre("-Card.json", "-Half.json", "-Row.json", "-Coin.png"));
}

TEST_F(AssetsTest, WaitFinishesWhatIsUnderWay) {
  const auto large = New<Texture>("Large", 300, 300);
  std::uint32_t seed = 1;
  // Noise hardly compresses, which keeps the file large enough for the load to be still under way
  // below. The unsigned product wraps around, and the top byte is taken: the first step gives
  // 1015568748, so the first red is 60.
  for (auto& pixel : large->Edit()) pixel.r = static_cast<std::uint8_t>((seed = seed * 1664525 + 1013904223) >> 24);
  Write("Large.png", large->ToPng());
  Assets::UseFolder(_folder.Path());
  const auto sprite = Assets::Load<Sprite>("Large.png");
  EXPECT_FALSE(sprite.IsDone());
  sprite.Wait();
  EXPECT_EQ(sprite.Result()->Size().x, 300);
  // Gives anything left over from the load a chance to run after Wait; the finished sprite must
  // survive it.
  Frames(5, std::chrono::milliseconds(1));
  EXPECT_TRUE(sprite.Result()->GetTexture());
}

TEST_F(AssetsTest, FailuresSayWhatIsWrongAndLeaveNothing) {
  // The failures here are intended, so errors that nobody looks at are swallowed. The fixture's
  // destructor takes the handler away again.
  UnobservedErrors::SetHandler([](const std::exception_ptr&) {});
  Write("Broken.json", "{");
  Write("Unknown.json", R"({"Card": {"icno": "Icons/Coin.png"}})");
  Write("NoIcon.json", R"({"Card": {"icon": "Icons/Nowhere.png"}})");
  Write("Circle.json", R"({"Card": {"icon": "Icons/Coin.png", "row": "asset:Circle2"}})");
  Write("Circle2.json", R"({"Card": {"row": "asset:Circle"}})");
  Write("Damaged.png", "PNG?" + std::string(100'000, ' '));  // is read by another thread
  Write("Empty.json", "{}");
  // Spaces after the JSON don't change its meaning but make the file big, so that the parent can
  // be destroyed while it is still loading.
  Write("Slow.json", R"({"Card": {"icon": "Icons/Coin.png"}})" + std::string(100'000, ' '));
  Write("Damaged.json", R"({"texture": "Damaged.png"})");
  Assets::UseFolder(_folder.Path());
  const struct {
    std::string address;
    std::string message;
  } cases[] = {
      {"Nowhere", "Can't load the GameObject \"Nowhere\": There is nothing at this address."},
      {"Broken", "Can't load the GameObject \"Broken\": "},
      {"Unknown", "Unknown: There is no field icno."},
      {"NoIcon", "Can't load the Sprite \"Icons/Nowhere.png\": There is nothing"},
      {"Circle", "It refers to itself through \"Circle\"."},
  };
  _log.clear();
  const auto scene = Scenes::Active();
  // The baseline for the leak check: failed loads and the abandoned copy must bring the count back
  // to this number.
  const auto objects = detail::AllObjects().size();
  // Each handle is a temporary that ends with its check, so nothing here keeps a partly loaded
  // asset alive.
  for (const auto& one : cases) EXPECT_THAT(ErrorOf(Assets::Load<Card>(one.address)), HasSubstr(one.message));
  EXPECT_THAT(ErrorOf(Assets::Load<Sprite>("Damaged")), HasSubstr("Damaged isn't a PNG picture"));
  EXPECT_THAT([] { Finish(Assets::Instantiate<Card>("Empty")); },
              ThrowsMessage<InvalidCastException>(HasSubstr("The template \"Empty\" holds no Card.")));
  // The parent is destroyed before the asset is there.
  const auto parent = GameObject::Create("Parent", scene->GetTransform());
  const auto late = Assets::Instantiate<Card>("Slow", parent->GetTransform());
  Destroy(parent);
  while (!late.IsDone()) FrameLoop::RunFrame({});
  FrameLoop::RunFrame({});
  EXPECT_EQ(detail::AllObjects().size(), objects);
  // Each "+Coin.png" needs a "-Coin.png": a failure must also release the parts that did load.
  for (const auto& one : std::vector(_log))
    if (one[0] == '+') EXPECT_THAT(_log, Contains("-" + one.substr(1)));

  // Once it is mended, it can be loaded.
  Write("Broken.json", R"({"Card": {}})");
  // A failed load isn't remembered, so the same address is read afresh, here without another
  // UseFolder.
  EXPECT_EQ(ErrorOf(Assets::Load<Card>("Broken")), "");
}

TEST_F(AssetsTest, ScenesOpenOnlyForThoseWhoWait) {
  Write("Map.json", R"({"children": {"Tree": {"Card": {"icon": "Large.png"}}}})");
  // The spaces after the picture's end leave it valid but slow the load down, so that Progress can
  // be seen below 1.
  Write("Large.png", New<Texture>("Large", 8, 8)->ToPng() + std::string(100'000, ' '));
  Assets::UseFolder(_folder.Path());
  auto given = Assets::LoadScene("Map", "GivenUp");
  // Given up before any frame has run. The other load of the same template must go on, but under
  // its own scene name only.
  given.Release();
  const auto map = Assets::LoadScene("Map", "Coast");
  EXPECT_LT(map.Progress(), 1);
  ASSERT_EQ(ErrorOf(map), "");
  EXPECT_EQ(map.Progress(), 1);
  EXPECT_FALSE(Scenes::Find("GivenUp"));
  EXPECT_EQ(Scenes::Find("Coast"), map.Result());
  EXPECT_TRUE(map.Result()->GetComponentInChildren<Card>()->Icon);
}

TEST_F(AssetsTest, RemoteAssetsComeFromTheNetworkOnce) {
  UnobservedErrors::SetHandler([](const std::exception_ptr&) {});
  // Downloads outlast a run, and leftovers would make the sizes below smaller.
  std::filesystem::remove_all(Application::PersistentDataFolder() / "assets");
  // Declared before the server, whose handler writes to it, so that it outlives the server.
  std::vector<std::string> requests;
  TestServer server([&](const std::string& path) {
    requests.push_back(path);
    // Tank's 12 bytes are the length of the template sent for "/a/tank". False names the same file
    // with another size and hash, so what arrives can't match.
    if (path == "/a/catalog.json")
      return TestServer::Answer("200 OK", R"({
      "Tank": {"file": "tank", "size": 12, "labels": ["USA"],
               "hash": "3d40ffdb66b1e47894eb6254a28237142ed442bf60c00bae63994826239958dd"},
      "False": {"file": "tank", "size": 5, "needs": ["Tank"],
                "hash": "00000000000000000000000000000000000000000000000000000000000000aa"}
    })");
    return path == "/a/tank" ? TestServer::Answer("200 OK", R"({"Card": {}})")
                             : TestServer::Answer("404 Not Found", "");
  });
  EXPECT_THROW(Finish(Assets::AddCatalogue(server.url + "/nowhere")), Exception);
  for (int i = 0; i < 2; ++i) Finish(Assets::AddCatalogue(server.url + "/a/catalog.json"));  // in place of the former
  EXPECT_EQ(std::ranges::count(Assets::Keys(), "Tank"), 1);
  // Tank counts once although its label and its address both name it; Unknown adds 0, and Icons is
  // already in the content folder.
  EXPECT_EQ(Assets::DownloadSize({"USA", "Tank", "Unknown", "Icons"}), 12);
  // Its own 5 bytes and the 12 of Tank, which it needs.
  EXPECT_EQ(Assets::DownloadSize({"False"}), 17);

  const auto tank = Assets::Load<Card>("Tank");
  // Wait doesn't fetch from the network but throws. The load itself goes on and succeeds below.
  EXPECT_THROW(tank.Wait(), DownloadNeededException);
  const auto all = Assets::Download({"USA"});
  EXPECT_EQ(ErrorOf(tank) + ErrorOf(all), "");
  EXPECT_EQ(all.Download().DownloadedBytes, 12);
  EXPECT_TRUE(tank.Result());
  EXPECT_EQ(Assets::DownloadSize({"USA"}), 0);
  EXPECT_THAT(ErrorOf(Assets::Load<Card>("False")), HasSubstr("isn't what the catalogue says"));
  // The load of Tank and the Download share one request for "/a/tank"; the second is for False.
  EXPECT_THAT(requests, ElementsAre("/nowhere", "/a/catalog.json", "/a/catalog.json", "/a/tank", "/a/tank"));

  // What has lost a part comes again.
  for (const auto& file : std::filesystem::directory_iterator(Application::PersistentDataFolder() / "assets"))
    ReplaceFile(file, "{");
  Assets::UseFolder(_folder.Path());
  // The stored file now has 1 byte instead of 12, so it counts as not there and its full size is
  // due again.
  Finish(Assets::AddCatalogue(server.url + "/a/catalog.json"));
  EXPECT_EQ(Assets::DownloadSize({"Tank"}), 12);
}

TEST_F(AssetsTest, AFolderIsPublishedAndNothingBesideIt) {
  const TemporaryFolder published;
  std::filesystem::create_directories(published.Path() / "Events");
  ReplaceFile(published.Path() / "Events/Card.json", R"({"Card": {}})");
  ReplaceFile(published.Path() / "Events/Sun.svg",
              R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><circle cx="4" cy="4" r="4"/></svg>)");
  for (int i = 0; i < 2; ++i) AssetCatalogue::Write(published.Path());  // The catalogue doesn't list itself.
  TestServer server([&](const std::string& path) {
    // The leading slash has to go: joined to a folder, a path that starts with one would replace
    // the folder instead of extending it.
    return TestServer::Answer("200 OK", ReadFile(published.Path() / path.substr(1)));
  });
  const auto url = server.url + "/" + AssetCatalogue::kFileName;
  Finish(Assets::AddCatalogue(url));
  EXPECT_EQ(ErrorOf(Assets::Load<Card>("Events/Card")), "");
  EXPECT_EQ(ErrorOf(Assets::Load<Sprite>("Events/Sun.svg")), "");

  const auto catalogue = ReadFile(published.Path() / AssetCatalogue::kFileName);
  // Names that climb out of the folder, start at the root, contain a question mark or are empty
  // must be refused when the catalogue is read.
  for (const std::string file : {"../Card.json", "/Card.json", "Events/../../Card.json", "a?b", ""})
    EXPECT_THROW(AssetCatalogue::FromJson(Replaced(catalogue, "Events/Card.json", file), url), FormatException) << file;
  // A space in a file name is refused too, already when the catalogue is written.
  ReplaceFile(published.Path() / "a card.json", "{}");
  EXPECT_THROW(AssetCatalogue::Write(published.Path()), FormatException);
}

}  // namespace
}  // namespace game
