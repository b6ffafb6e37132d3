/*
 * Checks the storage classes mostly against real files, each test in a temporary folder of its
 * own. A second object over the same files stands for the next start of the program, because the
 * first may answer from memory. Failures are brought about on purpose, by a disk without room, a
 * killed process or damaged texts. No frame loop runs by itself here, so tests that wait for
 * asynchronous saves must turn the frames themselves.
 */
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <numeric>
#include <thread>

#include "framework/storage/base64.h"
#include "framework/storage/build_settings.h"
#include "framework/storage/data_provider.h"
#include "framework/storage/dump_files.h"
#include "framework/storage/player_prefs_wrap.h"
#include "framework/storage/string_cipher.h"
#include "framework/testing/fake_clock.h"
#include "framework/testing/test_log.h"
#include "platform/core/container.h"
#include "platform/storage/files.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/full_disk.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// Runs frames by hand until the tasks are done, with short sleeps that leave time to other
// threads. There is no time limit: a task that never ends hangs the test.
void RunUntilDone(const std::vector<Task<>>& tasks) {
  for (const auto& task : tasks)
    while (!task.IsDone()) {
      FrameLoop::RunFrame(1ms);
      std::this_thread::sleep_for(100us);
    }
}

class DataStorageTest : public ::testing::Test {
 protected:
  // Each call makes a new storage, which knows only what is in the folder.
  std::shared_ptr<FileDataStorage> Open() const { return New<FileDataStorage>(folder.Path()); }

  const TemporaryFolder folder;
};

TEST_F(DataStorageTest, ABurstOfSavesEndsWithTheLast) {
  const auto storage = Open();
  std::vector<Task<>> saves;
  for (int i = 0; i <= 50; ++i) {
    saves.push_back(storage->SetAsync("a", std::to_string(i)));
    // The last round has i = 50, which is even, so "b" ends as an empty text and must have no
    // file.
    saves.push_back(storage->SetAsync("b", i % 2 == 0 ? "" : "odd"));
  }
  // Overtakes the saves that are still waiting. None of them may write its older value over this
  // one later.
  storage->Set("a", "at once");
  EXPECT_EQ(Open()->Get("a"), "at once");
  RunUntilDone(saves);
  EXPECT_EQ(Open()->Get("a"), "at once");
  EXPECT_FALSE(std::filesystem::exists(folder.Path() / "b.save"));

  // The program may end before the frame in which a save would have had its turn.
  saves = {storage->SetAsync("a", "first"), storage->SetAsync("a", "last")};
  // No frame has run since the two saves, so it is up to Dispose to write the last value.
  storage->Dispose();
  EXPECT_EQ(Open()->Get("a"), "last");
  // The tasks must still come to an end after the storage was disposed of.
  RunUntilDone(saves);
}

TEST_F(DataStorageTest, AFullDiskKeepsTheOldValueUntilThereIsRoom) {
  const auto storage = Open();
  storage->Set("a", "old");
  {
    // The long texts of 2000 characters don't fit into this room.
    const FullDisk disk(1000);
    const std::string tooLong(2000, 'x');
    EXPECT_THROW(storage->Set("a", tooLong), Exception);
    const std::vector saves{storage->SetAsync("a", tooLong + "1"), storage->SetAsync("a", tooLong + "2")};
    RunUntilDone(saves);
    // Both saves fail, also the one that was replaced by a newer value before its turn.
    for (const auto& save : saves) EXPECT_THROW(save.Result(), Exception);
    // The storage goes on with the newest value in memory, while the file still holds the old one
    // whole.
    EXPECT_EQ(storage->Get("a"), tooLong + "2");
    EXPECT_EQ(Open()->Get("a"), "old");
  }
  // There is room again, and disposing writes the remembered value without another Set.
  storage->Dispose();
  EXPECT_EQ(Open()->Get("a"), std::string(2000, 'x') + "2");
}

