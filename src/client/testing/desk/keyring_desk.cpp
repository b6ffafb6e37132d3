#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "client/testing/program.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

constexpr auto kUnreadable = "The credentials can't be read";

bool Run(const std::string& command) { return std::system(("{ " + command + "; } >/dev/null 2>&1").c_str()) == 0; }

bool Lock() {
  return Run(
      "dbus-send --print-reply --dest=org.freedesktop.secrets /org/freedesktop/secrets "
      "org.freedesktop.Secret.Service.Lock array:objpath:/org/freedesktop/secrets/aliases/default");
}

// Ends the program that offers this on the bus, if there is one.
bool End(const std::string& name) {
  return Run(
      "kill $(dbus-send --print-reply=literal --dest=org.freedesktop.DBus / "
      "org.freedesktop.DBus.GetConnectionUnixProcessID string:" +
      name + " | grep -o '[0-9]*$')");
}

// The next who looks for the keyring starts it anew, and finds it locked. It gets some time to write its file.
bool LogOut() { return Lock() && Run("sleep 2") && End("org.freedesktop.secrets"); }

bool DeleteKeyring() {
  return Run(
      "dbus-send --print-reply --dest=org.freedesktop.secrets /org/freedesktop/secrets/aliases/default "
      "org.freedesktop.Secret.Collection.Delete");
}

bool AsksForPassword() { return Run("xdotool search --onlyvisible --class gcr-prompter"); }

bool Answer(const std::string& keys) {
  return Run("sleep 1; xdotool key --delay 50 " + keys) && Eventually([] { return !AsksForPassword(); });
}

class KeyringDesk : public testing::Test {
 protected:
  // A question that outlasts its client keeps the keyboard, and a battle then lets the pointer go.
  void TearDown() override { End("org.gnome.keyring.SystemPrompter"); }

  // The program that asks for passwords ends ten seconds after the last one, and a question that comes just then is
  // lost. Each client has a new one.
  Program Start() {
    End("org.gnome.keyring.SystemPrompter");
    std::filesystem::remove(_folder.Path() / _data / "logs.log");  // of the client before
    return {"", "--headless " + _backend.Option(), _folder.Path() / _data};
  }

  // Starts the client, answers the keyring's questions, and ends the client once it has logged in or failed to. The
  // keyring takes one password in 256 for a refusal, where the key between it and the program that asks begins with a
  // zero, and the player does it all again.
  void Play(const std::string& keys, const std::string& outcome) {
    std::string log;
    const auto isLogged = [&](const std::string& text) { return log.find(text) != std::string::npos; };
    for (int tries = 0; tries < 3; ++tries) {
      Program client = Start();
      EXPECT_TRUE(Eventually([&] {
        if (AsksForPassword()) Answer(keys);
        log = client.Log();
        return isLogged("State Authenticating was for");
      }));
      kill(client.Id(), SIGTERM);
      EXPECT_EQ(client.ExitCode(), 0);
      const bool isInFile = isLogged("Credentials lie in a file");
      if (isInFile) std::filesystem::remove(_folder.Path() / _data / "credentials.json");
      if (keys == "Escape" || (!isInFile && !isLogged(kUnreadable))) break;
    }
    EXPECT_TRUE(isLogged(outcome)) << log;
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
  Play("Escape", kUnreadable);
  std::filesystem::rename(_folder.Path() / _data, _folder.Path() / "moved");
  _data = "moved";
  Play("p w Return", signIn);

  ASSERT_TRUE(DeleteKeyring());
  Play("n e w Tab n e w Return", signUp);

  ASSERT_TRUE(Lock());
  Program client = Start();
  ASSERT_TRUE(Eventually(&AsksForPassword));
  kill(client.Id(), SIGTERM);
  EXPECT_EQ(client.ExitCode(), 0);
}

}  // namespace
}  // namespace game
