// Progress of quests, for its four holders: daily quests, the marathon, weekly quests and sprints.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "meta/rules/messages.h"
#include "meta/rules/server_need_checker.h"
#include "protomodel/quest/quest_progression.h"

namespace game {

// Something that may move quests. It refers to a match's messages, so it lives no longer than the call that takes it.
class NeedReport {
 public:
  static NeedReport OfEvent(protomodel::quest::NeedType type, NeedParameter parameter);
  static NeedReport OfMatch(const protomodel::requests::MatchStatistics& statistics,
                            const protomodel::requests::MatchState& state);
  static NeedReport OfProfile();

  // There is no count when the report doesn't concern needs of this kind.
  std::optional<NeedCount> Count(const protomodel::quest::NeedConfig& need, const Profile& profile,
                                 const Config& config) const;

 private:
  NeedReport(std::optional<protomodel::quest::NeedType> type, NeedParameter parameter)
      : _type(type), _parameter(std::move(parameter)) {}

  std::optional<protomodel::quest::NeedType> _type;  // only of a single event
  NeedParameter _parameter;
};

class Quests {
 public:
  using Progression = protomodel::quest::QuestProgression;
  using Progressions = protomodel::Map<std::string, protomodel::Part<Progression>>;  // by quest id
  using Steps = protomodel::Map<std::string, protomodel::Part<protomodel::quest::QuestStepConfig>>;

  class Marathon;

  // Whether a finished match can move needs of this kind, and whether they are read from the profile.
  static bool IsEndMatchEvent(protomodel::quest::NeedType type);
  static bool IsProfileStateNeed(protomodel::quest::NeedType type);

  static protomodel::quest::QuestStepProgression CreateStepProgression(std::string_view stepId);
  static Progression CreateProgression(std::string_view questId, std::string_view reward, const Steps& steps,
                                       bool isNew);

  // A step whose need the configuration lacks is logged, and keeps its quest incomplete.
  static bool IsCompleted(const Progression& quest, const Config& config);

  // After a release the player's quests ask for what the configuration says now. Where that is the same, his progress
  // stays, and what he has completed stays completed. Unfinished ones that are configured no longer go: they could
  // never be completed, and in the marathon the day's own reward waits for all of them. Completed ones are paid, but
  // for the marathon's, whose rewards he can still take.
  static void FollowConfig(Profile& profile, const Config& config);

  // Moves the steps of the incomplete quests, never beyond their needs' values.
  static void Advance(Progressions& quests, const NeedReport& report, const Profile& profile, const Config& config);
};

// Gives a holder of quests the three ways to report to it. The holder has `Advance(report, profile, config)`.
template <class Holder>
class QuestHolder {
 public:
  static void CheckNeedEvent(protomodel::quest::NeedType type, const NeedParameter& parameter, Profile& profile,
                             const Config& config) {
    Holder::Advance(NeedReport::OfEvent(type, parameter), profile, config);
  }
  static void ProcessEndMatchEvent(const protomodel::requests::MatchStatistics& statistics,
                                   const protomodel::requests::MatchState& state, Profile& profile,
                                   const Config& config) {
    Holder::Advance(NeedReport::OfMatch(statistics, state), profile, config);
  }
  static void CheckProfileStateNeedEvent(Profile& profile, const Config& config) {
    Holder::Advance(NeedReport::OfProfile(), profile, config);
  }

 private:
  friend Holder;
  QuestHolder() = default;
};

}  // namespace game
