#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "platform/tasks/task.h"
#include "services/store/in_app_store.h"

namespace game {

// A store whose sheet lets the player pay, cancel, be declined or pay later. It takes no money, and charges the prices
// of the configuration. As with a real store, its purchases outlast the client.
class StandInStore final : public Implements<IInAppStore> {
 public:
  void Initialize(std::vector<CatalogueEntry> catalogue) override;
  std::optional<StoreProduct> Find(const std::string& id) const override;
  std::vector<std::string> OpenTransactions(const std::string& id) const override;
  void Buy(const std::string& id) override { Ask(id).Forget(); }
  void Confirm(const StoreProduct& product) override;

 private:
  Task<> Begin();
  Task<> Ask(std::string id);
  Task<> Deliver(std::string transactionId, bool isPaidLater);

  std::unordered_map<std::string, StoreProduct> _products;
};

}  // namespace game
