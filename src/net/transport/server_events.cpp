/*
 * Maps a method to one reader and one handler, and passes a pushed message through both: the
 * reader turns the bytes into an object, which the handler receives.
 */
#include "net/transport/server_events.h"

#include "framework/logging/log_manager.h"
#include "platform/core/format.h"

namespace game {
namespace {

const LoggerOf<ServerEvents> s_log;

}  // namespace

void ServerEvents::Register(RpcMethod method, MessageReader reader, Handler onEvent) {
  // try_emplace leaves an existing entry as it is, so the first handler stays and a later one is
  // only logged.
  if (!_listeners.try_emplace(method, Listener{reader, std::move(onEvent)}).second)
    s_log.Error("Duplicate server event handlers for {0}!", method);
}

void ServerEvents::Handle(RpcMethod method, std::string_view type, std::string_view body) const {
  const auto listener = _listeners.find(method);
  if (listener == _listeners.end()) return;
  const auto& [reader, onEvent] = listener->second;
  // Checked before reading, because bytes of another type may well parse without an error.
  if (!type.empty() && type != reader.type)
    throw FormatException(Format("The event {0} holds a {1}, not a {2}.", method, type, reader.type));
  onEvent(reader.read(body));
}

}  // namespace game
