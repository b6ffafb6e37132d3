/*
 * Lends out strings that keep their memory, by moving list nodes between an idle and a busy list,
 * so that a reference handed out stays valid while other builders come and go.
 */
#include "framework/pools/collection_pools.h"

#include <algorithm>
#include <list>

namespace game {
namespace {

// A builder goes from one to the other with its node.
std::list<std::string> s_idleBuilders;
std::list<std::string> s_busyBuilders;

}  // namespace

std::string& StringBuilderPool::Create() {
  if (s_idleBuilders.empty()) return s_busyBuilders.emplace_back();
  s_busyBuilders.splice(s_busyBuilders.end(), s_idleBuilders, s_idleBuilders.begin());
  return s_busyBuilders.back();
}

std::string StringBuilderPool::GetStringAndRelease(std::string& builder) {
  auto text = builder;
  builder.clear();
  // Looked up by address, since two builders may hold the same text.
  const auto busy = std::ranges::find_if(s_busyBuilders, [&](const std::string& one) { return &one == &builder; });
  if (busy == s_busyBuilders.end()) throw Exception("This StringBuilder object is not in the StringBuilderPool");
  s_idleBuilders.splice(s_idleBuilders.end(), s_busyBuilders, busy);
  return text;
}

}  // namespace game