// Another process saves without pause until it is killed. What it reported as saved is there, whole.
TEST_F(DataStorageTest, AKilledProcessLosesNothing) {
  // Long enough that the kill may well fall into the middle of a write.
  constexpr std::size_t kLength = 200'000;
  for (int round = 0; round < 10; ++round) {
    int reports[2];
    ASSERT_EQ(pipe(reports), 0);
    const auto child = fork();
    // The child never leaves this loop except by _exit or the kill, so it doesn't run the
    // destructor of the folder that the parent still uses.
    if (child == 0) {
      const auto storage = Open();
      for (char i = 'a';; i = i == 'z' ? 'a' : static_cast<char>(i + 1)) {
        storage->Set("value", std::string(kLength, i));
        // Reports a letter only after its Set has returned.
        if (write(reports[1], &i, 1) != 1) _exit(1);
      }
    }
    char saved = 0;
    // Waits for the first report, so at least one whole value is there before the kill.
    ASSERT_EQ(read(reports[0], &saved, 1), 1);
    // Delays of 0 to 9 ms let the kill hit different moments of a save.
    std::this_thread::sleep_for(1ms * round);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    // While this process held a writing end itself, the loop below would wait forever instead of
    // seeing the end of the pipe.
    close(reports[1]);
    // Leaves the last reported letter in saved.
    while (read(reports[0], &saved, 1) == 1) {
    }
    close(reports[0]);

    const auto value = Open()->Get("value");
    // The child may have been killed between saving and reporting. After a report of 'c', the file
    // holds either only 'c' or only 'd'.
    const char next = saved == 'z' ? 'a' : static_cast<char>(saved + 1);
    EXPECT_TRUE(value == std::string(kLength, saved) || value == std::string(kLength, next));
  }
}

TEST_F(DataStorageTest, TakesFilesAsTheyAre) {
  // A folder by the name of a save can't be read as a file, which stands for any unreadable save.
  std::filesystem::create_directory(folder.Path() / "unreadable.save");
  // The three bytes in front are the UTF-8 byte order mark, which must not become part of the
  // value.
  std::ofstream(folder.Path() / "a.b.save") << "\xEF\xBB\xBFtext";
  // What an interrupted write leaves behind must not be taken for the value of "a".
  std::ofstream(folder.Path() / "a.save.tmp") << "half of";
  auto& log = TestLog::Install();
  log.Clear();
  const auto storage = Open();
  EXPECT_THAT(log.Text(), ::testing::HasSubstr("unreadable begins anew"));
  EXPECT_EQ(storage->Get("a.b"), "text");
  EXPECT_EQ(storage->Get("a"), "");
  EXPECT_EQ(storage->Get("unreadable"), "");
  // A key must not lead out of the storage's folder.
  EXPECT_THROW(storage->Set("../a", "outside"), ArgumentException);
}

struct Record {
  std::string Name;
  std::vector<int> Levels;
  // These names are the keys in the JSON texts further down.
  void Visit(Fields& fields) {
    fields("Name", Name);
    fields("Levels", Levels);
  }
  bool operator==(const Record&) const = default;
};

// Holds the texts just as the provider hands them over, so that a test can look at them and put in
// others.
class MemoryStorage final : public Implements<IDataStorage> {
 public:
  // Asking for a missing key adds an empty entry, so entries must be counted before the first Get.
  std::string Get(const std::string& key) override { return texts[key]; }
  void Set(const std::string& key, std::string value) override { texts[key] = value; }
  Task<> SetAsync(std::string key, std::string value) override {
    Set(key, value);
    return CompletedTask();
  }
  std::map<std::string, std::string> texts;
};

