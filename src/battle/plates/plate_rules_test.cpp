/*
 * Checks the plates' rules in two ways: tables pair inputs with an expected offer or text, and
 * simulated frames drive the spacing of plates. The spacing tests pass one array to MoveApart
 * again and again, because the shift each call leaves behind is the starting point of the next.
 * With 0.016 seconds a frame, a plate 50 high moves at most 4 a frame when pushed and 0.8 when
 * returning.
 */
#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "battle/plates/economy_elements.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/plate_spacing.h"
#include "battle/plates/ui_cover_panel_item.h"
#include "battle/plates/ui_squad_effect_status_updater.h"
#include "battle/views/view_helpers.h"

namespace game::plates {
namespace {

TEST(CoverOffer, DependsOnWhereTheSelectedSquadsAre) {
  using enum CoverOffer;
  // The default reference stands for a squad in the open. One squad that isn't in this cover yet
  // is enough for Enter, unless all of them sit in another one.
  const EntityRef open, here{1, 1}, elsewhere{2, 1};
  const std::pair<std::vector<EntityRef>, CoverOffer> cases[] = {{{}, None},
                                                                 {{elsewhere, elsewhere}, None},
                                                                 {{here, here}, Leave},
                                                                 {{open}, Enter},
                                                                 {{here, open}, Enter},
                                                                 {{elsewhere, here}, Enter},
                                                                 {{elsewhere, open}, Enter}};
  for (const auto& [covers, offer] : cases) EXPECT_EQ(OfferOf(here, covers), offer) << covers.size();
}

TEST(EffectValue, IsWrittenAsAChangeInPercent) {
  using enum simulation::EffectType;
  using lockstep::FP;
  // MaxSpeed holds a factor, so 5/4 reads +25%, while RelativeHealPerSec already holds the change.
  // FP(5) / 4 keeps the fraction that 5 / 4 in integers would lose.
  const std::pair<simulation::Effect, const char*> cases[] = {
      {{.value = FP(5) / 4, .type = MaxSpeed}, "+25.0%"},
      {{.value = FP(4) / 5, .type = MaxSpeed}, "-20.0%"},
      {{.value = 1, .type = MaxSpeed}, "0.0%"},
      {{.value = FP(1) / 2, .type = RelativeHealPerSec}, "+50.0%"}};
  for (const auto& [effect, text] : cases) EXPECT_EQ(FormatEffectValue(effect), text);
}

TEST(Reduction, IsThePercentageThatTheBandNames) {
  using lockstep::operator""_fp;
  // 0.667 has to read -66%, so the fraction is cut off and not rounded.
  const std::pair<lockstep::FP, const char*> cases[] = {
      {0.1_fp, "-10%"}, {0.2_fp, "-20%"}, {0.3_fp, "-30%"}, {0.667_fp, "-66%"}, {0, "-0%"}};
  for (const auto& [taken, text] : cases)
    for (const int supply : {3, 4, 5}) EXPECT_EQ(FormatReduction(views::Ratio(supply * (1 - taken), supply)), text);
}

TEST(PlateSpacing, MakesRoomOnlyWhereItIsNeeded) {
  SpacedPlate plates[] = {{{0, 100, 130, 50}}, {{20, 110, 130, 50}}, {{300, 100, 130, 50}}};
  auto& [lower, upper, other] = plates;
  const auto pass = [&](int frames) {
    while (frames-- > 0) MoveApart(plates, 0.016f);
  };
  pass(1);
  EXPECT_TRUE(upper.shift.y > 0 && upper.shift.y < 10) << "it doesn't jump";
  pass(60);
  EXPECT_GE(upper.place.y + upper.shift.y - lower.place.y - lower.shift.y, 49);
  EXPECT_EQ(other.shift, Vector2());
  // The places are now 40 apart the other way, more than half of 50, so their order overrides the
  // drawn one.
  lower.place.y = 150;
  pass(60);
  EXPECT_GT(lower.shift.y, upper.shift.y) << "the squads have changed places";
  lower.place.x = -200;
  pass(60);
  EXPECT_EQ(upper.shift, Vector2());
}

TEST(PlateSpacing, TheShortWayApartIsTaken) {
  // They overlap by 20 across and 40 upwards, so each gives way 10 sideways.
  SpacedPlate plates[] = {{{0, 100, 130, 50}}, {{110, 110, 130, 50}}};
  const auto& [left, right] = plates;
  for (int frame = 0; frame < 60; ++frame) MoveApart(plates, 0.016f);
  EXPECT_NEAR(right.shift.x - left.shift.x, 20, 1);
  EXPECT_EQ(right.shift.y, 0);
}

TEST(PlateSpacing, OthersMakeWayForWhatIsFixed) {
  // Only one can move, so it takes the whole overlap of 50 - 10 = 40 instead of half.
  SpacedPlate plates[] = {{{20, 110, 130, 50}}, {.place = {0, 100, 130, 50}, .isFixed = true}};
  const auto& [squad, building] = plates;
  for (int frame = 0; frame < 60; ++frame) MoveApart(plates, 0.016f);
  EXPECT_NEAR(squad.shift.y, 40, 0.1f);
  EXPECT_EQ(building.shift, Vector2());
}

TEST(PlateSpacing, PlatesLeaveWhatCoversThemWhileTheCameraMoves) {
  // The plate climbs 15 a frame towards an edge at 900. Leaving a cover allows 50 * 30 * 0.016 =
  // 24 a frame, which keeps up; the usual 4 would not.
  SpacedPlate plates[] = {{{0, 800, 130, 50}}, {.place = {0, 900, 600, 1200}, .isFixed = true, .isCover = true}};
  auto& plate = plates[0];
  for (int frame = 0; frame < 10; ++frame) {
    plate.place.y += 15;
    MoveApart(plates, 0.016f);
    EXPECT_LE(plate.place.y + plate.shift.y, 851);
  }
}

TEST(SquadShortNameCounter, CountsBySideAndTypeAndKeepsEachNumber) {
  auto& counter = SquadShortNameCounter::Instance();
  // The counter is one shared instance, so numbers given out earlier would carry over.
  counter.Clear();
  EXPECT_EQ(counter.GetNumber(true, {1, 1}, 7), 1);
  EXPECT_EQ(counter.GetNumber(true, {1, 2}, 7), 2);  // a new squad in a dead one's place
  EXPECT_EQ(counter.GetNumber(false, {2, 1}, 7), 1);
  EXPECT_EQ(counter.GetNumber(true, {3, 1}, 8), 1);
  EXPECT_EQ(counter.GetNumber(true, {1, 2}, 7), 2);
  EXPECT_EQ(counter.GetNumber(true, {1, 1}, 8), 2) << "a tower that was rebuilt";
}

}  // namespace
}  // namespace game::plates
