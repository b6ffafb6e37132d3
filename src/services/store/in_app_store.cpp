/*
 * Serves devices that have no store: no product is ever found, no transaction is open, and both
 * initialising and buying end in a failure event with PurchasingUnavailable.
 */
#include "services/store/in_app_store.h"

#include "platform/core/container.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/task.h"

namespace game {
namespace {

class NoStore final : public Implements<IInAppStore> {
 public:
  void Initialize(std::vector<CatalogueEntry>) override { Fail().Forget(); }
  std::optional<StoreProduct> Find(const std::string&) const override { return std::nullopt; }
  std::vector<std::string> OpenTransactions(const std::string&) const override { return {}; }
  void Buy(const std::string& id) override {
    PurchaseFailed.Raise({.id = id}, StoreFailureReason::PurchasingUnavailable, "");
  }
  void Confirm(const StoreProduct&) override {}

 private:
  Task<> Fail() {
    // Waits a frame, so that a caller who subscribes just after Initialize returns still hears of
    // the failure.
    co_await NextFrame();
    InitializationFailed.Raise("PurchasingUnavailable", "This device has no store");
  }
};

}  // namespace

void RegisterNoStore(ContainerBuilder& builder) {
  builder.Register<NoStore>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
