// The pictures of building plans. Main thread.
#pragma once

#include <functional>

#include "blueprints/model/Blueprint.h"
#include "core/jobs/IThreadTask.h"

namespace Qel::Quarvo::BlueprintPictures {

// Loads the picture of a plan: for one's own plans from their folder, for others from the catalogue. A plan without one
// is drawn, one a frame, and the picture is kept for the next time. Null: it has none. Cancel the job with whatever
// shows it.
Core::JobRef Load(IServiceLocator& container, const BlueprintPtr& plan, int width,
                  std::function<void(Engine::TexturePtr)> done);

}  // namespace Qel::Quarvo::BlueprintPictures