TEST(DataProviderTest, ReadsWhatItWroteAndWhatEarlierVersionsWrote) {
  const TemporaryFolder folder;
  const auto passwordFile = folder.Path() / "password";
  const auto settingsFile = folder.Path() / "settings.json";
  const auto storage = New<MemoryStorage>();
  // Each start has a new encoder, which must find its password again, while the stored texts
  // remain.
  const auto start = [&] {
    return New<DataProviderBase>(storage, New<JsonSerializer>(), New<CryptEncoder>(passwordFile, settingsFile));
  };
  const Record record{"Gr\u00F6\u00DFe", {1, 2, 3}};

  auto provider = start();
  provider->Set("flag", true);
  provider->Set("record", record);
  provider->Set("text", std::string("plain"));
  // An empty key stores nothing, hence three texts below.
  provider->Set("", 5);
  EXPECT_EQ(storage->texts.size(), 3);
  // Salt, initialisation vector and one encrypted block of 32 bytes each make 96 bytes, which are
  // 128 characters in Base64.
  EXPECT_EQ(storage->texts["flag"].size(), 128);
  provider = start();  // with the password that was drawn
  EXPECT_TRUE(provider->Get<bool>("flag"));
  EXPECT_EQ(provider->Get<Record>("record"), record);
  EXPECT_EQ(provider->Get<std::string>("text"), "plain");
  EXPECT_EQ(std::filesystem::status(passwordFile).permissions(),
            std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);

  std::ofstream(settingsFile) << R"({"GAME_CIPHER_PASSWORD": "P4ss, w0rd!"})";
  provider = start();  // The files of this installation need its own password.
  EXPECT_TRUE(provider->Get<bool>("flag"));
  // Without the installation's own password, that of the settings counts from the next start.
  std::filesystem::remove(passwordFile);
  provider = start();
  storage->texts = {
      {"encrypted",
       "AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8gISIjJCUmJygpKissLS4vMDEyMzQ1Njc4OTo7PD0+P60MBywCGwBrI0GPsezqGbwm"
       "Yd/D5P47gt2HuaqTQNiOTylLUi/S37+1ZQX7o1xdxAckkdF1qCRTg5LCXWsYzUE="},
      {"never encrypted", R"({"Name":"Größe","Levels":[1,2,3]})"},
      {"damaged", R"({"Name":"half)"},
      {"of another type", "[true]"}};
  // This text is readable only with the settings' password.
  EXPECT_EQ(provider->Get<Record>("encrypted"), record);
  // Decode fails here and returns the text as it is, which is already the JSON.
  EXPECT_EQ(provider->Get<Record>("never encrypted"), record);
  // Whatever can't be read as a Record gives an empty one instead of an error.
  for (const auto* key : {"damaged", "of another type", "missing", ""}) EXPECT_EQ(provider->Get<Record>(key), Record());
  // A password from the settings isn't copied into the installation's file.
  EXPECT_FALSE(exists(passwordFile));
}

// Whoever only notes something goes on without it.
TEST(DataProviderTest, ASaveWithoutRoomForThePasswordFailsInItsTask) {
  const TemporaryFolder folder;
  // The folder "missing" doesn't exist, so the drawn password can't be written.
  const auto encoder = New<CryptEncoder>(folder.Path() / "missing/password", folder.Path() / "settings.json");
  const auto provider = New<DataProviderBase>(New<MemoryStorage>(), New<JsonSerializer>(), encoder);
  // The error must arrive in the task and not be thrown by the call itself.
  const auto save = provider->SetAsync("flag", true);
  EXPECT_TRUE(save.Error());
}

TEST(Base64Test, ReadsWhatItWritesAndNothingElse) {
  // The lengths 0 to 3 cover each padding: none, "==", "=" and none again.
  for (const std::string bytes : {"", "A", "AB", "ABC"}) EXPECT_EQ(FromBase64(ToBase64(bytes)), bytes);
  // In turn: padding left out, a line end behind it, "=" in the middle, and nothing but padding.
  for (const std::string text : {"QUI", "QUI=\n", "Q=JD", "===="})
    EXPECT_THROW(FromBase64(text), FormatException) << text;
}

