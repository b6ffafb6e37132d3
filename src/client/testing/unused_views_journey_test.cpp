/*
 * Builds views from templates made in the test itself and checks how they behave once they wake
 * under a canvas. One test takes the component classes that the content doesn't mention and looks
 * for errors after each has run briefly. The others go through Show, which turns a piece of JSON
 * into a live view, and then drive it by time or by clicks. A session or battle has to be started
 * before a view is made.
 */
#include <regex>
#include <unordered_set>

#include "client/testing/battle_journey.h"
#include "features/settings/language_settings.h"
#include "features/shop/offer_windows.h"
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

// Splits at whatever isn't a letter, digit or underscore, so a class counts as used wherever its
// whole name stands, be it a key, a value or part of a path.
std::unordered_set<std::string> WordsOfTheContent() {
  std::unordered_set<std::string> words;
  const std::regex word("\\w+");
  for (const auto& entry : std::filesystem::recursive_directory_iterator(Application::ContentFolder())) {
    if (entry.path().extension() != ".json") continue;
    // The iterators below point into this string, so it has to outlive them.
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
  // The loop goes over a copy of the list, so waking a view can't disturb it.
  for (const auto* const one : std::vector(ComponentClasses::All())) {
    const std::string name(one->type.Name());
    if (!one->make || used.contains(name)) continue;
    SCOPED_TRACE(name);
    Ref<GameObject> view;
    try {
      view = Instantiate(MakePlainTemplate(name, one->type), canvas);
    } catch (const FormatException&) {  // A base class leaves a field to its heirs.
      // Such a class isn't counted either.
      continue;
    }
    Wait(50ms);
    EXPECT_THAT(Errors(), ::testing::IsEmpty());
    if (view) Destroy(view);
    ++count;
  }
  // Without this the test would pass even if every class had been skipped.
  EXPECT_GT(count, 0);
}

// The root of the JSON has to carry a T, as that component is what gets instantiated.
template <class T>
Ref<T> Show(const std::string& json) {
  const auto canvas = GameObject::Create<RectTransform>("Views")->AddComponent<Canvas>()->GetTransform();
  return Instantiate(LoadTemplate("View", json)->GetComponent<T>(), canvas);
}

TEST_F(BattleJourney, AnOfferCanKeepThePlayerForSomeSeconds) {
  Start();
  const auto offer = Show<shop::SceneOfferWithPauseUIWidget>(R"({ "SceneOfferWithPauseUIWidget": {}, "children": {
    "CloseButton": { "Button": {}, "UIButton": {}, "children": { "CloseButtonText": { "Label": {} } } } } })");
  const auto button = offer->GetComponentInChildren<UIButton>();
  offer->UnPauseAfter(3).Forget();
  // Half a second puts the looks at about 0.5, 1.5, 2.5 and 3.5 seconds, each amid a count and not
  // at its change.
  Wait(500ms);
  for (const auto* const text : {"3", "2", "1", "I'll pass"}) {
    EXPECT_EQ(button->GetComponentInChildren<Label>()->GetText(), text);
    EXPECT_EQ(button->Interactable(), text == std::string("I'll pass"));
    Wait(1s);
  }
}

TEST_F(BattleJourney, ALanguageIsChosenFromAList) {
  using protomodel::player::Language;
  Start();
  const auto list = Show<settings::UILanguageSettings>(R"({
    "UILanguageSettings": { "_currentLanguage": ["ChooseLanguageButton"] }, "children": {
      "ChooseLanguageButton": { "Button": {}, "UIButton": {}, "Label": {}, "LocalizedText": {} },
      "ArrowButton": { "Button": {}, "UIButton": {} },
      "LanguageDropDown": { "children": {
        "LanguageButtons1": { "Button": {}, "UIButton": {}, "UILanguageButton": { "_language": "English" }, "children": {
          "Selected": {}, "Localize": { "Label": {}, "LocalizedText": { "term": "Shop/TITLE" } } } },
        "LanguageButtons2": { "Button": {}, "UIButton": {}, "UILanguageButton": { "_language": "German" }, "children": {
          "Selected": {}, "Localize": { "Label": {}, "LocalizedText": { "term": "Shop/FREE" } } } } } } } })");
  // Hidden ones are included, as the list starts closed. In the template's order 0 is the chosen
  // language, 1 the arrow, 2 English and 3 German.
  const auto buttons = list->GetComponentsInChildren<UIButton>(true);
  const auto isOpen = [&] { return buttons[2]->GetGameObject()->IsActiveInHierarchy(); };
  std::vector<Language> chosen;
  const auto choice = list->OnSetLanguageEvent.Subscribe([&](Language language) { chosen.push_back(language); });
  EXPECT_FALSE(isOpen());
  buttons[0]->Clicked.Raise();
  EXPECT_TRUE(isOpen());
  buttons[3]->Clicked.Raise();
  EXPECT_FALSE(isOpen());
  EXPECT_EQ(chosen, std::vector{Language::German});
  // The text comes from the term of the German entry, Shop/FREE.
  EXPECT_EQ(buttons[0]->GetComponent<Label>()->GetText(), "Free");
}

}  // namespace
}  // namespace game
