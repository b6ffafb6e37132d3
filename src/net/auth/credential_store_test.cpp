/*
 * Checks where credentials end up, keyring or file, and whose account a folder finds after it was
 * moved, copied, swapped or shared. Another store opened on the same folder plays the next start
 * of the program or a second client, so what it reads has been through the file or the keyring.
 * Background work moves on only while frames run, so the helpers run them by hand until nothing is
 * left in the background. The fake keyring belongs to the test and outlives single stores, as the
 * system's keyring outlives a run.
 */
#include "net/auth/credential_store.h"

#include <gtest/gtest.h>

#include <map>
#include <semaphore>

#include "platform/core/errors.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/full_disk.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

// A keyring that works, stays locked or isn't there.
struct FakeKeyring {
  std::map<std::string, std::string> texts;
  bool isLocked = false;
  bool isMissing = false;

  // Both functions point to this object, so a flag that a test changes later also counts for
  // stores that are already open, and the object has to stay where it is while they use it.
  Keyring Functions() {
    return {[this](const std::string& place) {
              if (isMissing || isLocked) throw Exception("No keyring");
              // An unknown place gives an empty text, which the store takes for a place where
              // nothing lies yet.
              return texts[place];
            },
            [this](const std::string& place, const std::string& text) {
              // A lock needs no check here, because the store loads before it stores, and that
              // load fails first.
              if (isMissing) throw Exception("No keyring");
              texts[place] = text;
            }};
  }
};

// What the store has to save is in the keyring afterwards.
void RunFramesUntilSaved() {
  // At least one frame runs, even when nothing is in the background yet.
  do FrameLoop::RunFrame(std::chrono::milliseconds(1));
  while (IsWorkingInBackground());
}

bool Unlock(ICredentialStore& store) {
  const auto task = store.Unlock();
  while (!task.IsDone()) RunFramesUntilSaved();
  // Unlock ends by starting a save that it doesn't wait for. Values set before it reach their
  // place only in these frames.
  RunFramesUntilSaved();
  return !task.Error();
}

void Set(ICredentialStore& store, const ICredentialStore::Values& values) {
  store.Set(values);
  RunFramesUntilSaved();
}

TEST(CredentialStoreTest, StaysWhereItBegan) {
  const struct {
    bool beginsWithKeyring;
    bool hasKeyringLater;
    bool isReadable;
  } cases[] = {{true, true, true}, {true, false, false}, {false, true, true}, {false, false, true}};
  // The second case must fail rather than change to the file: the record says that the account is
  // in the keyring. In the third the file stays the place although a keyring has turned up.
  for (const auto& [beginsWithKeyring, hasKeyringLater, isReadable] : cases) {
    const TemporaryFolder folder;
    FakeKeyring keyring;
    keyring.isMissing = !beginsWithKeyring;
    const auto first = OpenCredentialStore(folder.Path(), keyring.Functions());
    // Set before Unlock, the value is only kept in memory. Unlock keeps it and then saves it.
    first->Set({{"early", "1"}});
    ASSERT_TRUE(Unlock(*first));
    Set(*first, {{"late", "hush-hush"}});

    const auto file = folder.Path() / "credentials.json";
    EXPECT_EQ(ReadFile(file).find("hush") != std::string::npos, !beginsWithKeyring);
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));

    keyring.isMissing = !hasKeyringLater;
    const auto second = OpenCredentialStore(folder.Path(), keyring.Functions());
    EXPECT_EQ(Unlock(*second), isReadable);
    EXPECT_EQ(second->Get("early") + second->Get("late"), isReadable ? "1hush-hush" : "");
    if (!isReadable) {  // and once the keyring is back, so is the account
      keyring.isMissing = false;
      keyring.isLocked = true;
      // A failed Unlock leaves the place unset, so the same store can try again.
      EXPECT_FALSE(Unlock(*second));
      keyring.isLocked = false;
      EXPECT_TRUE(Unlock(*second));
      EXPECT_EQ(second->Get("late"), "hush-hush");
    }
  }
}