TEST(AesToolTest, DecryptsOrSaysWhyNot) {
  std::vector<std::uint8_t> key(32);
  std::iota(key.begin(), key.end(), 0);
  // The first 16 bytes of the key serve as the initialisation vector as well.
  std::vector<std::uint8_t> data(key.begin(), key.begin() + 16);
  data.insert(data.end(),
              {0xe9, 0x8b, 0x50, 0xda, 0xff, 0xee, 0x0c, 0x8e, 0x52, 0x7b, 0xba, 0x78, 0x59, 0xe8, 0x37, 0x13});
  EXPECT_THAT(AesTool::Decrypt(key, data), ::testing::ElementsAre('a', 'b', 'c'));

  // The key is wrong too, but empty data is reported first.
  EXPECT_THROW(AesTool::Decrypt({}, {}), ArgumentNullException);
  EXPECT_THROW(AesTool::Decrypt(std::vector<std::uint8_t>(31), data), ArgumentException);
  EXPECT_THROW(AesTool::Decrypt(std::vector<std::uint8_t>(32), data), FormatException);
  // The sizes must fall, as resize only cuts here: 31 leaves an incomplete block, 16 the vector
  // alone, 15 not even that.
  for (const auto size : {31, 16, 15}) {
    data.resize(size);
    EXPECT_THROW(AesTool::Decrypt(key, data), FormatException) << size;
  }
}

class PlayerPrefsTest : public ::testing::Test {
 protected:
  PlayerPrefsTest() { Restart(); }
  ~PlayerPrefsTest() override { PlayerPrefs::Save(); }  // while there is still a folder for it
  // Opens the same file again, as a new start of the program would.
  void Restart() const { PlayerPrefs::Open(folder.Path() / "preferences.json"); }

  const TemporaryFolder folder;
};

template <class T>
void ExpectToLast(T defaultValue, T value, const std::function<void()>& restart) {
  {
    // This setting ends with its block, so the value read after the restart can't come from its
    // cache.
    PlayerPrefsWrapOf<T> setting("key", defaultValue, nullptr, true);
    EXPECT_EQ(setting.Value(), defaultValue);
    // Reading the default must not have stored it.
    EXPECT_FALSE(setting.Exists());
    setting.SetValue(value);
  }
  restart();
  PlayerPrefsWrapOf<T> setting("key", defaultValue);
  EXPECT_EQ(setting.Value(), value);
  PlayerPrefsWrap::DeleteAll();
  // The setting had cached the value, so DeleteAll must have reached its cache too.
  EXPECT_EQ(setting.Value(), defaultValue);
}

