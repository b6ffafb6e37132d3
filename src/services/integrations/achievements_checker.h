// Achievements of the platform's game service, and the moments that unlock them.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "platform/core/object.h"

namespace game {

// The port of the game service. An achievement is set again and again, which must do no harm.
class IAchievementController : public virtual Object {
 public:
  virtual void Initialize() = 0;
  virtual void SetAchievement(std::string_view achievementName) = 0;
};

class EmptyAchievementController final : public Implements<IAchievementController> {
 public:
  void Initialize() override {}
  void SetAchievement(std::string_view) override {}
};

class AchievementsChecker final : public Object {
 public:
  using CardLevels = std::vector<int>;

  explicit AchievementsChecker(std::shared_ptr<IAchievementController> controller)
      : _controller(std::move(controller)) {}

  void Initialize();

  // The screens of a new league and of a battle's end call these.
  void OnNewLeagueCollected();
  void OnGameOver(bool hasWon, const CardLevels& player, const std::vector<CardLevels>& enemies);

 private:
  void TryToAddCurrentLanguageAsUsed();

  const std::shared_ptr<IAchievementController> _controller;
};

}  // namespace game
