/*
 * Takes a payment on a web page: the backend makes the link, the browser opens it, and the mailbox
 * tells how it went. Purchase starts to listen for focus and mail, opens the link, waits for the
 * player to leave and come back, and then briefly for the parcel. A parcel of this kind means
 * Success. Without one the result is Pending rather than a failure, as the money may have been
 * paid and the parcel may still come.
 */
#include "features/purchases/other_stores.h"

#include <chrono>

#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "framework/services/application_lifecycle_notifier.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"

namespace game::purchases {
namespace {

using namespace std::chrono_literals;

constexpr auto kTimeForParcel = 2s;
constexpr auto kTimeForBrowser = 5s;  // a browser that has opened takes the focus within it

const LoggerOf<YooMoneyPaymentsFacade> s_log;

struct ParcelListener final : virtual Object {};

bool IsWebAddress(std::string_view link) { return link.starts_with("https://") || link.starts_with("http://"); }

// The link must contain "//", which Purchase has checked with IsWebAddress by then. The host ends
// at the first slash, question mark or hash; with none of them the whole rest is taken.
std::string HostOf(std::string_view link) {
  const auto host = link.substr(link.find("//") + 2);
  return std::string(host.substr(0, host.find_first_of("/?#")));
}

}  // namespace

YooMoneyPaymentsFacade::YooMoneyPaymentsFacade(
    std::shared_ptr<IFeatureFlags> featureFlags,
    std::shared_ptr<IApplicationLifecycleNotifier> applicationLifecycleNotifier)
    : _featureFlags(std::move(featureFlags)), _applicationLifecycleNotifier(std::move(applicationLifecycleNotifier)) {}

bool YooMoneyPaymentsFacade::IsYooMoneyApplicable(const std::string& isoCurrencyCode) {
  // The second flag stands alone: it lets any currency through, even while the first flag is off.
  return (isoCurrencyCode == "RUB" && _featureFlags->IsActive("feature_yoomoney_enabled")) ||
         _featureFlags->IsActive("feature_yoomoney_forced_enabled");
}

Task<YooMoneyPurchaseResult> YooMoneyPaymentsFacade::Purchase(ItemData item, std::string productId,
                                                              std::string itemDescription) {
  s_log.Information("YooMoney Purchase initiated {0}[{1}]", item.ItemId, productId);
  const auto link =
      co_await MetaServer::YooMoneyServer()->GetYooMoneyPaymentLink(item.AsCachedId(), itemDescription, productId);
  if (!link || IsBlank(*link) || !IsWebAddress(*link)) {
    s_log.Error("GetLinkToPurchase failed");
    co_return YooMoneyPurchaseResult::FailedToCreatePayment;
  }

  // Both handlers below write to locals of this coroutine. They are set up before the browser
  // opens, so that a quick loss of focus or an early parcel isn't missed.
  const auto listener = New<ParcelListener>();
  bool hasLeft = false;
  bool isBack = false;
  bool hasParcel = false;
  const auto focus = _applicationLifecycleNotifier->ApplicationFocuses().Subscribe([&](bool hasFocus) {
    hasLeft |= !hasFocus;
    isBack |= hasFocus;
  });
  MetaServer::Subscribe<NewMailEvent>(listener.get(), [&](const NewMailEvent& event) {
    const auto& parcel = MetaServer::Profile()->mailbox.OrEmpty().new_.Get(event.parcelId).OrEmpty();
    hasParcel |= parcel.type == protomodel::player::mail::ParcelType::Yoomoney;
  });

  // A link is as good as a password for the payment, so the log gets only its host.
  s_log.Information("YooMoney purchase link [{0}]", HostOf(*link));
  Application::OpenUrl(*link);
  // If the focus doesn't change within 5 s, the wait for the return is skipped. Once the player
  // has left, that wait has no limit, since paying may take him any time.
  co_await WaitUntil([&] { return hasLeft || isBack; }, kTimeForBrowser);
  if (hasLeft) co_await WaitUntil([&] { return isBack; });
  co_await WaitUntil([&] { return hasParcel; }, kTimeForParcel);
  if (hasParcel) co_return YooMoneyPurchaseResult::Success;
  s_log.Information(
      "We didn't get parcel with yoomoney transaction during last profileupdate or {0} sec after on focus. Return "
      "pending result",
      kTimeForParcel.count());
  co_return YooMoneyPurchaseResult::Pending;
}

}  // namespace game::purchases