TEST(CredentialStoreTest, AccountsMoveWithTheirFolderAndEndWithTheirKeyring) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder.Path() / "old");
  FakeKeyring keyring;
  const auto first = OpenCredentialStore(folder.Path() / "old", keyring.Functions());
  ASSERT_TRUE(Unlock(*first));
  Set(*first, {{"id", "anna"}});
  ReplaceFile(folder.Path() / "old/credentials.json", R"({"place": 1, "values": {}})");  // as earlier clients wrote it
  // This start finds the account under the file's path, since the record has no name, and writes
  // that path into it. Without this, the folder would have nothing after its move that leads back
  // to the old place.
  ASSERT_TRUE(Unlock(*OpenCredentialStore(folder.Path() / "old", keyring.Functions())));
  std::filesystem::rename(folder.Path() / "old", folder.Path() / "new");
  const auto moved = OpenCredentialStore(folder.Path() / "new", keyring.Functions());
  ASSERT_TRUE(Unlock(*moved));
  EXPECT_EQ(moved->Get("id"), "anna");

  // The record still points to the keyring, but nothing lies there now. The store then begins with
  // no values instead of failing, and has to save new ones as usual.
  keyring.texts.clear();
  const auto next = OpenCredentialStore(folder.Path() / "new", keyring.Functions());
  ASSERT_TRUE(Unlock(*next));
  EXPECT_EQ(next->Get("id"), "");
  Set(*next, {{"id", "berta"}});
  const auto last = OpenCredentialStore(folder.Path() / "new", keyring.Functions());
  ASSERT_TRUE(Unlock(*last));
  EXPECT_EQ(last->Get("id"), "berta");
}

TEST(CredentialStoreTest, ACopiedFolderHasTheAccountAndLeavesTheFirstOnesAlone) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder.Path() / "first");
  FakeKeyring keyring;
  const auto first = OpenCredentialStore(folder.Path() / "first", keyring.Functions());
  ASSERT_TRUE(Unlock(*first));
  Set(*first, {{"id", "anna"}});
  // The copied record still names the first folder's file as its place in the keyring.
  std::filesystem::copy(folder.Path() / "first", folder.Path() / "copy");
  // In the first round the copy takes over "anna" from the first folder's place, keeps it under
  // its own path and changes it to "berta". In the second round its record names its own path, so
  // it finds "berta".
  for (const auto* const id : {"anna", "berta"}) {
    const auto copy = OpenCredentialStore(folder.Path() / "copy", keyring.Functions());
    ASSERT_TRUE(Unlock(*copy));
    EXPECT_EQ(copy->Get("id"), id);
    Set(*copy, {{"id", "berta"}});
  }
  const auto again = OpenCredentialStore(folder.Path() / "first", keyring.Functions());
  ASSERT_TRUE(Unlock(*again));
  EXPECT_EQ(again->Get("id"), "anna");
}

TEST(CredentialStoreTest, FoldersThatSwapTheirNamesKeepTheirAccounts) {
  const TemporaryFolder folder;
  FakeKeyring keyring;
  const auto open = [&](const std::string& name) {
    const auto store = OpenCredentialStore(folder.Path() / name, keyring.Functions());
    EXPECT_TRUE(Unlock(*store));
    return store;
  };
  for (const std::string name : {"anna", "berta"}) {
    std::filesystem::create_directory(folder.Path() / name);
    Set(*open(name), {{"id", name}});
  }
  // Now each record names a path that exists but belongs to the other folder, so a check for
  // existence alone would take the wrong account for its own.
  std::filesystem::rename(folder.Path() / "anna", folder.Path() / "other");
  std::filesystem::rename(folder.Path() / "berta", folder.Path() / "anna");
  std::filesystem::rename(folder.Path() / "other", folder.Path() / "berta");
  // At the first start "anna" finds its own path taken by the other account, and puts its text
  // under that path with an apostrophe added. That leaves the old text for "berta" to find. The
  // second start has to come to the same names from the records written by the first.
  for (int start = 0; start < 2; ++start) {
    EXPECT_EQ(open("anna")->Get("id"), "berta");
    EXPECT_EQ(open("berta")->Get("id"), "anna");
  }
}

