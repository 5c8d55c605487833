// Breaks cacti when something is set beside them. Serves one world. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class BlockChangedData;
class IServiceLocator;
struct BlockDataPosition;

// Hears of all changes of blocks, flowing liquids included, while a world is loaded.
class BaseBlockChangeMonitoringManager {
 public:
  explicit BaseBlockChangeMonitoringManager(IServiceLocator& container);
  virtual ~BaseBlockChangeMonitoringManager() = default;

 protected:
  virtual void OnBlockChanged(const BlockChangedData& changes) = 0;

  IServiceLocator& _container;

 private:
  Core::Subscriptions _subscriptions;
};

class CactusManager final : public BaseBlockChangeMonitoringManager {
 public:
  using BaseBlockChangeMonitoringManager::BaseBlockChangeMonitoringManager;

  void CheckCactus(const BlockDataPosition& place, BlockData newData);
  static bool CanDestroyCactus(BlockData block);

 protected:
  void OnBlockChanged(const BlockChangedData& changes) override;
};

}  // namespace Qel::Quarvo
