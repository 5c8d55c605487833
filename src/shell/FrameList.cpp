#include "shell/FrameList.h"

#include <algorithm>

#include "core/DebugQel.h"

namespace Qel::Quarvo {

void FrameList::Remove(Engine::Delegate<> entry) {
  if (auto found = std::ranges::find(_entries, entry); found != _entries.end()) _entries.erase(found);
}

void FrameList::Run() {
  for (size_t i = _entries.size(); i-- > 0;) {
    if (i >= _entries.size()) continue;  // the ones behind it were removed meanwhile
    const Engine::Delegate<> entry = _entries[i];
    try {
      entry();
    } catch (...) {
      Core::DebugQel::LogCaught("A part of the frame failed");
    }
  }
}

}  // namespace Qel::Quarvo