TEST(CredentialStoreTest, AFolderThatComesAndGoesHasAnAccountOnEachComputer) {
  const TemporaryFolder folder;
  auto place = folder.Path() / "stick";
  std::filesystem::create_directory(place);
  struct {
    std::string id;
    std::filesystem::path place;
    FakeKeyring keyring;
  } computers[] = {{"anna", folder.Path() / "first", {}}, {"berta", folder.Path() / "second", {}}};
  // On later visits the record names the other computer's path, under which this keyring has
  // nothing. The store then falls back to what lies under the folder's present path, which is this
  // computer's account.
  for (const bool isFirstVisit : {true, false, false}) {
    for (auto& computer : computers) {
      std::filesystem::rename(place, computer.place);
      place = computer.place;
      const auto store = OpenCredentialStore(place, computer.keyring.Functions());
      ASSERT_TRUE(Unlock(*store));
      EXPECT_EQ(store->Get("id"), isFirstVisit ? "" : computer.id);
      Set(*store, {{"id", computer.id}});
    }
  }
}

TEST(CredentialStoreTest, TheSecondClientOfAFolderWaitsAndFindsTheAccount) {
  for (const bool hasKeyring : {false, true}) {
    const TemporaryFolder folder;
    FakeKeyring keyring;
    keyring.isMissing = !hasKeyring;
    const auto first = OpenCredentialStore(folder.Path(), keyring.Functions());
    const auto second = OpenCredentialStore(folder.Path(), keyring.Functions());
    // The second client has read an empty store by now, so it can find the account later only if
    // it reads again.
    ASSERT_TRUE(Unlock(*second));
    auto signUp = first->Reserve();
    const auto turn = second->Reserve();
    ASSERT_TRUE(Unlock(*first));
    Frames(20);
    EXPECT_FALSE(turn.IsDone());

    first->Set({{"id", "anna"}});
    // This gives up the test's hold on the lock. With a keyring, the save that Set began holds it
    // too, so the second client's turn comes only when the account is stored.
    signUp = {};
    Finish(turn);
    // Its Reserve has forgotten the place and the values, as nothing was unsaved. Otherwise Unlock
    // would return at once with the old, empty values.
    ASSERT_TRUE(Unlock(*second));
    EXPECT_EQ(second->Get("id"), "anna");
  }
}

// They may play with different backends, for each of which there is an account.
TEST(CredentialStoreTest, TwoClientsOfAFolderKeepEachOthersAccounts) {
  for (const bool hasKeyring : {false, true}) {
    const TemporaryFolder folder;
    FakeKeyring keyring;
    keyring.isMissing = !hasKeyring;
    const auto first = OpenCredentialStore(folder.Path(), keyring.Functions());
    const auto second = OpenCredentialStore(folder.Path(), keyring.Functions());
    ASSERT_TRUE(Unlock(*first));
    ASSERT_TRUE(Unlock(*second));
    // Both clients read the store before either wrote. The first one's later save must add its key
    // to what is stored now, not write back all it remembers.
    Set(*second, {{"friend's", "berta"}});
    Set(*first, {{"own", "anna"}});
    const auto next = OpenCredentialStore(folder.Path(), keyring.Functions());
    ASSERT_TRUE(Unlock(*next));
    EXPECT_EQ(next->Get("own") + next->Get("friend's"), "annaberta");
  }
}

