/*
 * Runs one scenario through subscribing, firing, unsubscribing and inversion. Each trigger adds
 * its letter to a string, so the string shows both who was called and in which order. The table of
 * subscriptions is static, so the triggers' own lifetimes end what the test leaves registered.
 */
#include "services/guidance/game_triggers.h"

#include <gtest/gtest.h>

namespace game {
namespace {

class ClickTrigger final : public GameTriggerOf<ButtonClicked> {
 public:
  // Empty by default, so a trigger matches at its subscription only if the test sets this.
  std::optional<ButtonClicked> atStart;

 private:
  bool CheckEventParameters(const ButtonClicked& event) override {
    return event.ElementId == UIElementId::MainMenu_BattleBtn;
  }
  std::optional<ButtonClicked> GenerateTypedEventOnStart() override { return atStart; }
};

TEST(GameTriggersTest, TriggersHearWhatMatchesWhileTheyAreHeldAndSubscribed) {
  std::string heard;
  const auto make = [&](char name) {
    auto trigger = New<ClickTrigger>();
    trigger->AddTypedCallbackHandler([&heard, name](const ButtonClicked&) { heard += name; });
    return trigger;
  };
  const auto leaving = make('l'), twice = make('t'), inverted = make('i'), early = make('e');
  // Untyped handlers run before typed ones, so the trigger unsubscribes first and still adds its
  // 'l' for that click.
  leaving->AddCallbackHandler([&](const std::any&) { GameTriggersManager::Unsubscribe(*leaving); });
  inverted->InvertResult = true;
  early->atStart = {UIElementId::MainMenu_BattleBtn};
  // The list holds the only reference to 'r', which expires when the loop ends and is never heard.
  // 'e' matches its start event and so isn't registered.
  for (const auto& trigger : {leaving, twice, twice, inverted, early, make('r')})
    GameTriggersManager::Subscribe(trigger);
  EXPECT_EQ(std::exchange(heard, {}), "e");

  ReportButtonClick(UIElementId::MainMenu_BattleBtn);
  EXPECT_EQ(std::exchange(heard, {}), "ltt");

  // Removes one of the two entries, so the battle click gives a single 't'. The shop click fails
  // the parameter check, which only the inverted trigger takes as a match: 'i'. The last event has
  // another class and reaches none of them.
  GameTriggersManager::Unsubscribe(*twice);
  ReportButtonClick(UIElementId::MainMenu_BattleBtn);
  ReportButtonClick(UIElementId::MainMenu_ShopBtn);
  GameTriggersManager::Fire(NewUnitWindowClosed());
  EXPECT_EQ(heard, "ti");
}

}  // namespace
}  // namespace game
