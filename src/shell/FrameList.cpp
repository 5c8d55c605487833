/*
 * Calls the frame's entries from last to first. While a run is under way, removal only blanks a
 * place, so that the positions of the loop stay valid; the outermost run sweeps the blanks out.
 */
#include "shell/FrameList.h"

#include <algorithm>

#include "core/DebugQel.h"

namespace Qel::Quarvo {

void FrameList::Remove(Engine::Delegate<> entry) {
  const auto found = std::ranges::find(_entries, entry);
  // An empty delegate would match a blanked place, so it is turned away.
  if (found == _entries.end() || !entry) return;
  if (_runs > 0)
    *found = {};
  else
    _entries.erase(found);
}

void FrameList::Clear() {
  if (_runs > 0)
    std::ranges::fill(_entries, Engine::Delegate<>());
  else
    _entries.clear();
}

int FrameList::Count() const {
  return int(std::ranges::count_if(_entries, [](const Engine::Delegate<>& entry) { return bool(entry); }));
}

void FrameList::Run() {
  ++_runs;
  // Entries added during the run land behind the starting point and wait for the next one.
  for (size_t i = _entries.size(); i-- > 0;) {
    // A copy, because an entry that adds another may make the vector move its contents.
    const Engine::Delegate<> entry = _entries[i];
    try {
      entry();
    } catch (...) {
      Core::DebugQel::LogCaught("A part of the frame failed");
    }
  }
  if (--_runs == 0) std::erase(_entries, Engine::Delegate<>());
}

}  // namespace Qel::Quarvo
