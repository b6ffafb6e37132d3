// Operations of the asset system, and the handles to what they have loaded.
#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <type_traits>
#include <utility>

#include "platform/core/errors.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/completion_source.h"

namespace game {

struct DownloadStatus {
  std::int64_t TotalBytes = 0;
  std::int64_t DownloadedBytes = 0;
  bool IsDone = false;

  float Fraction() const;  // without any bytes 0 until it is done
};

// Is told of a download's progress.
class IDownloadProgress : public virtual Object {
 public:
  virtual void Report(const DownloadStatus& status) = 0;
};

class DownloadNeededException : public Exception {
  using Exception::Exception;
};

namespace detail {

// The work that the handles of one operation share.
class AssetWork : public virtual Object {
 public:
  Task<> End() const { return _end.Task(); }
  bool IsDone() const { return _end.Status() != TaskStatus::Pending; }
  AnyRef Asset() const;  // raises the failure when there is one

  virtual float Progress() const = 0;
  virtual DownloadStatus Download() const { return {.IsDone = IsDone()}; }
  virtual void Wait() = 0;

 protected:
  void Succeed(AnyRef asset);
  void Fail(const std::exception_ptr& error) { _end.TrySetException(error); }

 private:
  TaskCompletionSource<> _end;
  AnyRef _asset;
};

}  // namespace detail

// A handle to one operation, which may be null. Copies stand for the same one; what it has loaded stays until the last
// of them is released or gone. An operation that is under way goes on without them.
class AssetOperation {
 public:
  AssetOperation() = default;
  explicit AssetOperation(std::shared_ptr<detail::AssetWork> work) : _work(std::move(work)) {}

  explicit operator bool() const { return _work != nullptr; }
  bool operator==(const AssetOperation&) const = default;
  void Release() { _work = nullptr; }

  // Ends as the operation does.
  Task<> End() const { return Work().End(); }
  auto operator co_await() const { return End().operator co_await(); }
  bool IsDone() const { return Work().IsDone(); }
  TaskStatus Status() const { return End().Status(); }
  std::exception_ptr Error() const { return End().Error(); }
  float Progress() const { return Work().Progress(); }  // from 0 to 1
  DownloadStatus Download() const { return Work().Download(); }

  // Finishes it within this call. Raises a DownloadNeededException when something isn't on this device yet; then the
  // operation goes on as if Wait hadn't been called.
  void Wait() const { Work().Wait(); }

  static constexpr Reference Refers() { return {Type::Of<AssetOperation>(), Type::Of<AssetOperation>()}; }

 protected:
  detail::AssetWork& Work() const;

 private:
  std::shared_ptr<detail::AssetWork> _work;
};

// An operation that loads a T.
//
//   const auto icon = Assets::Load<Sprite>("Icons/Coin");
//   image->SetSprite(co_await icon);                        // for as long as the handle is kept
template <class T>
class AssetHandle : public AssetOperation {
 public:
  AssetHandle() = default;
  explicit AssetHandle(AssetOperation operation) : AssetOperation(std::move(operation)) {}

  // The asset; of a template its T, null when it has none. Raises the error of a failed load.
  Ref<T> Result() const {
    const auto asset = Work().Asset();
    if constexpr (std::is_base_of_v<Component, T>) {
      const auto* const object = static_cast<GameObject*>(asset.Pointer());
      return object ? object->template GetComponent<T>() : nullptr;
    } else {
      return Ref<T>(static_cast<T*>(asset.Pointer()), asset.Id());
    }
  }

  class ResultWait : public Task<>::Wait {
   public:
    explicit ResultWait(const AssetHandle& handle) : Task<>::Wait(handle.End()), _handle(handle) {}
    Ref<T> await_resume() {
      Task<>::Wait::await_resume();
      return _handle.Result();
    }

   private:
    AssetHandle _handle;
  };
  ResultWait operator co_await() const& { return ResultWait(*this); }
  ResultWait operator co_await() && = delete;  // what it loads would be gone at once
};

}  // namespace game
