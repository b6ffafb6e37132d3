// Steps that count at a tap and reach the backend in batches: a card's trainings, for example.
//
//   _steps->Add(cardId, action);
//   for (const auto& batch : _steps->Unanswered()) Apply(batch);  // how things stand once the backend has heard of all
//   const auto sent = co_await _steps->Send(&Upgrade);            // by a task that says whether the backend agrees
#pragma once

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "meta/server/of_player.h"
#include "platform/core/object.h"
#include "platform/core/subscription.h"
#include "platform/tasks/async_lock.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/task.h"

namespace game {

// Each key has batches of its own. They keep the order of their first taps.
template <class Key, class Step>
class TappedSteps final : public Object {
 public:
  struct Batch {
    Key key;
    std::vector<Step> steps;
    bool isAccepted = false;  // by the backend, once it is answered
  };

  void Add(const Key& key, Step step) {
    auto batch = std::ranges::find(*_waiting, key, &Batch::key);
    if (batch == _waiting->end()) batch = _waiting->insert(batch, {key, {}});
    batch->steps.push_back(std::move(step));
  }
  void Clear() { _waiting->clear(); }  // what is on its way stays

  bool IsSending() const { return !_sent.empty(); }
  std::size_t CountWaiting() const { return _waiting->size(); }
  std::vector<Batch> Unanswered() const {
    auto batches = _sent;
    batches.insert(batches.end(), _waiting->begin(), _waiting->end());
    return batches;
  }

  // Sends all that wait, after the batches that are on their way. Returns what was sent.
  Task<std::vector<Batch>> Send(std::function<Task<bool>(Batch)> call) {
    const auto turn = co_await _sending.Acquire();
    auto batches = std::exchange(*_waiting, {});
    if (batches.empty()) co_return batches;
    _sent = batches;
    const auto answers =
        co_await WhenAll(StartAll(batches, [&](const Batch& batch) { return SendBatch(call, batch); }));
    for (auto answer = answers.begin(); auto& batch : batches) batch.isAccepted = *answer++;
    co_return batches;
  }

 private:
  // With the answer the profile holds the steps, or the backend has refused them. Taps that followed refused steps are
  // dropped too.
  Task<bool> SendBatch(std::function<Task<bool>(Batch)> call, Batch batch) {
    const Subscription end([this, key = batch.key] { Forget(_sent, key); });
    const bool isAccepted = co_await call(batch);
    if (!isAccepted) Forget(*_waiting, batch.key);
    co_return isAccepted;
  }
  static void Forget(std::vector<Batch>& batches, const Key& key) {
    std::erase_if(batches, [&](const Batch& batch) { return batch.key == key; });
  }

  OfPlayer<std::vector<Batch>> _waiting;
  std::vector<Batch> _sent;  // not answered yet
  AsyncLock _sending;
};

}  // namespace game