TEST_F(PlayerPrefsTest, KeepsEachTypeOverARestart) {
  const auto restart = [this] { Restart(); };
  ExpectToLast<bool>(true, false, restart);
  ExpectToLast<int>(5, -2147483647, restart);
  ExpectToLast<float>(0.5f, 0.1f, restart);
  ExpectToLast<float>(0.5f, 2.0f, restart);
  // This is -(2^53 + 1), which a double can't hold exactly; a way through one would change it.
  ExpectToLast<std::int64_t>(42, -9'007'199'254'740'993, restart);
  // Quotes, a line end and a letter beyond ASCII must survive the JSON file.
  ExpectToLast<std::string>("default", "\"\u00FC\"\n", restart);
}

TEST_F(PlayerPrefsTest, WhatFindsNoRoomIsSavedLater) {
  PlayerPrefsWrapInt setting("key", 0, nullptr, true);
  {
    const FullDisk full(0);
    // A setting that saves instantly doesn't raise an error when the disk is full; the change
    // waits for the next Save.
    EXPECT_NO_THROW(setting.SetValue(1));
  }
  PlayerPrefs::Save();
  Restart();
  EXPECT_EQ(PlayerPrefs::GetInt("key"), 1);
}

// On two computers with the same home folder, for example.
TEST_F(PlayerPrefsTest, TwoGamesKeepEachOthersChanges) {
  for (const auto* const key : {"common", "gone"}) PlayerPrefs::SetInt(key, 1);
  PlayerPrefs::Save();
  // Stands for the other game, which writes the file after this one has read it.
  ReplaceFile(folder.Path() / "preferences.json", R"({"common": 2, "gone": 1, "theirs": 3})");
  PlayerPrefs::SetInt("own", 4);
  PlayerPrefs::DeleteKey("gone");
  // Only this game's own changes go into the file: "own" is added and "gone" removed, while
  // "common" keeps the other's 2.
  PlayerPrefs::Save();
  Restart();
  const std::pair<const char*, int> expected[] = {{"common", 2}, {"gone", 0}, {"theirs", 3}, {"own", 4}};
  for (const auto& [key, value] : expected) EXPECT_EQ(PlayerPrefs::GetInt(key), value) << key;
}

TEST_F(PlayerPrefsTest, ReadsWhatOtherCodeWrote) {
  PlayerPrefs::SetInt("5", 5);
  PlayerPrefs::SetInt("-1", -1);
  PlayerPrefs::SetString("text", "12 apples");
  EXPECT_TRUE(PlayerPrefsWrapBool("5", false));
  EXPECT_FALSE(PlayerPrefsWrapBool("-1", true));
  // A text that is no number gives 0 as a long, but as an int, in the next line, the default.
  EXPECT_EQ(PlayerPrefsWrapLong("text", 42), 0);
  EXPECT_EQ(PlayerPrefsWrapInt("text", 42), 42);
}

TEST_F(PlayerPrefsTest, CallsBackWithEveryValue) {
  std::vector<int> values;
  // The first 1 comes from the constructor; the second 2 shows that an equal value is reported
  // too.
  PlayerPrefsWrapInt setting("key", 1, [&](int value) { values.push_back(value); });
  setting.SetValue(2);
  setting.SetValue(2);
  EXPECT_THAT(values, ::testing::ElementsAre(1, 2, 2));
}

TEST(DumpFilesTest, DumpsThatAreTooOldGo) {
  const TemporaryFolder folder;
  // In milliseconds, hence the 1000000 seconds in the file name below.
  const FakeClock clock(1'000'000'000);
  const DumpChecker checker{folder.Path() / "dumps", 60};
  EXPECT_TRUE(checker.TryCreateFolderIfNotExist());
  // False means that nothing was created, here because the folder is already there.
  EXPECT_FALSE(checker.TryCreateFolderIfNotExist());
  const auto write = [&](const std::string& prefix, std::chrono::seconds age) {
    std::filesystem::path path;
    EXPECT_TRUE((DumpWriter{checker.directoryPath, prefix, "txt"}.TryWriteData(prefix, path)));
    // The file system stamps files by the real clock, so the age has to be set against the fake
    // one.
    last_write_time(path, std::chrono::file_clock::from_sys(DeviceClock::UtcNow() - age));
    return path;
  };
  // Exactly the lifetime of 60 seconds is still young enough; one more is too old.
  const auto young = write("young", 60s);
  const auto old = write("old", 61s);
  EXPECT_EQ(young.filename(), "young_1000000.txt");
  checker.ClearOldFiles();
  EXPECT_EQ(ReadFile(young), "young");
  EXPECT_FALSE(exists(old));
}

TEST(BuildSettingsTest, AreBroughtByAFileAndOverriddenByTheEnvironment) {
  const TemporaryFolder folder;
  const auto file = folder.Path() / "BuildSettings.json";
  const auto get = [&] { return BuildSettings::Get("GAME_TEST_URL", file); };
  EXPECT_EQ(get(), "");
  ReplaceFile(file, R"({"GAME_TEST_URL": "https://file.test"})");
  EXPECT_EQ(get(), "https://file.test");
  setenv("GAME_TEST_URL", "https://variable.test", 1);
  EXPECT_EQ(get(), "https://variable.test");
  // A variable goes before the file, so it must be gone for the broken file to be read.
  unsetenv("GAME_TEST_URL");
  ReplaceFile(file, "{");
  EXPECT_EQ(get(), "");
}

}  // namespace
}  // namespace game
