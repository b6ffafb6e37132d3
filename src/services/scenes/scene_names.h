// The scenes by name.
#pragma once

#include <algorithm>
#include <string_view>

namespace game {

// Keeps the scene names in one place as compile-time constants and tells the battle scenes from
// the others. The constants are plain text for comparing or for handing to a loader; the array
// picks out the battle scenes, and IsBattleScene searches it. A name counts when it is listed
// itself or when its part before the first underscore is. The check is constexpr too, so it also
// works at compile time.
struct SceneName {
  static constexpr std::string_view Init = "Init";
  static constexpr std::string_view Lootbox = "Lootbox";
  static constexpr std::string_view UnitsShow = "UnitsShow";
  static constexpr std::string_view Coastlane = "Coastlane";
  static constexpr std::string_view LostCastle = "LostCastle";
  static constexpr std::string_view UrbanOutpost = "UrbanOutpost";
  static constexpr std::string_view Whistlestop = "Whistlestop";
  static constexpr std::string_view LostCastle_Halloween = "LostCastle_Halloween";
  static constexpr std::string_view LostCastle_Visuals_Default = "LostCastle_Visuals_Default";
  static constexpr std::string_view RiverPort = "RiverPort";
  static constexpr std::string_view ThreeBridges = "ThreeBridges";
  static constexpr std::string_view TutorialScene = "TutorialScene";
  static constexpr std::string_view SingleUnitHangar = "SingleUnitHangar";
  static constexpr std::string_view Coastlane_Tutorial = "Coastlane_Tutorial";
  static constexpr std::string_view Coastlane_Tutorial_2 = "Coastlane_Tutorial_2";
  static constexpr std::string_view FTUE_Chapter_1_Visuals = "FTUE_Chapter_1_Visuals";
  static constexpr std::string_view FTUE_Chapter_1 = "FTUE_Chapter_1";
  static constexpr std::string_view FTUE_Chapter_2 = "FTUE_Chapter_2";
  static constexpr std::string_view FTUE_Chapter_3 = "FTUE_Chapter_3";
  static constexpr std::string_view FTUE_Chapter_4 = "FTUE_Chapter_4";
  static constexpr std::string_view FTUE_Chapter_5 = "FTUE_Chapter_5";
  static constexpr std::string_view FTUE_Chapter_6 = "FTUE_Chapter_6";

  // The FTUE chapters must stand here in full: cut at the first underscore they give "FTUE", which
  // isn't listed. For the same reason FTUE_Chapter_1_Visuals is no battle scene.
  static constexpr std::string_view BattleScenes[] = {Coastlane,      LostCastle,         RiverPort,
                                                      ThreeBridges,   UrbanOutpost,       "ThreeBridges_Halloween",
                                                      TutorialScene,  Coastlane_Tutorial, Coastlane_Tutorial_2,
                                                      FTUE_Chapter_2, FTUE_Chapter_1,     FTUE_Chapter_3,
                                                      FTUE_Chapter_4, FTUE_Chapter_5,     FTUE_Chapter_6,
                                                      Whistlestop};
  // A variant of a map, such as a tutorial's, is called like the map up to the underscore.
  static constexpr bool IsBattleScene(std::string_view name) {
    const auto isListed = [](std::string_view one) {
      return std::ranges::find(BattleScenes, one) != std::end(BattleScenes);
    };
    // LostCastle_Halloween isn't listed, but its cut gives LostCastle, which is. Without an
    // underscore find gives npos, and substr then keeps the whole name.
    return isListed(name) || isListed(name.substr(0, name.find('_')));
  }
};

}  // namespace game
