#include "simulation/AfterPass.h"

#include "core/DebugQel.h"

namespace Qel::Quarvo {

void AfterPass::Run() {
  for (size_t i = 0; i < _work.size(); ++i) try {
      Core::Action work = std::move(_work[i]);  // the list may grow under it
      work();
    } catch (...) {
      Core::DebugQel::LogCaught("After a pass over the land");
    }
  _work.clear();
}

}  // namespace Qel::Quarvo
