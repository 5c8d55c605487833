/*
 * Numbers tables from 1 up with an atomic counter that threads share.
 */
#include "native/MeshTables.h"

#include <atomic>

namespace Qel::Native {

MeshTables::MeshTables()
    : Number([] {
        static std::atomic<uint64_t> last = 0;
        return ++last;
      }()) {}

}  // namespace Qel::Native
