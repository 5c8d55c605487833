/*
 * Sorts errors by how they are logged and passes each one on to the listeners. OnError raises
 * UploadRefused first if a shared world was being uploaded, then logs, then raises ErrorReceived,
 * whatever the error was.
 */
#include "attic/network/BalancerErrorHandler.h"

#include "core/DebugQel.h"

namespace Qel::Quarvo::Balancer {

using KitloCore::Actions;
using KitloCore::Error;

void BalancerErrorHandler::OnError(const BaseData& data) {
  if (data.Action == Actions::UploadSharedWorld) UploadRefused.Raise();
  // An answer without an error code counts as InternalServerError and so is logged as an error.
  switch (data.Error.value_or(Error::InternalServerError)) {
    case Error::None:
    case Error::InvalidName:
    case Error::NotEnoughCoins:
    case Error::BlackList:
    case Error::UnauthorizedException:
    case Error::AlreadyExist:
      break;  // no log entry: the player is told
    // Only a warning when it comes from AddPermission.
    case Error::InvalidParameter:
      data.Action == Actions::AddPermission ? LogWarning(data) : LogError(data);
      break;
    // Codes that aren't listed above land here, so a new one is logged until it gets a case.
    default:
      LogError(data);
  }
  ErrorReceived.Raise(data);
}

// Without an error code the place after "Error " stays empty.
std::string BalancerErrorHandler::GetErrorString(const BaseData& data) {
  return "Error " + (data.Error ? KitloCore::ToString(*data.Error) : "") + ", Description " + data.Description +
         ", Action " + KitloCore::ToString(data.Action);
}

void BalancerErrorHandler::LogWarning(const BaseData& data) { Core::DebugQel::LogWarning(GetErrorString(data)); }
void BalancerErrorHandler::LogError(const BaseData& data) { Core::DebugQel::LogError(GetErrorString(data)); }

}  // namespace Qel::Quarvo::Balancer
