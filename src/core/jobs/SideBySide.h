// Many short pieces of one work that the caller must wait for, such as the meshes of all furniture when a world is
// entered. He does his share, so that it ends even while all workers are busy with other things.
#pragma once

#include <cstddef>
#include <functional>

namespace Qel::Core {

class IThreadProcessor;

// Calls work(0) to work(count - 1) on this thread and on idle workers. Returns when all have ended. `work` must not
// throw, nor wait for other jobs.
void RunSideBySide(IThreadProcessor& jobs, size_t count, const std::function<void(size_t)>& work);

}  // namespace Qel::Core
