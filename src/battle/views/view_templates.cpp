/*
 * Keeps loaded templates by address in the component that woke last. OnWake requests the preloaded
 * addresses, and Load adds others on demand and waits for the result.
 */
#include "battle/views/view_templates.h"

#include "framework/logging/log_manager.h"
#include "platform/assets/assets.h"

namespace game::views {
namespace {

const LoggerOf<ViewTemplates> s_log;

Ref<ViewTemplates> s_templates;

}  // namespace

void ViewTemplates::Visit(Fields& fields) { fields("_preloaded", _preloaded); }

void ViewTemplates::OnWake() {
  s_templates = this;
  for (const auto& address : _preloaded) _loaded[address] = Assets::Load<GameObject>(address);
}

Ref<GameObject> ViewTemplates::Load(const std::string& address) {
  if (!s_templates) return nullptr;
  const auto [place, isNew] = s_templates->_loaded.try_emplace(address);
  auto& handle = place->second;
  if (isNew) handle = Assets::Load<GameObject>(address);
  if (!handle) return nullptr;
  try {
    handle.Wait();
    return handle.Result();
  } catch (const Exception& error) {
    s_log.Error("The template {0} can't be loaded: {1}", address, error.what());
    // The entry stays in the map, so a later call for this address finds it and doesn't request
    // the asset again.
    handle.Release();
    return nullptr;
  }
}

}  // namespace game::views
