/*
 * Answers which colours, rich text tags and effect templates the battle uses, from one settings
 * object. The static getters of GameAppearance go through Instance, which loads that object when
 * it has none and waits for it. The nested Visit methods hand each group of values to Fields. The
 * text tags are put together at their first use and then kept, so a colour changed later doesn't
 * reach them.
 */
#include "battle/views/game_appearance.h"

#include <algorithm>

#include "battle/effects/ignition.h"
#include "platform/assets/assets.h"
#include "platform/core/format.h"
#include "services/settings/settings_controller.h"

namespace game::views {

using battle::OwnerType;

void ColorSet::OwnerColorEntry::Visit(Fields& fields) {
  fields("ownerType", ownerType);
  fields("color", color);
}

void ColorSet::Visit(Fields& fields) { fields("OwnerColors", OwnerColors); }

Color ColorSet::GetColorByOwner(OwnerType ownerType) const {
  // If an owner is listed twice, the first entry wins.
  const auto found = std::ranges::find(OwnerColors, ownerType, &OwnerColorEntry::ownerType);
  return found == OwnerColors.end() ? Color{0, 0, 0, 0} : found->color;
}

void BattleResourceColorScheme::Visit(Fields& fields) {
  fields("_resourceColor", _resourceColor);
  fields("_resourceColorUnavailable", _resourceColorUnavailable);
  fields("_resourceTextSpriteName", _resourceTextSpriteName);
  fields("_resourceTerm", _resourceTerm);
}

// Gives the colour without its alpha: (1, 0.5, 0) becomes color=#FF7F00, since 127.5 is cut to
// 127. The parts must lie between 0 and 1 to fit two digits each.
std::string BattleResourceColorScheme::GetColorText(bool available) const {
  const auto& color = GetColor(available);
  const auto byte = [](float part) { return static_cast<int>(part * 255.0f); };
  return Format("color=#{0:X2}{1:X2}{2:X2}", byte(color.r), byte(color.g), byte(color.b));
}

const std::string& BattleResourceColorScheme::GetColorTextTemplate(bool available) const {
  auto& cache = available ? _colorTextTemplateCache : _colorTextTemplateUnavailableCache;
  // Joined with + rather than Format, so that {0} stays in the text for the caller to fill, as in
  // <color=#FF7F00>{0}</color>.
  if (cache.empty()) cache = "<" + GetColorText(available) + ">{0}</color>";
  return cache;
}

// The tag carries the colour of the available state, whether or not the resource can be afforded.
const std::string& BattleResourceColorScheme::SpriteText() const {
  if (_spriteTextCache.empty())
    _spriteTextCache = Format("<sprite name=\"{0}\" {1}>", _resourceTextSpriteName, GetColorText(true));
  return _spriteTextCache;
}

const std::string& BattleResourceColorScheme::SpriteTextUncolored() const {
  if (_spriteTextUncoloredCache.empty())
    _spriteTextUncoloredCache = Format("<sprite name=\"{0}\">", _resourceTextSpriteName);
  return _spriteTextUncoloredCache;
}

void BattleResourcesColorScheme::Visit(Fields& fields) {
  fields("time", time);
  fields("supply", supply);
  fields("ammo", ammo);
  fields("teamPoints", teamPoints);
}

const BattleResourceColorScheme& BattleResourcesColorScheme::operator[](BattleResource resource) const {
  switch (resource) {
    case BattleResource::Time: return time;
    case BattleResource::Teampoints: return teamPoints;
    case BattleResource::Supply: return supply;
    case BattleResource::Ammo: return ammo;
  }
  // Reached by a value outside the enum, such as 0, because its values start at 1. A default label
  // would keep the compiler from warning about an unhandled new resource.
  throw ArgumentOutOfRangeException(Format("got resource: {0}", resource));
}

void BattleColorScheme::Visit(Fields& fields) { fields("resources", resources); }

void ColorScheme::Visit(Fields& fields) { fields("battle", battle); }

void GameAppearanceBattle::VFXTemplates::Visit(Fields& fields) {
  fields("_capturePointTemplate", CapturePointTemplate);
  fields("_captureBuildingTemplate", CaptureBuildingTemplate);
}

void GameAppearanceBattle::Visit(Fields& fields) {
  fields("_playerVFXTemplates", PlayerVFXTemplates);
  fields("_enemyVFXTemplates", EnemyVFXTemplates);
}

void GameAppearance::InputScheme::Visit(Fields& fields) { fields("defaultTapMode", defaultTapMode); }

void GameAppearance::Visit(Fields& fields) {
  fields("colorScheme", _colorScheme);
  fields("_units", _units);
  fields("_ui", _ui);
  fields("_capturePoints", _capturePoints);
  fields("_levelUpColor", _levelUpColor);
  fields("_trainingColor", _trainingColor);
  fields("_defaultMasteryLevelBackColor", _defaultMasteryLevelBackColor);
  fields("_currentMasteryLevelBackColor", _currentMasteryLevelBackColor);
  fields("_battle", _battle);
  // The quoted names are separate from the members' names, so renaming a member doesn't call for a
  // new text here.
  fields("AttentionVictoryPoints", _attentionVictoryPoints);
  fields("MusicFightThemeCooldownSeconds", _musicFightThemeCooldownSeconds);
  fields("PriorityValueForBigNotificationPlate", _priorityValueForBigNotificationPlate);
  fields("_input", _input);
}

const GameAppearance& GameAppearance::Instance() {
  static auto& s_handle = *new AssetHandle<GameAppearance>;  // never destroyed: it outlasts the scene
  static Ref<GameAppearance> s_instance;
  if (!s_instance) {
    s_handle = Assets::Load<GameAppearance>("GameAppearance");
    // Blocks until the asset is there, so the first getter called bears the loading time. Later
    // calls skip this as long as s_instance is set.
    s_handle.Wait();
    s_instance = s_handle.Result();
  }
  return *s_instance;
}

// Neutral takes its colour from the UI set, the others from the capture point set. Whatever is
// neither None nor Enemy is shown as Player.
Color GameAppearance::GetCaptureRingColor(OwnerType type) {
  if (type == OwnerType::None) return NeutralUiColor();
  return GetCapturePointColor(type == OwnerType::Enemy ? OwnerType::Enemy : OwnerType::Player);
}

const GameAppearanceBattle::VFXTemplates& GameAppearance::GetBattleVFXTemplates(OwnerType type) {
  const auto& battle = Instance()._battle;
  // Only Enemy gets the enemy's templates; None gets the player's.
  return type == OwnerType::Enemy ? battle.EnemyVFXTemplates : battle.PlayerVFXTemplates;
}

}  // namespace game::views
