// Starting players, which new accounts begin as: stages of a career, described in "players/NAME.json" of the content.
//
//   "base"            the name of a starting player whose fields this one takes over, unless it has its own
//   "skipsTutorial"   whether the player gets what the configuration's "skipTutorial" names
//   "items"           a list of reward texts
//   "profile"         a piece of a profile, which is laid over the new one: maps are merged, lists are replaced
//   "daysAgo"         how old the account is. It and its events are made as of then, and the first login catches up
//   "sprintProgress"  the points in those events, by their ids
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "meta/rules/messages.h"

namespace game {

class StartingPlayer {
 public:
  // An empty name stands for a brand-new player. An unknown one raises an error that lists the names there are.
  StartingPlayer(const std::filesystem::path& content, const std::string& name);

  Profile CreateProfile(const Config& config) const;

 private:
  bool _skipsTutorial = false;
  std::vector<std::string> _items;
  std::string _profile = "{}";  // JSON
  int _daysAgo = 0;
  std::map<std::string, int> _sprintProgress;
};

}  // namespace game
