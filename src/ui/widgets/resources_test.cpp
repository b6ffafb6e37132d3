/*
 * Checks how assets are loaded, copied and found, using a temporary folder that the fixture fills
 * with two notes, a badge template and a file of links. The fixture points Assets to that folder
 * before each test and back to the content folder afterwards, because the setting outlives a test.
 * Work that takes several frames is waited for with RunUntil, and effects that are due in the next
 * frame get a single RunFrame.
 */
#include <gmock/gmock.h>

#include <thread>

#include "framework/scene/component_reference.h"
#include "framework/scene/component_singleton.h"
#include "framework/scene/resource_manager.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/ui_classes.h"
#include "ui/widgets/web_links.h"
#include "ui/widgets/widget_classes.h"

namespace game {
namespace {

// Texts are read once for the whole program: before any test takes another folder.
class GameTexts final : public ::testing::Environment {
  void SetUp() override { Localisation::Language(); }
};
// GoogleTest owns and deletes the environment. The unused constant makes the registration happen
// before the tests start.
[[maybe_unused]] const auto* const s_texts = ::testing::AddGlobalTestEnvironment(new GameTexts);

class ResourcesTest : public ::testing::Test {
 protected:
  ResourcesTest() {
    RegisterUIClasses();
    RegisterWidgetClasses();
    // The two notes share a file name, so a cache that left out the folder would mix them up.
    for (const char* folder : {"One", "Two"}) std::filesystem::create_directory(_folder.Path() / folder);
    ReplaceFile(_folder.Path() / "One/Note.txt", "one");
    ReplaceFile(_folder.Path() / "Two/Note.txt", "two");
    ReplaceFile(_folder.Path() / "Badge.json", R"({ "position": [1, 2], "UINotificator": {} })");
    ReplaceFile(_folder.Path() / "CompanyWebLinks.json", R"({ "discordUrl": "https://example.com/chat" })");
    Assets::UseFolder(_folder.Path());
  }
  ~ResourcesTest() override {
    // The objects go while their assets' folder is still in use. The folder itself is a member, so
    // it is destroyed only after this body.
    Scenes::Clear();
    Assets::UseFolder(Application::ContentFolder());
  }

  static void RunUntil(const std::function<bool()>& isDone) {
    // The limit lets a test fail instead of hanging; with the sleeps it is reached after 100
    // seconds at the earliest.
    for (int frame = 0; frame < 100'000 && !isDone(); ++frame) {
      FrameLoop::RunFrame(std::chrono::milliseconds(20));
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }

  TemporaryFolder _folder;
};

TEST_F(ResourcesTest, ResourcesAreKeptByTheirWholePath) {
  Ref<TextAsset> later;
  const auto take = [&](Ref<TextAsset> note) { later = note; };
  EXPECT_EQ(ResourceManager::Load<TextAsset>("One/Note.txt")->Content(), "one");
  // A type that doesn't fit and a path without a file both give nothing.
  EXPECT_FALSE(ResourceManager::Load<GameObject>("One/Note.txt"));
  EXPECT_FALSE(ResourceManager::Load<TextAsset>("Three/Note.txt"));
  // This note was loaded above, so it is expected at once.
  EXPECT_EQ(ResourceManager::LoadAsync<TextAsset>("One/Note.txt", take)->Content(), "one");
  // A first request returns nothing yet; the callback gets the note in a later frame.
  EXPECT_FALSE(ResourceManager::LoadAsync<TextAsset>("Two/Note.txt", take));
  EXPECT_FALSE(later);
  RunUntil([&] { return later != nullptr; });
  EXPECT_EQ(later->Content(), "two");
}

TEST_F(ResourcesTest, ReferencesGiveComponentsWhereTheyAreWanted) {
  const auto parent = GameObject::Create<RectTransform>("Parent")->GetTransform();
  parent->SetPosition({100, 0, 0});
  const ComponentReference<UINotificator> badge("Badge");
  // The template's place is 1, 2 and the parent stands at 100. Taken as local it gives 101, kept
  // in the world it stays 1, and an explicit place counts in the world. All three copies are
  // started before the first is awaited.
  const std::pair<Task<Ref<UINotificator>>, Vector3> cases[] = {
      {badge.InstantiateAsync(parent), {101, 2, 0}},
      {badge.InstantiateAsync(parent, true), {1, 2, 0}},
      {badge.InstantiateAsync({7, 8, 0}, {}, parent), {7, 8, 0}},
  };
  for (const auto& [copying, expected] : cases) {
    RunUntil([&] { return copying.IsDone(); });
    const auto copy = copying.Result();
    EXPECT_EQ(copy->GetTransform()->Parent(), parent);
    EXPECT_EQ(copy->GetTransform()->Position(), expected);
    EXPECT_TRUE(badge.ValidateAsset(copy->GetGameObject()));
    EXPECT_FALSE(ComponentReference<UIButton>::ValidateAsset(copy->GetGameObject()));
    badge.ReleaseInstance(copy);
  }
  // Released copies are gone only after another frame.
  FrameLoop::RunFrame({});
  EXPECT_EQ(parent->ChildCount(), 0);
}

class Stopwatch final : public ComponentSingleton<Stopwatch> {};

TEST_F(ResourcesTest, TheFirstSingletonCounts) {
  const auto first = GameObject::Create("First")->AddComponent<Stopwatch>();
  const auto second = GameObject::Create("Second");
  second->AddComponent<Stopwatch>();
  FrameLoop::RunFrame({});
  // The whole object of the surplus singleton is destroyed, so the reference to it tests as null.
  EXPECT_FALSE(second);
  EXPECT_EQ(Stopwatch::Instance(), first);
}

TEST_F(ResourcesTest, TheChatIsFoundByATermOrItsAddress) {
  std::string opened;
  const auto onOpen = Application::UrlOpenings().Subscribe([&](const std::string& url) { opened = url; });
  const auto click = [&] {
    Instantiate(MakePlainTemplate("Chat", Type::Of<DiscordButton>()))->GetComponent<UIButton>()->Clicked.Raise();
    // The text isn't reset between clicks, but the expected addresses differ, so a second click
    // that opens nothing still fails.
    return opened;
  };
  EXPECT_EQ(click(), "https://example.com/chat");
  Scenes::Clear();
  Assets::UseFolder(Application::ContentFolder());
  EXPECT_EQ(click(), "https://example.com/community");
}

}  // namespace
}  // namespace game
