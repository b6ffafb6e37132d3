#include <regex>
#include <unordered_set>

#include "client/testing/battle_journey.h"
#include "platform/core/errors.h"
#include "platform/device/application.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/ui/canvas.h"

namespace game {
namespace {

using namespace std::chrono_literals;

std::unordered_set<std::string> WordsOfTheContent() {
  std::unordered_set<std::string> words;
  const std::regex word("\\w+");
  for (const auto& entry : std::filesystem::recursive_directory_iterator(Application::ContentFolder())) {
    if (entry.path().extension() != ".json") continue;
    const auto text = ReadFile(entry.path());
    for (std::sregex_iterator i(text.begin(), text.end(), word), end; i != end; ++i) words.insert(i->str());
  }
  return words;
}

// These never appear in play, so a fault of theirs would wait for the first template that names them.
TEST_F(BattleJourney, ViewsThatNoTemplateNamesWakeToo) {
  StartBattle();
  const auto canvas = GameObject::Create<RectTransform>("Views")->AddComponent<Canvas>()->GetTransform();
  const auto used = WordsOfTheContent();
  AllowError("The window UIWindow has no canvas");
  AllowError("Failed to load visual for object");  // its address is empty
  int count = 0;
  for (const auto* const one : std::vector(ComponentClasses::All())) {
    const std::string name(one->type.Name());
    if (!one->make || used.contains(name)) continue;
    SCOPED_TRACE(name);
    Ref<GameObject> view;
    try {
      view = Instantiate(MakePlainTemplate(name, one->type), canvas);
    } catch (const FormatException&) {  // A base class leaves a field to its heirs.
      continue;
    }
    Wait(50ms);
    EXPECT_THAT(Errors(), ::testing::IsEmpty());
    if (view) Destroy(view);
    ++count;
  }
  EXPECT_GT(count, 0);
}

}  // namespace
}  // namespace game
