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
// Shapes the picture of a world. It was taken at 8:5 and is kept at 4:3, so its sides are cut off to show it
// as it was.
void ShapeWorldPictures(const Engine::ObjectRef& card);
int PictureWidth(const Engine::ObjectRef& card);  // on the screen, in pixels

// Loads the first of these files that is a picture: read on a worker, and made as wide as it is wanted. Null: there is
// none. Cancel the job with whatever shows it.
Core::JobRef LoadPicture(std::vector<std::filesystem::path> files, int width,
                         std::function<void(Engine::TexturePtr)> done);

}  // namespace Qel::Quarvo
