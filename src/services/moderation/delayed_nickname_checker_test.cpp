/*
 * Runs the nickname checker against a fake backend through three logins and counts how often it
 * asks for a reset of the name.
 */
#include "services/moderation/delayed_nickname_checker.h"

#include <gtest/gtest.h>

#include "meta/testing/test_meta.h"
#include "platform/assets/assets.h"
#include "platform/device/application.h"
#include "platform/testing/frames.h"
#include "protomodel/rpc/rpc.proto.h"
#include "services/moderation/profanity_checker.h"

namespace game {
namespace {

using namespace std::chrono_literals;

TEST(DelayedNicknameCheckerTest, EachLoginAsksForNewWords) {
  Assets::UseFolder(Application::ContentFolder());
  protomodel::rpc::GetWordsBlacklistResponse list;
  int resets = 0;
  TestMeta test;
  test.meta->Initialize([] { return CompletedTask(); });
  // Answers with the list as it is at the time of the request, because the lambda holds it by
  // reference, and counts the resets.
  test.client->answer = [&](const RpcRequest& request) -> FakeRpcClient::Answer {
    if (request.method == RpcMethod::GetWordsBlacklist) return protomodel::Any::Pack(list);
    if (request.method != RpcMethod::ResetNickname) return {};
    ++resets;
    return protomodel::Any::Pack(protomodel::rpc::ResetNicknameResponse());
  };
  protomodel::player::Profile profile;
  profile.info.Set().name = "Griselda";
  test.SetLogin(profile, {});

  const auto events = New<ProfanityEventBus>(std::vector{std::make_shared<ProfanityListUpdatedEvent>()});
  const auto names = New<DelayedNicknameChecker>(New<ProfanityChecker>(events), events);
  Finish(names->Initialize([] { return true; }));
  // The first login finds an empty list, the second a new word that matches the name in lower
  // case, the third a word that is already known. Only the second may lead to a reset.
  for (const std::string word : {"", "griselda", "griselda"}) {
    if (!word.empty()) list.words = {word};
    MetaServer::Connect().Forget();
    // Twelve frames of a second each outlast the ten seconds that the checker waits after a login.
    Frames(12, 1s);
  }
  EXPECT_EQ(resets, 1);
  names->Dispose();
}

}  // namespace
}  // namespace game
