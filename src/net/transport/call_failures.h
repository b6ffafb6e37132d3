// Failures of calls to the backend, which then have no response.
#pragma once

#include <cstdint>
#include <exception>
#include <optional>
#include <string>

#include "platform/core/errors.h"
#include "protomodel/rpc/rpcBase.proto.h"

namespace game {

// Failures on this side of the connection.
class ClientException : public Exception {
 public:
  enum class Code : std::uint8_t {
    ConnectionFailed,
    ConnectionTimeout,
    AuthenticationFailed,   // the player's credentials can't be read
    AuthenticationTimeout,  // no answer to the login
    Timeout,                // no answer to a call
    TooManyRetries,
    SendFailed,
    ReceiveFailed,              // the connection broke, or the answer is unreadable
    Close,                      // the connection was closed on purpose
    TooManyConnectionRequests,  // a connection is already being made
    AlreadyConnected
  };

  ClientException(Code errorCode, std::string details, std::exception_ptr inner = nullptr);

  Code ErrorCode() const { return _errorCode; }
  const std::string& Details() const { return _details; }

 private:
  Code _errorCode;
  std::string _details;
};

// The failure of a call as its caller sees it, whichever side it happened on.
class ServerException : public Exception {
 public:
  explicit ServerException(const protomodel::rpc::RpcError& error);  // the backend refused
  explicit ServerException(const std::exception_ptr& error);         // something failed here
  static ServerException Maintenance(std::int64_t ends);

  protomodel::rpc::RpcErrorType ErrorType() const { return _type; }  // Unknown for failures on this side
  const std::string& Description() const { return _description; }
  std::int64_t MaintenanceEnds() const { return _maintenanceEnds; }  // 0 when not known
  const std::optional<ClientException>& ClientError() const { return _clientError; }
  bool Is(ClientException::Code code) const { return _clientError && _clientError->ErrorCode() == code; }

  std::string ToString() const;

 private:
  std::optional<ClientException> _clientError;
  protomodel::rpc::RpcErrorType _type{};
  std::string _description;
  std::int64_t _maintenanceEnds = 0;
};

}  // namespace game
