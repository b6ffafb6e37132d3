#include <array>
#include <new>

#include "platform/tasks/task.h"

namespace game::detail {
namespace {

constexpr std::size_t kStep = 64;
#if __has_feature(address_sanitizer)
constexpr std::size_t kSizes = 1;  // none is kept: a used frame must not look alive to the sanitizer
#else
constexpr std::size_t kSizes = 64;  // frames up to 4 KiB are kept
#endif

struct FreeFrameLink {
  FreeFrameLink* next;
};

thread_local std::array<FreeFrameLink*, kSizes> s_free{};

}  // namespace

void* AllocateFrame(std::size_t size) {
  const auto step = (size + kStep - 1) / kStep;
  if (step >= kSizes) return ::operator new(size);
  if (auto* const frame = s_free[step]) {
    s_free[step] = frame->next;
    return frame;
  }
  return ::operator new(step * kStep);
}

void FreeFrame(void* frame, std::size_t size) noexcept {
  const auto step = (size + kStep - 1) / kStep;
  if (step >= kSizes) return ::operator delete(frame);
  s_free[step] = new (frame) FreeFrameLink{s_free[step]};
}

}  // namespace game::detail
