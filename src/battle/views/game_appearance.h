// The colours that tell whose something is, and those of the battle's resources.
#pragma once

#include <string>
#include <vector>

#include "battle/contracts/owner_type.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"

namespace game {
// Declared with its underlying type, so that InputScheme can hold a value of it without seeing its
// enumerators.
enum class TapModeType : std::int32_t;
}
namespace game::effects {
class Ignition;
}

namespace game::views {

// Starts at 1, so a zeroed value names no resource and makes the lookup in
// BattleResourcesColorScheme throw.
enum class BattleResource : std::uint8_t { Time = 1, Teampoints, Supply, Ammo };

// A list of owners with their colours, searched from the front at each lookup.
struct ColorSet {
  struct OwnerColorEntry {
    battle::OwnerType ownerType{};
    Color color;
    void Visit(Fields& fields);
  };
  std::vector<OwnerColorEntry> OwnerColors;

  Color GetColorByOwner(battle::OwnerType ownerType) const;  // transparent black for one that isn't listed
  void Visit(Fields& fields);
};

// How amounts of one resource are written in rich text.
class BattleResourceColorScheme {
 public:
  // Returns a reference into this scheme, which must outlive its use.
  const Color& GetColor(bool available) const { return available ? _resourceColor : _resourceColorUnavailable; }
  const std::string& GetColorTextTemplate(bool available) const;  // with {0} for the amount
  const std::string& SpriteText() const;                          // the tag of its icon, in its colour
  const std::string& SpriteTextUncolored() const;

  void Visit(Fields& fields);

 private:
  // Leaves out the angle brackets, because the text serves both as a tag of its own and as an
  // attribute inside the sprite tag.
  std::string GetColorText(bool available) const;

  Color _resourceColor;
  Color _resourceColorUnavailable;
  std::string _resourceTextSpriteName;
  std::string _resourceTerm;
  // Filled by const getters, hence mutable. An empty text means not built yet. Nothing locks them,
  // so first calls must not come from two threads at once.
  mutable std::string _colorTextTemplateCache, _colorTextTemplateUnavailableCache;
  mutable std::string _spriteTextCache, _spriteTextUncoloredCache;
};

// The operator picks a member by its enum value, so a new resource needs a member, a case there
// and a line in Visit.
struct BattleResourcesColorScheme {
  BattleResourceColorScheme time, supply, ammo, teamPoints;

  const BattleResourceColorScheme& operator[](BattleResource resource) const;
  void Visit(Fields& fields);
};

struct BattleColorScheme {
  BattleResourcesColorScheme resources;
  void Visit(Fields& fields);
};

struct ColorScheme {
  BattleColorScheme battle;
  void Visit(Fields& fields);
};

struct GameAppearanceBattle {
  struct VFXTemplates {
    Ref<effects::Ignition> CapturePointTemplate;
    Ref<effects::Ignition> CaptureBuildingTemplate;
    void Visit(Fields& fields);
  };

  // There are just two sets, so GetBattleVFXTemplates has to fold all owner types into these two.
  VFXTemplates PlayerVFXTemplates, EnemyVFXTemplates;
  void Visit(Fields& fields);
};

// Loaded from the asset "GameAppearance" at the first call.
class GameAppearance {
 public:
  struct InputScheme {
    // Written as a number, since the enumerators aren't visible in this header.
    TapModeType defaultTapMode{1};
    void Visit(Fields& fields);
  };

  // Within this class the plain name ColorScheme means this method, so the type has to be written
  // views::ColorScheme.
  static const views::ColorScheme& ColorScheme() { return Instance()._colorScheme; }
  static const InputScheme& Input() { return Instance()._input; }

  // Units, UI and capture points have separate lists, so one owner can have a different colour in
  // each. An owner missing from one list comes out transparent there, even if another list has it.
  static Color GetOwnerColor(battle::OwnerType type) { return Instance()._units.GetColorByOwner(type); }
  static Color GetOwnerTypeUiColor(battle::OwnerType type) { return Instance()._ui.GetColorByOwner(type); }
  static Color GetCapturePointColor(battle::OwnerType type) { return Instance()._capturePoints.GetColorByOwner(type); }
  // Neutral is the entry for None, so it has to be listed like the owners.
  static Color NeutralUnitColor() { return GetOwnerColor(battle::OwnerType::None); }
  static Color NeutralUiColor() { return GetOwnerTypeUiColor(battle::OwnerType::None); }
  // A capture ring shows allies in the player's own colour.
  static Color GetCaptureRingColor(battle::OwnerType type);

  static Color LevelUpColor() { return Instance()._levelUpColor; }
  static Color TrainingColor() { return Instance()._trainingColor; }
  static Color DefaultMasteryLevelBackColor() { return Instance()._defaultMasteryLevelBackColor; }
  static Color CurrentMasteryLevelBackColor() { return Instance()._currentMasteryLevelBackColor; }

  static float AttentionVictoryPointsValue() { return Instance()._attentionVictoryPoints; }
  static float MusicFightThemeCooldownSecondsValue() { return Instance()._musicFightThemeCooldownSeconds; }
  static int PriorityForBigNotificationPlateValue() { return Instance()._priorityValueForBigNotificationPlate; }
  static const GameAppearanceBattle::VFXTemplates& GetBattleVFXTemplates(battle::OwnerType type);

  void Visit(Fields& fields);

 private:
  // Private, so other classes reach the settings only through the static getters.
  static const GameAppearance& Instance();

  views::ColorScheme _colorScheme;
  ColorSet _units, _ui, _capturePoints;
  Color _levelUpColor, _trainingColor, _defaultMasteryLevelBackColor, _currentMasteryLevelBackColor;
  GameAppearanceBattle _battle;
  // These values stand unless Visit overwrites them.
  float _attentionVictoryPoints = 100;
  float _musicFightThemeCooldownSeconds = 20;
  int _priorityValueForBigNotificationPlate = 8;
  InputScheme _input;
};

}  // namespace game::views
