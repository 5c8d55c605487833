// A view whose model can wear armour. Main thread.
#pragma once

#include <memory>

#include "entities/views/EntityGo.h"
#include "entities/views/EquipmentManager.h"

namespace Qel::Quarvo {

class EquipedEntityGo : public EntityGo {
 public:
  const Quarvo::Equipment& Equipment() const { return _manager->Equipment(); }
  void SetIsVisible(bool value) override;

 protected:
  void InitEntityCloneData(int prefabVariant) override;

 private:
  std::unique_ptr<Quarvo::EquipmentManager> _manager;
};

}  // namespace Qel::Quarvo
