// The family of errors that the client raises. Each kind exists because some caller or text tells it apart.
#pragma once

#include <exception>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace game {

// An error with a message and, when it reports another one, that error inside.
class Exception : public std::runtime_error {
 public:
  explicit Exception(const std::string& message, std::exception_ptr inner = nullptr);

  std::string Message() const { return what(); }
  const std::exception_ptr& Inner() const { return _inner; }

 private:
  std::exception_ptr _inner;
};

// Several errors at once, in the order in which they were raised. The first one is the inner error.
class AggregateException : public Exception {
 public:
  explicit AggregateException(std::vector<std::exception_ptr> errors);
  AggregateException(const std::string& message, std::vector<std::exception_ptr> errors);

  const std::vector<std::exception_ptr>& Errors() const { return _errors; }

 private:
  std::vector<std::exception_ptr> _errors;
};

class ArgumentException : public Exception {
 public:
  ArgumentException(const std::string& message, std::string_view argument);
};

class ArgumentNullException : public ArgumentException {
 public:
  explicit ArgumentNullException(std::string_view argument);
};

class ArgumentOutOfRangeException : public ArgumentException {
 public:
  explicit ArgumentOutOfRangeException(std::string_view argument);
};

class ObjectDisposedException : public Exception {
 public:
  ObjectDisposedException(std::string_view object, const std::string& message);
};

class DuplicateKeyException : public Exception {
  using Exception::Exception;
};
class FormatException : public Exception {
  using Exception::Exception;
};
class IndexOutOfRangeException : public Exception {
  using Exception::Exception;
};
class InvalidCastException : public Exception {
  using Exception::Exception;
};
class InvalidOperationException : public Exception {
  using Exception::Exception;
};
class KeyNotFoundException : public Exception {
  using Exception::Exception;
};
class NotImplementedException : public Exception {
  using Exception::Exception;
};
class NotSupportedException : public Exception {
  using Exception::Exception;
};
class TimeoutException : public Exception {
  using Exception::Exception;
};

// Raised by the use of a handle or part that holds nothing.
class MissingReferenceException : public Exception {
  using Exception::Exception;
};

// Ends a wait that was given up. Not a fault: logs and policies treat it apart.
class OperationCancelledException : public Exception {
 public:
  OperationCancelledException() : Exception("The operation was canceled.") {}
  using Exception::Exception;
};

// The error at the end of the chain of inner errors; the error itself when it has none.
std::exception_ptr BaseException(std::exception_ptr error);

// Whether the error is a cancellation; whether the one at the end of its chain is.
bool IsCancellation(const std::exception_ptr& error);
bool IsCausedByCancellation(const std::exception_ptr& error);

std::string MessageOf(const std::exception_ptr& error);

// The whole error as logs show it: class and message, then each inner error behind " ---> ".
std::string Describe(const std::exception_ptr& error);

// Calls `visit` with the error when it is a T, and says whether it was.
template <class T, class Visitor>
bool VisitError(const std::exception_ptr& error, Visitor visit) {
  if (!error) return false;
  try {
    std::rethrow_exception(error);
  } catch (const T& known) {
    visit(known);
    return true;
  } catch (...) {
    return false;
  }
}

template <class T>
bool IsError(const std::exception_ptr& error) {
  return VisitError<T>(error, [](const T&) {});
}

}  // namespace game
