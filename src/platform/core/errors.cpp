/*
 * Builds the messages of the error classes and reads errors back out of exception pointers.
 * Reading goes through VisitError, which rethrows the error and catches it by type, so null and
 * foreign exceptions need no separate path. BaseException follows the chain of inner errors to its
 * end, while Describe recurses along it and branches at an AggregateException.
 */
#include "platform/core/errors.h"

#include "platform/core/type.h"

namespace game {
namespace {

std::string WithArgument(const std::string& message, std::string_view argument) {
  return message + " (Parameter '" + std::string(argument) + "')";
}

std::exception_ptr FirstOf(const std::vector<std::exception_ptr>& errors) {
  return errors.empty() ? nullptr : errors.front();
}

// Null for a null pointer, for an exception outside this family and for one with no inner error,
// which is what ends the walks along the chain.
std::exception_ptr InnerOf(const std::exception_ptr& error) {
  std::exception_ptr inner;
  VisitError<Exception>(error, [&](const Exception& e) { inner = e.Inner(); });
  return inner;
}

}  // namespace

Exception::Exception(const std::string& message, std::exception_ptr inner)
    : std::runtime_error(message), _inner(std::move(inner)) {}

AggregateException::AggregateException(std::vector<std::exception_ptr> errors)
    : AggregateException("One or more errors occurred.", std::move(errors)) {}

AggregateException::AggregateException(const std::string& message, std::vector<std::exception_ptr> errors)
    : Exception(
          [&] {
            // The base is built before _errors takes the list over, so the text and the first
            // error are still read from a full list. "Failed" with errors "a" and "b" becomes
            // "Failed (a) (b)".
            auto text = message;
            for (const auto& error : errors) text += " (" + MessageOf(error) + ")";
            return text;
          }(),
          FirstOf(errors)),
      _errors(std::move(errors)) {}

ArgumentException::ArgumentException(const std::string& message, std::string_view argument)
    : Exception(WithArgument(message, argument)) {}

ArgumentNullException::ArgumentNullException(std::string_view argument)
    : ArgumentException("Value cannot be null.", argument) {}

ArgumentOutOfRangeException::ArgumentOutOfRangeException(std::string_view argument)
    : ArgumentException("Specified argument was out of the range of valid values.", argument) {}

ObjectDisposedException::ObjectDisposedException(std::string_view object, const std::string& message)
    : Exception(message + "\nObject name: '" + std::string(object) + "'.") {}

std::exception_ptr BaseException(std::exception_ptr error) {
  while (auto inner = InnerOf(error)) error = inner;
  return error;
}

bool IsCancellation(const std::exception_ptr& error) { return IsError<OperationCancelledException>(error); }

// Of an AggregateException only the first error counts here, since that is its inner one.
bool IsCausedByCancellation(const std::exception_ptr& error) { return IsCancellation(BaseException(error)); }

std::string MessageOf(const std::exception_ptr& error) {
  std::string message;
  // VisitError returns false both for null and for something that is no std::exception; the check
  // of the pointer keeps the message empty for null.
  if (!VisitError<std::exception>(error, [&](const std::exception& e) { message = e.what(); }) && error)
    message = "Unknown error";
  return message;
}

std::string Describe(const std::exception_ptr& error) {
  std::string text;
  if (!VisitError<std::exception>(error, [&](const std::exception& e) { text = FullClassNameOf(e) + ": " + e.what(); }))
    return error ? "Unknown error" : "";
  // The inner description is complete, with its own inner errors, before the end line is added, so
  // the end lines close from the innermost outwards.
  const auto describeInner = [&](const std::exception_ptr& inner) {
    text += "\n ---> " + Describe(inner) + "\n   --- End of inner exception stack trace ---";
  };
  const bool several = VisitError<AggregateException>(error, [&](const AggregateException& e) {
    for (const auto& one : e.Errors()) describeInner(one);
  });
  // An aggregate's inner error is also the first of its list, and without `several` it would be
  // written twice.
  if (const auto inner = InnerOf(error); inner && !several) describeInner(inner);
  return text;
}

}  // namespace game
