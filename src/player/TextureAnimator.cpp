/*
 * Moves the texture offsets of shared chunklet materials, so that no mesh has to be rebuilt.
 * Liquids glide with the time of each frame, while fire jumps from picture to picture with the
 * game's ticks.
 */
#include "player/TextureAnimator.h"

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Material.h"
#include "helpers/values/ShaderProperties.h"
#include "render/objects/SubmeshIDCategories.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

namespace {

void SetMaterialsOffset(const IServiceLocator& container, std::span<const SubmeshID> submeshes, Engine::Vec2 offset) {
  for (SubmeshID id : submeshes)
    container.WorldObjects()->ChunkletMaterial(int(id), true)->SetTextureOffset(Constants::MainTexPropId, offset);
}

}  // namespace

TextureAnimator::TextureAnimator(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&TextureAnimator::OnUpdate>(_container.VantorEvents()->OnUpdate, this);
  _subscriptions.Add<&TextureAnimator::OnTick>(_container.VantorEvents()->OnTick, this);
}

void TextureAnimator::OnUpdate() {
  // Wraps at 1, where the repeating picture looks the same as at 0; a round takes about 17
  // seconds.
  _liquidOffset = Engine::Repeat(_liquidOffset + Engine::Time::Delta() * WaterLavaScrollSpeed, 1);
  SetMaterialsOffset(_container, SubmeshIDCategories::Liquid, {_liquidOffset, 0});
}

void TextureAnimator::OnTick(int64_t tick) {  // fire: nine frames in rows of four, from the upper left
  // The second remainder keeps negative ticks in range: -1 gives frame 8.
  const auto frame = int(((tick % 9) + 9) % 9);
  // Frame 5 is column 1 of row 1, so its offset is (0.25, 0.5).
  SetMaterialsOffset(_container, SubmeshIDCategories::Fire,
                     {0.25f * float(frame % 4), 0.75f - 0.25f * float(frame / 4)});
}

}  // namespace Qel::Quarvo
