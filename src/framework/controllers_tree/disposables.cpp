/*
 * Keeps items and releases them in rounds. Dispose takes the whole list before it calls an item,
 * so one that is added meanwhile lands in a fresh list and gets a later round: with a and b held,
 * and a adding c, the order is a, b, c. Failures are gathered and thrown together after the last
 * round.
 */
#include "framework/controllers_tree/disposables.h"

#include <algorithm>
#include <utility>

#include "platform/core/call_safely.h"
#include "platform/core/errors.h"

namespace game {

CompositeDisposable::~CompositeDisposable() {
  CallSafely([this] { CompositeDisposable::Dispose(); });
}

void CompositeDisposable::Add(std::shared_ptr<IDisposable> item) {
  if (!item) throw ArgumentNullException("item");
  if (_isDisposed) return item->Dispose();
  _disposables.push_back(std::move(item));
}

bool CompositeDisposable::Remove(const std::shared_ptr<IDisposable>& item) {
  if (!item) throw ArgumentNullException("item");
  const auto found = std::ranges::find(_disposables, item);
  if (found == _disposables.end()) return false;
  // Taken out of the list before it is disposed, since its Dispose may change the list and make
  // the iterator invalid.
  const auto removed = std::move(*found);
  _disposables.erase(found);
  removed->Dispose();
  return true;
}

bool CompositeDisposable::Contains(const std::shared_ptr<IDisposable>& item) const {
  return std::ranges::find(_disposables, item) != _disposables.end();
}

void CompositeDisposable::Dispose() {
  std::vector<std::exception_ptr> errors;
  while (!_disposables.empty()) {  // an item may bring others
    for (const auto& item : std::exchange(_disposables, {})) {
      try {
        item->Dispose();
      } catch (...) {
        errors.push_back(std::current_exception());
      }
    }
  }
  if (!errors.empty()) throw AggregateException(std::move(errors));
  // Not reached after a failure, so Add then goes on collecting items.
  _isDisposed = true;
}

}  // namespace game
