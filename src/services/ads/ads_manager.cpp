#include "services/ads/ads_manager.h"

#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/core/format.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

class NoAdsManager final : public Implements<IAdsManager, IViewedAdsProvider> {
 public:
  void Initialize() override {}
  bool IsAdAvailable(AdsType) override { return false; }
  // Ends at once with false, so a caller that awaits it goes on without a reward.
  Task<bool> Show(WatchAdParams) override { return FromResult(false); }
};

class NoOfferwallService final : public Implements<IOfferwallService> {
 public:
  bool IsReady() const override { return false; }
  Task<> Initialize(CancellationToken) override { return CompletedTask(); }
  void RequestOfferwall() override {}
  Task<> ShowOfferwall(CancellationToken) override { return CompletedTask(); }
};

}  // namespace

std::string ImpressionData::ToString() const {
  return Format("{0} of {1} {2}, placement '{3}'", AdFormat, AdNetwork, InstanceName, Placement);
}

// Read from the profile at each call; a profile without clientInfo is read as if it had an empty
// one.
int IViewedAdsProvider::ViewedAdsCount() const { return MetaServer::Profile()->clientInfo.OrEmpty().viewedAdsCount; }

void RegisterNoVideoAds(ContainerBuilder& builder) {
  // One object serves both IAdsManager and IViewedAdsProvider.
  builder.Register<NoAdsManager>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<NoOfferwallService>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
