/*
 * Holds one container for the whole process behind static calls. The first one given stays until
 * Reset, and a null one leaves the place open for a later call. Look-ups go through Container,
 * which throws while there is none.
 */
#include "framework/locators/global_services.h"

#include <utility>

#include "platform/core/errors.h"

namespace game {
namespace {

std::shared_ptr<Resolver> s_objectResolver;

}  // namespace

void GlobalServices::Initialize(std::shared_ptr<Resolver> objectResolver) {
  if (!s_objectResolver) s_objectResolver = std::move(objectResolver);
}

void GlobalServices::Reset() { s_objectResolver = nullptr; }

bool GlobalServices::IsInitialized() { return s_objectResolver != nullptr; }

Resolver& GlobalServices::Container() {
  if (!s_objectResolver) throw Exception("You cannot use GlobalServices before calling Initialize");
  return *s_objectResolver;
}

}  // namespace game