TEST(CredentialStoreTest, WhoClosesTheGameWhileTheKeyringAsksFindsItTheNextTime) {
  const TemporaryFolder folder;
  FakeKeyring keyring;
  auto asking = keyring.Functions();
  std::binary_semaphore answer(0);
  // The load hangs like a system that waits for the player's password. A single release is enough,
  // since beginning in an empty keyring loads only once.
  asking.load = [&, load = asking.load](const std::string& place) {
    answer.acquire();
    return load(place);
  };
  OpenCredentialStore(folder.Path(), asking)->Unlock().Forget();
  // The end comes while the choice is still open, so no record may be written. If it counted as a
  // missing keyring, the file would be chosen for good, and the last check would find "anna" in
  // it.
  FrameLoop::Shutdown();
  answer.release();
  RunFramesUntilSaved();

  const auto next = OpenCredentialStore(folder.Path(), keyring.Functions());
  ASSERT_TRUE(Unlock(*next));
  Set(*next, {{"id", "anna"}});
  EXPECT_EQ(ReadFile(folder.Path() / "credentials.json").find("anna"), std::string::npos);
}

TEST(CredentialStoreTest, WhatFindsNoRoomIsStoredLater) {
  for (const bool hasKeyring : {false, true}) {
    const TemporaryFolder folder;
    FakeKeyring keyring;
    keyring.isMissing = !hasKeyring;
    const auto store = OpenCredentialStore(folder.Path(), keyring.Functions());
    ASSERT_TRUE(Unlock(*store));
    // The keyring goes only after Unlock, so the place is already chosen. Together with the full
    // disk, this makes the save fail in both cases.
    keyring.isMissing = true;
    {
      const FullDisk disk(0);
      Set(*store, {{"id", "anna"}});
    }
    EXPECT_EQ(store->Get("id"), "anna");
    keyring.isMissing = !hasKeyring;
    // Eleven seconds of frames get past the ten that the store pauses before it tries again.
    Frames(11, std::chrono::seconds(1));
    RunFramesUntilSaved();
    const auto next = OpenCredentialStore(folder.Path(), keyring.Functions());
    ASSERT_TRUE(Unlock(*next));
    EXPECT_EQ(next->Get("id"), "anna");
  }
}

TEST(CredentialStoreTest, AFullDiskKeepsNobodyFromTheAccountOfAnEarlierVersion) {
  const TemporaryFolder folder;
  FakeKeyring keyring;
  const auto file = folder.Path() / "credentials.json";
  keyring.texts[file] = R"({"id": "anna"})";
  ReplaceFile(file, R"({"place": 1, "values": {}})");
  const auto store = OpenCredentialStore(folder.Path(), keyring.Functions());
  {
    // What fails here is writing the missing name into the record. That belongs to the save after
    // Unlock, so the account is readable all the same.
    const FullDisk disk(0);
    ASSERT_TRUE(Unlock(*store));
  }
  EXPECT_EQ(store->Get("id"), "anna");
  Frames(11, std::chrono::seconds(1));
  EXPECT_NE(ReadFile(file).find(file), std::string::npos) << "its place in the keyring, for when the folder is moved";
}

TEST(CredentialStoreTest, ErrorsShowNoSecrets) {
  const TemporaryFolder folder;
  // The text breaks off inside a value, where a parser's message might quote it. The store's own
  // message names only the file.
  ReplaceFile(folder.Path() / "credentials.json", R"({"place": 0, "values": {"SecretLocal": "hush-hush)");
  // No frames are needed: the file is read, and fails, before Unlock first waits for anything.
  const auto attempt = OpenCredentialStore(folder.Path(), FakeKeyring().Functions())->Unlock();
  ASSERT_TRUE(attempt.Error());
  EXPECT_NE(MessageOf(attempt.Error()).find(folder.Path().string()), std::string::npos);
  EXPECT_EQ(Describe(attempt.Error()).find("hush"), std::string::npos) << Describe(attempt.Error());
}

}  // namespace
}  // namespace game
