// The pictures of furniture packs. Main thread.
#pragma once

#include <functional>

#include "content/packs/FurnitureBundle.h"
#include "core/jobs/IThreadTask.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Quarvo::FurniturePackPictures {

// Loads the picture of a pack: for packs on this device from their folder, for others from the catalogue. Null: it has
// none. Cancel the job with whatever shows it.
Core::JobRef Load(const FurnitureBundlePtr& pack, int width, std::function<void(Engine::TexturePtr)> done);

}  // namespace Qel::Quarvo::FurniturePackPictures
