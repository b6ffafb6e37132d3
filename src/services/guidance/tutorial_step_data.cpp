/*
 * Binds the tutorial assets to their data and answers two questions about them: which picture
 * belongs to a character's pose, and which needs a step uses. Each Visit pairs a field name in the
 * data with a member. The name is a string of its own, so renaming a member is harmless, while
 * changing the string cuts the member off from existing data. Assets nest: a step refers to its UI
 * data, map data, character and steps container, and each of these has its own Visit.
 */
#include "services/guidance/tutorial_step_data.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "platform/core/fields.h"

namespace game {

// Gives a picture for a pose, falling back to characterImage. The default pose returns at once, so
// an entry for it in Poses would never be looked at. If a pose is listed twice, the first entry
// wins.
Ref<Sprite> CharacterData::GetPoseSprite(CharacterPose pose) const {
  if (pose == CharacterPose::Default) return characterImage;
  const auto found = std::ranges::find(Poses, pose, &CharacterPoseData::Pose);
  if (found != Poses.end()) return found->Image;
  // A pose without a picture is a mistake in the data: it is logged, and the character still
  // appears with its default image.
  LoggerOf<CharacterData>().Error("Pose {0} not found for character {1}", pose, characterName);
  return characterImage;
}

// Collects need types from two places: the needs that disable the step and those that complete it.
// The set merges repeats, so a type named in both comes out once. The needs for skipping, whether
// in the step or in its container, aren't included.
std::set<simulation::NeedType> TutorialStepData::UsingNeeds() const {
  std::set<simulation::NeedType> types;
  for (const auto& need : needDisableAssets) types.insert(need->Settings.needType);
  // The container is optional; a step without one contributes only its disabling needs.
  if (stepsDataContainer)
    for (const auto& group : stepsDataContainer->completeStepNeedsOr)
      for (const auto& need : group.needsAnd) types.insert(need->Settings.needType);
  return types;
}

// The names in the data begin with an underscore although the members don't; the same holds for
// "_poses" below and "_metaConnector" in the map target.
void CharacterData::CharacterPoseData::Visit(Fields& fields) {
  fields("_pose", Pose);
  fields("_image", Image);
}

void CharacterData::Visit(Fields& fields) {
  fields("characterImage", characterImage);
  fields("characterName", characterName);
  fields("_poses", Poses);
}

void TutorialUIData::SelectionAreaData::Visit(Fields& fields) {
  fields("type", type);
  fields("elementId", elementId);
  fields("size", size);
  fields("localPosition", localPosition);
}

// The finger, the ring and the hint each have their own element and offset or position fields, so
// one can be changed without touching the others.
void TutorialUIData::Visit(Fields& fields) {
  fields("fingerElement", fingerElement);
  fields("fingerParentedTo", fingerParentedTo);
  fields("fingerOffset", fingerOffset);
  fields("follow", follow);
  fields("fingerType", fingerType);
  fields("angle", angle);
  fields("fingerHideNeedsOr", fingerHideNeedsOr);
  fields("overrideFingerOrderSorting", overrideFingerOrderSorting);
  fields("ringElement", ringElement);
  fields("ringOffset", ringOffset);
  fields("ringFollow", ringFollow);
  fields("hintText", hintText);
  fields("bigHint", bigHint);
  fields("hintAnchoredTo", hintAnchoredTo);
  fields("hintPivot", hintPivot);
  fields("hintPosition", hintPosition);
  fields("selectionArea", selectionArea);
  fields("enableInvisibleBackground", enableInvisibleBackground);
  fields("openingWindowType", openingWindowType);
  fields("parentedWindowType", parentedWindowType);
}

// The inner half of a two-level filter: a target's filtersOr holds the alternatives, and
// filtersAnd the conditions within one.
void TutorialMapData::EntityFilterContainer::Visit(Fields& fields) { fields("filtersAnd", filtersAnd); }

void TutorialMapData::Target::Visit(Fields& fields) {
  fields("myPlayer", myPlayer);
  fields("filtersOr", filtersOr);
  fields("mapFingerOffset", mapFingerOffset);
  fields("_metaConnector", MetaConnector);
}

void TutorialMapData::Visit(Fields& fields) {
  fields("blockElements", blockElements);
  fields("mapFingerPosition", mapFingerPosition);
  fields("fingerType", fingerType);
  fields("target", target);
  fields("fingerHideNeedsOr", fingerHideNeedsOr);
  fields("overrideFingerOrderSorting", overrideFingerOrderSorting);
  fields("cameraPosition", cameraPosition);
  fields("cameraTarget", cameraTarget);
  fields("zoom", zoom);
  fields("blockPosition", blockPosition);
  fields("blockBound", blockBound);
  fields("allowMoveMode", allowMoveMode);
  fields("minimapTarget", minimapTarget);
  fields("minimapPosition", minimapPosition);
  fields("minimapPeriod", minimapPeriod);
  fields("minimapColor", minimapColor);
}

// One group of needs; UsingNeeds walks needsAnd in every group of completeStepNeedsOr.
void TutorialStepsContainer::NeedsArray::Visit(Fields& fields) { fields("needsAnd", needsAnd); }

void TutorialStepsContainer::NextStepWithCondition::Visit(Fields& fields) {
  fields("activateNeedsAnd", activateNeedsAnd);
  fields("nextStep", nextStep);
}

void TutorialStepsContainer::Visit(Fields& fields) {
  fields("nextSteps", nextSteps);
  fields("completeStepNeedsOr", completeStepNeedsOr);
  fields("skipNeeds", skipNeeds);
}

// A type apart from the one of the same name in TutorialStepsContainer, though the fields are
// alike. A field added to one has to be added to the other by hand if both need it.
void TutorialStepData::NextStepWithCondition::Visit(Fields& fields) {
  fields("activateNeedsAnd", activateNeedsAnd);
  fields("nextStep", nextStep);
}

void TutorialStepData::Visit(Fields& fields) {
  fields("name", name);
  fields("skip", skip);
  fields("pause", pause);
  fields("uiData", uiData);
  fields("mapData", mapData);
  fields("overrideType", overrideType);
  // A step can name its successors here and in nextSteps, and its container has a nextSteps list
  // as well, so a change to the order of steps may concern both assets.
  fields("defaultNextStep", defaultNextStep);
  fields("nextSteps", nextSteps);
  fields("hiddenElements", hiddenElements);
  fields("notInteractElements", notInteractElements);
  fields("needDisableAssets", needDisableAssets);
  fields("needsForSkip", needsForSkip);
  fields("needsForSkipOr", needsForSkipOr);
  fields("stepsDataContainer", stepsDataContainer);
  fields("characterData", characterData);
  fields("characterReplica", characterReplica);
  fields("checkpointType", checkpointType);
  fields("checkpoint", checkpoint);
  fields("allowPopupsInOffer", allowPopupsInOffer);
}

// The entry point of a tutorial's data: stepData leads to the step, from which the others are
// reached through their next steps.
void TutorialStartData::Visit(Fields& fields) {
  fields("disabled", disabled);
  fields("id", id);
  fields("type", type);
  fields("stepData", stepData);
  fields("needs", needs);
  fields("completeTutorialOnBattleWin", completeTutorialOnBattleWin);
  fields("closeTutorialOnBattleLose", closeTutorialOnBattleLose);
}

}  // namespace game
