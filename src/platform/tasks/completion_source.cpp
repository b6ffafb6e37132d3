/*
 * Links the sources that are still open into a list, newest first, so that shutdown can cancel
 * them.
 */
#include "platform/tasks/completion_source.h"

namespace game::detail {
namespace {

OpenSource* s_first = nullptr;
bool s_areCancelled = false;

}  // namespace

OpenSource::OpenSource() : _next(s_first) {
  AssertMainThread();
  if (_next) _next->_previous = this;
  s_first = this;
}

void OpenSource::Close() {
  // After a first Close there are no neighbours and s_first is another, so the destructor's second
  // call changes nothing.
  if (_previous)
    _previous->_next = _next;
  else if (s_first == this)
    s_first = _next;
  if (_next) _next->_previous = _previous;
  _previous = _next = nullptr;
}

void OpenSource::CancelAll() {
  s_areCancelled = true;
  while (s_first) s_first->Cancel();
  s_areCancelled = false;
}

bool OpenSource::AreCancelled() { return s_areCancelled; }

}  // namespace game::detail
