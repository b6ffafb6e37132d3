/*
 * Checks that the fallback fonts are those of the language asked for last, in the config's order.
 * A temporary folder with a small config and linked font files serves as the assets. One facade
 * goes through the cases in turn, so each starts from the fonts that the one before left.
 */
#include "ui/windows/language_fonts.h"

#include <gmock/gmock.h>

#include "platform/device/application.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/text/font.h"

namespace game {
namespace {

using protomodel::player::Language;

TEST(LanguageFontsTest, TheFontsAreThoseOfTheLastLanguage) {
  const TemporaryFolder folder;
  // All three link to the default font's file; only the link names tell them apart.
  for (const auto* const name : {"Hangul.ttf", "Kana.ttf", "Kanji.ttf"})
    create_symlink(Fonts::Default()->File(), folder.Path() / name);
  ReplaceFile(folder.Path() / "UpdateFontsOnLanguageChangeConfig.json", R"({"MapLanguageToFallBack": [
    {"Language": "Korean", "FontsAddToFallBack": ["Hangul.ttf"]},
    {"Language": "Japanese", "FontsAddToFallBack": ["Kanji.ttf", "Kana.ttf"]}]})");
  Assets::UseFolder(folder.Path());
  const auto facade = New<UpdateFontsOnLanguageChangeFacade>([] { return New<AddressedAssetProvider>(nullptr); });

  const std::pair<std::vector<Language>, std::string> cases[] = {
      {{Language::Korean}, "Hangul "},
      {{Language::German}, ""},
      {{Language::Korean}, "Hangul "},
      {{Language::Japanese, Language::Korean, Language::Japanese}, "Kanji Kana "},  // all at once
      {{Language::English}, ""},
  };
  for (const auto& [languages, expected] : cases) {
    // The changes of a case all start before any is awaited, so they compete for the facade's
    // lock.
    const auto changes = WhenAll(StartAll(languages, [&](Language one) { return facade->OnLanguageChanged(one); }));
    Finish(changes);
    FrameLoop::RunFrame({});
    std::string names;
    for (const auto& font : Fonts::Fallbacks()) names += font->Name() + " ";
    EXPECT_EQ(names, expected);
  }
  // The folder is set for the whole process, so later tests need the usual one back.
  Assets::UseFolder(Application::ContentFolder());
}

}  // namespace
}  // namespace game
