// Templates in the short form, from their files to what the screen check says of them.
#include "platform/screen_check/screen_check.h"

#include <gmock/gmock.h>

#include "platform/assets/assets.h"
#include "platform/device/stand_in_phone.h"
#include "platform/localisation/localisation.h"
#include "platform/localisation/localized_text.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"
#include "platform/testing/find.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/screen.h"
#include "platform/ui/selectable.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::ThrowsMessage;

// Visit ties each field to a name under which its object is looked for in the template, so that
// _name takes the label of Name. The tests below expect these names in messages, and renaming one
// changes both.
class OfferView final : public Component {
 public:
  Ref<Label> Name;
  Ref<Button> Buy;
  Ref<Label> Price;
  Ref<Label> Discount;
  std::vector<Ref<Graphic>> Stars;

  void Visit(Fields& fields) override {
    fields("_name", Name);
    fields("_buy", Buy);
    // The third argument leads below the button: the price is the Text inside Buy, whose own name
    // says nothing of a price.
    fields("_price", Price, "_buy/");
    // The Offer template has no object for this field, yet the first test expects no fault, while
    // an empty _name is reported.
    fields("_discount", Discount, "");
    fields("_stars", Stars);
  }
};

class ShortFormTest : public ::testing::Test {
 protected:
  ShortFormTest() {
    RegisterUIClasses();
    LocalizedText::Register();
    ComponentClasses::Register<OfferView>();
    Localisation::TakeUnknownTerms();
    Screen::SetSize({1920, 1080});
    // Values may refer to values: $accent is $gold at half opacity. The parts broken and endless
    // are wrong on purpose, and do no harm until a screen uses them.
    Write("Theme/Common", R"({
      "$gold": "#FFCC00", "$accent": "$gold/50", "$words": "Words",
      "text": { "Label": { "text": "$words", "fontSize": 30, "minFontSize": 20, "wraps": false } },
      "button": { "Button": {}, "touch": true, "box": {}, "size": [200, 80], "children": { "Text": "text" } },
      "window": { "Canvas": {}, "slot": "Body", "size": "*", "children": { "Body": { "SafeAreaController": {} } } },
      "broken": { "base": "lost" }, "endless": { "children": { "More": "endless" } } })");
    // The $words of Buy reach the Text inside the button. Star becomes Star1, Star2 and Star3,
    // which is why the button can name /Star1.
    Write("Offer", R"({ "OfferView": {}, "column": 10, "pad": 20, "size": [300, "fit"], "children": {
      "Head": { "row": 4, "children": { "Name": "text", "Star": { "color": "$accent", "size": 30, "each": 3 } } },
      "Buy": { "base": "button", "$words": "5", "Button": { "targetGraphic": "/Star1" } } } })");
  }
  // This runs before the members are destroyed, so the objects go while their folder is still
  // there.
  ~ShortFormTest() override { Scenes::Clear(); }

  void Write(const std::string& address, const std::string& text) {
    create_directories((_folder.Path() / address).parent_path());
    ReplaceFile(_folder.Path() / (address + ".json"), text);
  }

  // The window's slot puts the children under Body, hence Screen/Body/A in the messages; a child
  // called Body changes the window's own one instead. The file has to be written before its folder
  // is used. A mistake in it leaves as an exception. The frame brings the layout to rest for the
  // check.
  Ref<GameObject> Show(const std::string& children) {
    Scenes::Clear();
    Write("Screen", R"({ "base": "window", "children": { )" + children + " } }");
    Assets::UseFolder(_folder.Path());
    const auto screen = Finish(Assets::Instantiate("Screen"));
    Frames(1);
    return screen;
  }

  const TemporaryFolder _folder;
};

