#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "client/testing/program.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

bool Run(const std::string& command) { return std::system((command + " >/dev/null 2>&1").c_str()) == 0; }

bool Lock() {
  return Run(
      "dbus-send --print-reply --dest=org.freedesktop.secrets /org/freedesktop/secrets "
      "org.freedesktop.Secret.Service.Lock array:objpath:/org/freedesktop/secrets/aliases/default");
}

// The next who looks for the keyring starts it anew, and finds it locked. It gets some time to write its file.
bool LogOut() {
  return Lock() &&
         Run("sleep 2; kill $(dbus-send --print-reply=literal --dest=org.freedesktop.DBus / "
             "org.freedesktop.DBus.GetConnectionUnixProcessID string:org.freedesktop.secrets | grep -o '[0-9]*$')");
}

bool DeleteKeyring() {
  return Run(
      "dbus-send --print-reply --dest=org.freedesktop.secrets /org/freedesktop/secrets/aliases/default "
      "org.freedesktop.Secret.Collection.Delete");
}

bool AsksForPassword() { return Run("xdotool search --onlyvisible --class gcr-prompter"); }

// Presses these keys as soon as the keyring asks for its password.
bool Answer(const std::string& keys) {
  return Eventually(&AsksForPassword) && Run("sleep 1; xdotool key --delay 50 " + keys) &&
         Eventually([] { return !AsksForPassword(); });
}

class KeyringDesk : public testing::Test {
 protected:
  // Starts the client, and ends it once it has logged in or failed to.
  void Play(const std::string& keys, const std::string& outcome) {
    Program client("", "--headless " + _backend.Option(), _folder.Path() / _data);
    EXPECT_TRUE(Answer(keys)) << outcome;
    EXPECT_TRUE(client.Logs(outcome)) << client.Log();
    kill(client.Id(), SIGTERM);
    EXPECT_EQ(client.ExitCode(), 0);
  }

  const SharedBackend _backend;
  const TemporaryFolder _folder;
  std::string _data = "data";
};

TEST_F(KeyringDesk, AnAccountWaitsForItsKeyringAndEndsWithIt) {
  const std::string signUp = "SignUp</color>\" call successful";
  const std::string signIn = "SignIn</color>\" call successful";
  {
    Program other("", "--headless " + _backend.Option());  // asks at the same time
    Play("p w Tab p w Return", signUp);                    // There is no keyring yet, and its password is chosen.
    EXPECT_TRUE(other.Logs(signUp)) << other.Log();
  }

  ASSERT_TRUE(LogOut());
  Play("Escape", "The credentials can't be read");
  std::filesystem::rename(_folder.Path() / _data, _folder.Path() / "moved");
  _data = "moved";
  Play("p w Return", signIn);

  ASSERT_TRUE(DeleteKeyring());
  Play("n e w Tab n e w Return", signUp);

  ASSERT_TRUE(Lock());
  Program client("", "--headless " + _backend.Option(), _folder.Path() / _data);
  ASSERT_TRUE(Eventually(&AsksForPassword));
  kill(client.Id(), SIGTERM);
  EXPECT_EQ(client.ExitCode(), 0);
}

}  // namespace
}  // namespace game
