#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace game {

class BackendStart;

struct LocalBackend {
  static constexpr int kUsualPort = 7350;

  int port = kUsualPort;
  std::vector<std::string> options;
  // Holds the backend's log. Clients lock that file, and the backend ends when no lock is left. The folder is the same
  // for all of a user's clients, so it is found before a client chooses its own data folder.
  std::filesystem::path folder = PrivateFolder();
  std::filesystem::path program = ProgramBesideThis();

  // Another user of this machine may have a backend of his own at these ports, or some program may use them. Then it
  // goes to others, where this user's clients find each other's.
  void LeavePortsOfOthers();

  // Each starting player has a stand-in of its own, whose new accounts begin as that player. An unknown name raises an
  // error that lists the names there are.
  static LocalBackend OfStartingPlayer(const std::string& name);

  std::filesystem::path LogFile() const;

 private:
  static std::filesystem::path PrivateFolder();  // Nobody else can write there.
  static std::filesystem::path ProgramBesideThis();
};

// Where the data of that player's client and stand-in lie, below the present data folder.
std::filesystem::path FolderOfStartingPlayer(const std::string& name);

// Has a stand-in backend run on this machine: starts one whenever the port doesn't answer. It ends with the last client
// that has called this, however that ends. The task ends when it answers, or when none can be started.
std::shared_ptr<BackendStart> EnsureLocalBackend(const LocalBackend& backend);

}  // namespace game