TEST_F(ShortFormTest, TemplatesAreMadeOfPartsAndOfEachOther) {
  const auto screen = Show(R"("Body": { "row": 50, "align": "topLeft" }, "Offer": { "base": "Offer", "each": [
    {}, { "$gold": "#FF0000", "$accent": "$gold", "children": { "Name": { "$words": "Tank" } } }] })");
  const auto first = PartAt<OfferView>(screen, "Offer1");
  const auto second = PartAt<OfferView>(screen, "Offer2");
  EXPECT_EQ(first->Name->GetText() + second->Name->GetText() + second->Price->GetText(), "WordsTank5");
  ASSERT_EQ(second->Stars.size(), 3U);
  // FFCC00 is 1, 0.8, 0, and the /50 of $accent makes the opacity 0.5. The second offer replaces
  // both values for itself alone, so its stars are red and opaque.
  EXPECT_EQ(first->Stars[2]->GetColor(), (Color{1, 0.8f, 0, 0.5f}));
  EXPECT_EQ(second->Stars[2]->GetColor(), (Color{1, 0, 0, 1}));
  // The path /Star1 is resolved inside each copy, not in the first offer on the screen.
  EXPECT_EQ(second->Buy->TargetGraphic(), second->Stars[0]);
  // The first offer's width, the gap of the row, and the second offer's own padding: 370.
  EXPECT_EQ(second->Buy->GetRect()->WorldCorners()[0].x, 300 + 50 + 20);
  EXPECT_THAT(CheckScreen(), IsEmpty());
}

TEST_F(ShortFormTest, AMistakeNamesFileObjectAndWord) {
  // A was written beside Body, yet the messages place it below, as the slot does. In the last case
  // each makes B1 and B2, both with a Name at the same depth, and the loader refuses to choose
  // between them.
  const std::pair<std::string, std::string> cases[] = {
      {R"("A": "buton")", "\"Screen\": Body: A: There is no part buton."},
      {R"("A": { "colour": "$gold" })", "\"Screen\": Body: A: There is no word colour."},
      {R"("A": { "color": "$glod" })", "Body: A: color: There is no value $glod."},
      {R"("A": { "at": "middle" })", "Body: A: at: There is no place \"middle\"."},
      {R"("A": { "size": [1] })", "Body: A: size: "},
      {R"("A": { "box": { "corner": 1 } })", "Screen/Body/A: box: There is no field corner."},
      {R"("A": "broken")", "A: Theme/Common: broken: There is no part lost."},
      {R"("A": "Shop/Lost")", "A: Shop/Lost: There is nothing at this address."},
      {R"("A": "endless")", "holds itself"},
      {R"("A": { "OfferView": {}, "children": { "B": { "each": 2, "children": { "Name": "text" } } } })",
       "Screen/Body/A: _name: B1/Name and B2/Name are equally near"},
  };
  for (const auto& one : cases) EXPECT_THAT([&] { Show(one.first); }, ThrowsMessage<Exception>(HasSubstr(one.second)));

  // Two theme files may not define the same part, even if the screen uses neither. This comes
  // last, because each later Show in this folder would fail.
  Write("Theme/Shop", R"({ "button": {} })");
  EXPECT_THAT([&] { Show(""); }, ThrowsMessage<Exception>(HasSubstr("Theme/Shop: The theme has button already.")));
}

