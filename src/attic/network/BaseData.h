// The head of every question and answer of the oldest online service. Descriptions of asset bundles still carry it.
#pragma once

#include <optional>
#include <string>

#include "attic/network/ServiceActions.h"

namespace Qel::Quarvo {

struct BaseData {
  BaseData() = default;
  explicit BaseData(KitloCore::Actions action, std::string requestId = "")
      : RequestId(std::move(requestId)), Action(action) {}
  virtual ~BaseData() = default;

  static std::string NewRequestId();  // a random one
  static BaseData Create(KitloCore::Actions action) { return BaseData(action, NewRequestId()); }

  virtual std::string ToString() const;

  std::string RequestId;  // pairs an answer with its question
  KitloCore::Actions Action{};
  std::optional<KitloCore::Error> Error;  // of an answer
  std::string Description;
  int32_t PackVersion = 0;
  std::string PackData;
};

}  // namespace Qel::Quarvo
