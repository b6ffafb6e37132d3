/*
 * Recognises a first launch by a mark stored on the device and the age of the account.
 */
#include "services/app/first_run.h"

#include "platform/core/container.h"
#include "platform/storage/player_prefs.h"

namespace game {
namespace {

using namespace std::chrono_literals;

const std::string kNotFirstRun = "NotFirstRun";

}  // namespace

bool FirstRunChecker::IsFirstRun() {
  const auto created = _getProfile()->info->created;
  const auto threshold = ToEpochMilli(_timeService->GetCurrentUtcTime() - 1min);
  if (PlayerPrefs::HasKey(kNotFirstRun)) return false;
  // Set whatever the answer, so an older account on a new device also uses up its only chance.
  PlayerPrefs::SetInt(kNotFirstRun, 1);
  return created > threshold;
}

void RegisterFirstRunServices(ContainerBuilder& builder) {
  builder.Register<FirstRunChecker>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