TEST_F(ShortFormTest, TheCheckFindsEachKindOfFault) {
  // Each case must have one fault only. Two buttons of 200 with a gap of 8 need 408 of A's 300, so
  // B2 sticks out and B1 doesn't. An empty text counts only where a sample shows that one was
  // expected. In the last case the button ends 20 from the edge, inside the notch of 100 that only
  // one shape has.
  const std::pair<std::string, std::string> cases[] = {
      {R"("A": { "base": "text", "at": "center", "size": [40, 40], "$words": "Far too long" })",
       "A: its text doesn't fit"},
      {R"("A": { "base": "text", "at": ["left", -30, 0] })", "A: its text is cut or off the screen"},
      {R"("A": { "RectMask": {}, "at": "center", "size": 40, "children": { "B": { "base": "text", "at": "center" } } })",
       "B: its text is cut"},
      {R"("A": { "base": "text", "at": "center", "each": 2 })", "A2: its text lies over Screen/Body/A1"},
      {R"("A": { "base": "text", "Label": { "fontSize": 12 } })", "A: its text is too small"},
      {R"("A": { "base": "text", "$words": "Ends in {0}" })", "A: shows the raw text"},
      {R"("A": { "base": "text", "$words": "Shop/TITLE" })", "A: shows the raw text"},
      {R"("A": { "base": "text", "$words": "<blink>Now" })", "A: shows the raw text"},
      {R"("A": { "base": "text", "$words": "", "sample": "Ironside" })", "A: nobody has written its text"},
      {R"("A": { "base": "text", "text": "Lost" })", "The term Lost has no text."},
      {R"("A": { "Image": {} })", "A: has no picture"},
      {R"("A": { "at": "center", "size": [300, 80], "row": 8, "children": { "B": { "base": "button", "each": 2 } } })",
       "A: is too small for B2"},
      {R"("A": { "base": "button", "at": "center", "size": [200, 48] })", "A: is too small to hit"},
      {R"("A": { "base": "button", "at": ["right", -20, 0] })", "A: is off the screen"},
      {R"("A": { "base": "button", "at": "center" }, "Lid": { "touch": true })", "A: is covered by Lid"},
      {R"("A": { "base": "button", "at": "center", "touch": false })", "A: can't be hit"},
      {R"("A": { "base": "Offer", "at": "center", "children": { "Name": null } })",
       "the field OfferView._name is empty"},
      {R"("Body": { "SafeAreaController": null }, "A": { "base": "button", "at": ["right", 20, 0], "$words": "" },
          "B": { "base": "text", "at": "center" })",
       "A: is off the screen (2340x1080)"},
  };
  for (const auto& [children, fault] : cases) {
    Show(children);
    // Exactly one line, although most of these faults exist at several shapes.
    EXPECT_THAT(CheckScreen(), ElementsAre(HasSubstr(fault))) << children;
  }

  const auto screen = Show("");
  // Nothing was written at this address, but it ends in the name of a registered class, so a plain
  // template is made instead of an exception. It may have other faults too, hence Contains.
  Finish(Assets::Instantiate("Shop/OfferView", screen->GetTransform()));
  EXPECT_THAT(CheckScreen(screen), ::testing::Contains(HasSubstr("OfferView: is a plain template")));
}

TEST_F(ShortFormTest, OnAPhoneTheCheckMeasuresWhatFingersHitAndEyesRead) {
  // B is square, yet gets 4.0 x 9.0 mm: the neighbours limit its width and nothing limits its
  // height. B1 and B3 have a free side and pass.
  const std::pair<std::string, std::string> cases[] = {
      {R"("A": { "row": 60, "align": "center", "children": { "B": { "base": "button", "size": [60, 60], "$words": "", "each": 3 } } })",
       ""},
      {R"("A": { "row": 10, "align": "center", "children": { "B": { "base": "button", "size": [60, 60], "$words": "", "each": 3 } } })",
       "B2: has 4.0 x 9.0 mm for a finger"},
      {R"("A": { "base": "text", "at": "center", "Label": { "fontSize": 20 } })", "A: its letters are 1.0 mm high"},
  };
  for (const auto& [children, fault] : cases) {
    Show(children);
    EXPECT_THAT(CheckScreen(), IsEmpty()) << children;
    // It lasts until the end of this turn, so the next case is again checked without a phone
    // first.
    const auto phone = StandInPhone::Use();
    if (fault.empty())
      EXPECT_THAT(CheckScreen(), IsEmpty()) << children;
    else
      EXPECT_THAT(CheckScreen(), ElementsAre(HasSubstr(fault))) << children;
  }
}

}  // namespace
}  // namespace game
