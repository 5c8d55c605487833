/*
 * Puts textures from the resources on the first renderer of a view, chosen by entity id for
 * traders and by number for cats.
 */
#include "entities/views/BodyTextures.h"

#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Texture.h"
#include "entities/views/EntityGo.h"

namespace Qel::Quarvo {

void SetTraderTexture(KitloCore::EntityId id, bool adult, EntityGo& view) {
  if (!adult || view.EntityRenderers.empty()) return;
  if (const auto texture = Engine::Resources::Find<Engine::Texture>("Art/Traders/" + KitloCore::ToString(id)))
    view.EntityRenderers.front().SetTexture(texture);
}

int SetCatTexture(EntityGo& view, int textureVariant) {
  const auto textures = Engine::Resources::LoadAll<Engine::Texture>("Art/Cats");
  const int count = int(textures.size());
  // Starting at 1 leaves out the wild coat. With fewer than two textures a negative number stays
  // negative: nothing is set and it is returned unchanged.
  if (textureVariant < 0 && count > 1) textureVariant = Core::RandomManager::Next(1, count);
  if (textureVariant >= 0 && textureVariant < count && !view.EntityRenderers.empty())
    view.EntityRenderers.front().SetTexture(textures[size_t(textureVariant)]);
  return textureVariant;
}

}  // namespace Qel::Quarvo
