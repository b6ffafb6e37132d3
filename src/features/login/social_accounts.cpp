/*
 * Signs the player in to outside networks and remembers which one his account is bound to.
 * SignInToSocialNetworks listens for logins and, on mobile, tries to sign in silently; only a new
 * player may be asked. OfferSocialNetworks hands the networks that are signed in by then to the
 * authenticator, so it belongs after it. The answer to a login updates s_boundNetwork, which the
 * buttons read.
 */
#include "features/login/social_accounts.h"

#include "features/login/login_on_startup.h"
#include "framework/locators/global_services.h"
#include "framework/services/platform_utils.h"
#include "net/auth/authenticator.h"
#include "net/service/service_manager.h"
#include "platform/core/container.h"
#include "protomodel/rpc/rpc.proto.h"
#include "services/integrations/social_sign_in.h"
#include "telemetry/analytics/user_properties_handler.h"
#include "telemetry/metrics/loading_funnel.h"

namespace game::login {
namespace {

// The order counts: the first of these that is signed in is the one to be registered.
constexpr SocialNetworkType kNetworks[] = {SocialNetworkType::GooglePlay, SocialNetworkType::Facebook};

std::optional<SocialNetworkType> s_boundNetwork;

// Null where the client lacks the service.
std::shared_ptr<ISocialSignIn> Find(SocialNetworkType network) {
  for (const auto& service : GlobalServices::Get<Resolver>()->ResolveAll<ISocialSignIn>())
    if (service->Network() == network) return service;
  return nullptr;
}

void OnLogin(const std::shared_ptr<LoginResponse>& response) {
  SocialAccountUtils::UpdateBoundNetwork(response->boundNetwork.OrEmpty());
}

}  // namespace

std::optional<SocialNetworkType> SocialAccountUtils::BoundNetworkType() { return s_boundNetwork; }

void SocialAccountUtils::UpdateBoundNetwork(const SocialNetwork& network) {
  // The id tells whether there is a binding, since networkType has some value even without one.
  s_boundNetwork = network.id.empty() ? std::nullopt : std::optional(network.networkType);
  UserPropertiesHandler::SetLinkedAccount(s_boundNetwork);
}

bool SocialAccountUtils::IsAvailable(SocialNetworkType network) { return Find(network) != nullptr; }

bool SocialAccountUtils::IsAnyAvailable() {
  return !GlobalServices::Get<Resolver>()->ResolveAll<ISocialSignIn>().empty();
}

Task<bool> SocialAccountUtils::Authenticate(SocialNetworkType network, bool isSilent) {
  if (std::shared_ptr<ILoadingFunnelStageSetter> stages; GlobalServices::TryGet(stages))
    stages->SetCurrentStage(LoadingFunnelStage::LoginChosen);
  const auto service = Find(network);
  if (!service) co_return false;
  // A silent attempt is content with the present sign-in. When the player asks himself, he is
  // signed out first, so that he can take another account.
  if (service->IsSignedIn()) {
    if (isSilent) co_return true;
    service->SignOut();
  }
  co_return co_await service->SignIn(isSilent);
}

void SocialAccountUtils::LogOut(SocialNetworkType network) {
  if (const auto service = Find(network)) service->SignOut();
}

Task<SocialNetwork> SocialAccountUtils::GetCredential(SocialNetworkType network) {
  const auto service = Find(network);
  return service ? service->GetCredential() : FromResult(SocialNetwork());
}

// If the backend can't be reached, nothing is known about the account, and the player isn't asked.
Task<> SignInToSocialNetworks(Resolver& services) {
  s_boundNetwork.reset();  // Each client that starts in this program hears of its own account by logging in.
  const auto manager = services.Resolve<ServiceManager>();
  // Static, so that it outlives this coroutine; the assignment replaces the subscription of a
  // client started earlier.
  static Subscription s_logins;
  s_logins = manager->OnAuthenticatedSuccess.Subscribe(OnLogin);
  if (!services.Resolve<IPlatformUtils>()->IsMobile()) co_return;
  const auto hasAccount = manager->GetAuthenticator()->HasAccount();
  // Waits for the end without taking the result, so that a failure can be looked at below instead
  // of ending the start.
  co_await hasAccount.Ended();
  const auto first = SocialAccountUtils::Authenticate(SocialNetworkType::GooglePlay, true);
  // With an account, or when that can't be found out, the start isn't held up by either network.
  if (hasAccount.Error() || hasAccount.Result())
    co_return SocialAccountUtils::Authenticate(SocialNetworkType::Facebook, true).Forget();
  // The choice appears only when the silent sign-in has failed, too.
  if (!co_await first) co_await WaitForSocialLoginDecision();
}

Task<> OfferSocialNetworks(Resolver& services) {
  std::vector<SocialNetwork> networks;
  for (const auto network : kNetworks)
    if (const auto service = Find(network); service && service->IsSignedIn())
      networks.push_back(co_await service->GetCredential());
  Authenticator::NetworkGetter toRegister;
  if (!networks.empty())
    toRegister = [network = networks.front().networkType]() -> Task<std::shared_ptr<SocialNetwork>> {
      co_return std::make_shared<SocialNetwork>(co_await SocialAccountUtils::GetCredential(network));
    };
  services.Resolve<ServiceManager>()->GetAuthenticator()->SetAuthenticatedNetworks(std::move(networks),
                                                                                   std::move(toRegister));
}

}  // namespace game::login
