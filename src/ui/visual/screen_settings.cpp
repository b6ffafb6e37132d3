/*
 * Pairs the members of the screens' settings with the names they are stored under, and answers two
 * lookups on them. Each Visit hands a Fields object one pair of name and member after another, and
 * lists of nested entries rely on the Visit of their entry type. RateUsConfig needs a second step:
 * OnLoaded derives a set from the list of groups, so it has to run once that list is filled.
 * TryGetIconRef and GetSlotData search the loaded lists and return pointers into them, or null
 * when nothing matches.
 */
#include "ui/visual/screen_settings.h"

#include "platform/core/fields.h"

namespace game {

void RateUsConfig::Visit(Fields& fields) {
  // UsingNeeds isn't named here, because it is derived from the groups in OnLoaded.
  fields("waitingTimeInDays", waitingTimeInDays);
  fields("activateRateUsNeedsOr", activateRateUsNeedsOr);
}

void RateUsConfig::OnLoaded() {
  // Flattens the groups into one set of types, which drops repeats: groups with the types {A, B}
  // and {B, C} give {A, B, C}. The set no longer tells which group a type came from. Types are
  // only added, so an empty list of groups leaves the set as it was.
  for (const auto& group : activateRateUsNeedsOr)
    for (const auto& need : group.needsAnd) UsingNeeds.insert(need.needType);
}

void EndFightConfig::Visit(Fields& fields) {
  // The quoted name is separate from the member's name, here even in its first letters. Renaming a
  // member therefore leaves the stored name alone, while changing the quoted text changes which
  // stored value is meant.
  fields("_waitingVfxWaveInMillSec", WaitingVfxWaveInMillSec);
  fields("_cameraShakeDelayInMillSec", CameraShakeDelayInMillSec);
  fields("_waitingVfxHeadquarterDeathInMillSec", WaitingVfxHeadquarterDeathInMillSec);
}

void SocialVisualConfig::Visit(Fields& fields) {
  fields("teamInvitationResponseWaitingTimeSec", teamInvitationResponseWaitingTimeSec);
  fields("invitationShowingTimeSec", invitationShowingTimeSec);
  fields("invitationPauseTimeSec", invitationPauseTimeSec);
  fields("maxInvitationsPerMinute", maxInvitationsPerMinute);
  fields("maxInvitationsPer10Minutes", maxInvitationsPer10Minutes);
  fields("refreshFriendsStatusesCooldown", refreshFriendsStatusesCooldown);
  fields("recentlyOfflineUntilHours", recentlyOfflineUntilHours);
  fields("statusOnline", statusOnline);
  fields("statusInTeam", statusInTeam);
  fields("statusSearch", statusSearch);
  fields("statusInMatch", statusInMatch);
  fields("statusOffline", statusOffline);
  fields("statusRecentlyOffline", statusRecentlyOffline);
  fields("statusReady", statusReady);
  fields("statusTeamUp", statusTeamUp);
  fields("statusRequestToFriend", statusRequestToFriend);
  fields("statusWaitingTeamUp", statusWaitingTeamUp);
  fields("modeTrainingLocale", modeTrainingLocale);
  fields("mode1v1Locale", mode1v1Locale);
  fields("mode2v2Locale", mode2v2Locale);
  fields("addButtonLocale", addButtonLocale);
  fields("teamUpButtonLocale", teamUpButtonLocale);
  fields("applyButtonLocale", applyButtonLocale);
  fields("normalButtonBkg", normalButtonBkg);
  fields("greenButtonBkg", greenButtonBkg);
  fields("disableButtonBkg", disableButtonBkg);
}

void ProgressionViewVisualConfig::Visit(Fields& fields) {
  fields("_battlePassProgressionTitle", BattlePassProgressionTitle);
  fields("_ratingProgressionTitle", RatingProgressionTitle);
  fields("_dailyQuestProgressionTitle", DailyQuestProgressionTitle);
  fields("_ratingProgressionIcon", RatingProgressionIcon);
  fields("_battlePassProgressionIcon", BattlePassProgressionIcon);
  fields("_progressionElementStartAnimationDelay", ProgressionElementStartAnimationDelay);
  fields("_progressAnimationDuration", ProgressAnimationDuration);
}

void SocialInteractionVisualConfig::Visit(Fields& fields) {
  fields("likeSpriteAdapter", LikeSprite);
  fields("reportSpriteAdapter", ReportSprite);
  fields("friendsSpriteAdapter", FriendsSprite);
}

void PlayerStatisticsWindowVisualConfig::StatisticsIcon::Visit(Fields& fields) {
  fields("_type", type);
  fields("_iconRef", iconRef);
}

void PlayerStatisticsWindowVisualConfig::Visit(Fields& fields) {
  // The entry type is private, so other code reaches these icons through TryGetIconRef.
  fields("_icons", _icons);
  fields("_playerUnselectedTextColor", PlayerUnselectedTextColor);
  fields("_playerSelectedTextColor", PlayerSelectedTextColor);
  fields("_youTextLocale", YouTextLocale);
  fields("_allyTextLocale", AllyTextLocale);
  fields("_enemyTextLocale", EnemyTextLocale);
  fields("_enemy1X1TextLocale", Enemy1X1TextLocale);
}

AssetReferenceAtlasedSpriteAdapter* PlayerStatisticsWindowVisualConfig::TryGetIconRef(
    protomodel::match::PlayerMatchStatisticsType type) {
  // The entry found lies inside _icons and stays owned by it. The pointer handed out must not be
  // kept across a change of that list.
  auto* const icon = FindLook(_icons, &StatisticsIcon::type, type);
  // The entry is tested before its member's address is taken, so a type without an icon gives
  // null.
  return icon ? &icon->iconRef : nullptr;
}

void NotificationResource::Visit(Fields& fields) {
  fields("SmallIcon", SmallIcon);
  fields("LargeIcon", LargeIcon);
  fields("Channel", Channel);
  fields("PreserveOnAppOpened", PreserveOnAppOpened);
}

void TutorialSlotData::Visit(Fields& fields) {
  // Battle and stage form the key together. Several slots may share a battle as long as their
  // stages differ.
  fields("battle", battle);
  fields("stage", stage);
  fields("mainLocale", mainLocale);
  fields("secondaryLocale", secondaryLocale);
  fields("defeatMainLocale", defeatMainLocale);
  fields("defeatSecondaryLocale", defeatSecondaryLocale);
}

const TutorialSlotData* TutorialFinishedWindowVisualConfig::GetSlotData(
    protomodel::tutorial::TutorialBattle battle, protomodel::tutorial::TutorialStage stage) const {
  // The order of the list decides between slots with the same pair: a later duplicate is never
  // returned. With slots for (A, 1) and (A, 2), a request for (A, 2) passes over the first, since
  // a match of the battle alone isn't enough.
  for (const auto& slot : _slots)
    if (slot.battle == battle && slot.stage == stage) return &slot;
  return nullptr;
}

}  // namespace game
