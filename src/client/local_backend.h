#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/tasks/task.h"

namespace game {

struct LocalBackend {
  static constexpr int kUsualPort = 7350;

  int port = kUsualPort;
  std::vector<std::string> options;  // of its program
  // Holds the backend's log. Clients lock that file, and the backend ends when no lock is left. The folder is the same
  // for all of a user's clients, so it is found before a client chooses its own data folder.
  std::filesystem::path folder = PrivateFolder();

  // Another user of this machine may have a backend of his own at these ports, or some program may use them. Then it
  // goes to others, where this user's clients find each other's.
  void LeavePortsOfOthers();

  // Each starting player has a stand-in of its own, whose new accounts begin as that player. An unknown name raises an
  // error that lists the names there are.
  static LocalBackend OfStartingPlayer(const std::string& name);

  std::filesystem::path LogFile() const;

 private:
  static std::filesystem::path PrivateFolder();  // Nobody else can write there.
};

// Where the data of that player's client and stand-in lie, below the present data folder.
std::filesystem::path FolderOfStartingPlayer(const std::string& name);

// Has a stand-in backend run on this machine: starts the one beside this program whenever the port doesn't answer. It
// ends with the last client that has called this, however that ends. The task ends when it answers, and is false when
// none can be started.
Task<bool> EnsureLocalBackend(const LocalBackend& backend);

}  // namespace game
