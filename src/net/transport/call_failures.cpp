/*
 * Turns what went wrong with a call into exceptions with a readable message and separate parts for
 * code to test. A ServerException is made from the backend's error, from the end of a maintenance,
 * or from an exception on this side, of which it keeps the ClientException if it is one.
 */
#include "net/transport/call_failures.h"

#include "platform/core/format.h"

namespace game {

// The base is initialized first, so the message is formatted before details is moved away.
ClientException::ClientException(Code errorCode, std::string details, std::exception_ptr inner)
    : Exception(Format("{0}: {1}", errorCode, details), std::move(inner)),
      _errorCode(errorCode),
      _details(std::move(details)) {}

ServerException::ServerException(const protomodel::rpc::RpcError& error)
    : Exception(Format("Error type: {0}. Description:{1}", error.type, error.description)),
      _type(error.type),
      _description(error.description),
      _maintenanceEnds(error.maintenanceEnds) {}

ServerException ServerException::Maintenance(std::int64_t ends) {
  protomodel::rpc::RpcError error;
  error.type = protomodel::rpc::RpcErrorType::Maintenance;
  error.maintenanceEnds = ends;
  return ServerException(error);
}

ServerException::ServerException(const std::exception_ptr& error)
    : Exception(MessageOf(error), error), _description(Message()) {
  // The copy lets ClientError and Is work without the original. For other errors the description
  // stays the plain message, and Is is false for every code.
  VisitError<ClientException>(error, [this](const ClientException& client) {
    _clientError = client;
    _description = Format("{0}: {1}", client.ErrorCode(), client.Message());
  });
}

std::string ServerException::ToString() const { return Format("Error [{0}]: {1}", _type, _description); }

}  // namespace game
