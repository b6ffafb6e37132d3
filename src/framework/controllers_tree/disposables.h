// Scopes of things that are released together.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/core/object.h"

namespace game {

class ActionDisposable final : public Implements<IDisposable> {
 public:
  explicit ActionDisposable(std::function<void()> action) : _action(std::move(action)) {}
  void Dispose() override {
    if (const auto action = std::exchange(_action, nullptr)) action();
  }

 private:
  std::function<void()> _action;
};

// Disposes its items in the order in which they were added, whether or not some of them fail. Once disposed, it
// disposes at once whatever is added. One that is destroyed without having been disposed is disposed then.
class CompositeDisposable : public Implements<IDisposable> {
 public:
  ~CompositeDisposable() override;

  void Add(std::shared_ptr<IDisposable> item);
  // Disposes the item and says whether it was held.
  bool Remove(const std::shared_ptr<IDisposable>& item);
  bool Contains(const std::shared_ptr<IDisposable>& item) const;
  std::size_t Count() const { return _disposables.size(); }
  auto begin() const { return _disposables.begin(); }
  auto end() const { return _disposables.end(); }

  // Raises the failures of all items together; the collection is then empty but not disposed.
  void Dispose() override;
  void Clear() { Dispose(); }

 private:
  std::vector<std::shared_ptr<IDisposable>> _disposables;
  bool _isDisposed = false;
};

}  // namespace game
