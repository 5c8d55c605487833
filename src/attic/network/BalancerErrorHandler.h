// Handles errors that the balancer sends. They never change an account, because its connection does not prove who sent
// them.
#pragma once

#include "attic/network/BaseData.h"
#include "engine/base/Event.h"

namespace Qel::Quarvo::Balancer {

class BalancerErrorHandler {
 public:
  Engine::Event<const BaseData&> ErrorReceived;
  Engine::Event<> UploadRefused;  // the balancer refused a shared world

  void OnError(const BaseData& data);
  void ClearSubscriptions() { ErrorReceived.Clear(); }

  static std::string GetErrorString(const BaseData& data);
  static void LogWarning(const BaseData& data);
  static void LogError(const BaseData& data);
};

}  // namespace Qel::Quarvo::Balancer
