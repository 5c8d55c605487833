// The picture on the card of a world, a building plan or the like: the nodes "Placeholder" and "Picture" in it. Main
// thread.
#pragma once

#include <filesystem>
#include <functional>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Ref.h"

namespace Qel::Quarvo {

void ShapePictures(const Engine::ObjectRef& card);  // gives both nodes their rounded shape
int PictureWidth(const Engine::ObjectRef& card);    // on the screen, in pixels

// Loads the first of these files that is a picture: read on a worker, and made as wide as it is wanted. Null: there is
// none. Cancel the job with whatever shows it.
Core::JobRef LoadPicture(std::vector<std::filesystem::path> files, int width,
                         std::function<void(Engine::TexturePtr)> done);

}  // namespace Qel::Quarvo
