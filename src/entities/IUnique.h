// The identity of an entity, kept across saving, loading and portals.
#pragma once

#include <cstdint>

#include "kitlo/Guid.h"

namespace Qel::Quarvo {

class IUnique {
 public:
  virtual ~IUnique() = default;

  virtual const KitloCore::Guid& Guid() const = 0;
  virtual int64_t Timestamp() const = 0;  // of its creation
};

class UniqueData final : public IUnique {
 public:
  UniqueData(const KitloCore::Guid& guid, int64_t timestamp) : _guid(guid), _timestamp(timestamp) {}
  const KitloCore::Guid& Guid() const override { return _guid; }
  int64_t Timestamp() const override { return _timestamp; }

 private:
  KitloCore::Guid _guid;
  int64_t _timestamp;
};

}  // namespace Qel::Quarvo
