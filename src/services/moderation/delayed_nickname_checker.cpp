/*
 * Tests the player's name again when the blacklist grows after a login. A login starts the fetch,
 * the checker raises an event if words were new, and that event starts the test of the name. The
 * flag _isChecking ties these steps together.
 */
#include "services/moderation/delayed_nickname_checker.h"

#include "meta/config/words_blacklist.h"
#include "meta/server/meta_server.h"
#include "platform/assets/assets.h"
#include "platform/device/application.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "services/moderation/profanity_checker.h"

namespace game {

Task<> DelayedNicknameChecker::Initialize(std::function<bool()> isSafeToUpdate) {
  _isSafeToUpdate = std::move(isSafeToUpdate);
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const AuthenticatedEvent&) { FetchList().Forget(); });
  _events->Subscribe<ProfanityListUpdatedEvent>(this, [this](const ProfanityListUpdatedEvent&) {
    // Init raises the same event for the built-in words, and the flag is still off then unless a
    // login came first.
    if (_isChecking) CheckName().Forget();  // The client's own words come before.
  });
  const auto config = Assets::Load<ProfanityConfig>("ProfanityConfig");
  _checker->Init(*co_await config, LoadWordsBlacklist(Application::ContentFolder() / "words_blacklist.txt"));
}

Task<> DelayedNicknameChecker::FetchList() {
  // A login during a running check starts no second one.
  if (std::exchange(_isChecking, true)) co_return;
  co_await Delay(std::chrono::seconds(10), _end.Token());
  // Without new words no event comes and CheckName never runs, so the flag is cleared here.
  if (!_checker->UpdateList(co_await MetaServer::GetBadWordsList())) _isChecking = false;
}

Task<> DelayedNicknameChecker::CheckName() {
  co_await WaitUntil(_isSafeToUpdate, _end.Token());
  _isChecking = false;
  // The name is read after the wait, so a change in the meantime counts.
  if (!_checker->IsGoodWord(MetaServer::Profile()->Name())) MetaServer::ResetProfileName().Forget();
}

}  // namespace game
