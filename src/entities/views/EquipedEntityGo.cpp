/*
 * Gives a view its armour: the setup finds the pieces of the model and makes their manager, which
 * is then told of each change of visibility.
 */
#include "entities/views/EquipedEntityGo.h"

#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

void EquipedEntityGo::InitEntityCloneData(int prefabVariant) {
  EntityGo::InitEntityCloneData(prefabVariant);
  _manager = std::make_unique<Quarvo::EquipmentManager>(*this, Quarvo::Equipment::FindIn(Object()));
  EquipmentManager = _manager.get();
  const Quarvo::Equipment& worn = _manager->Equipment();
  EntityRenderers = {worn.AllBody, worn.Helmet, worn.Chestplate, worn.Leggins, worn.Boots};
}

void EquipedEntityGo::SetIsVisible(bool value) {
  EntityGo::SetIsVisible(value);
  // Comes after the base call, since ShowWorn reads IsVisible() of the view.
  _manager->ShowWorn();
}

}  // namespace Qel::Quarvo
