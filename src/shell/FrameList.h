// What runs in every frame of a loaded world. The last one added runs first; a failure ends only its own call. Main
// thread. Entries may add and remove any entry while the list runs.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Delegate.h"

namespace Qel::Quarvo {

class FrameList {
 public:
  FrameList() { _entries.reserve(100); }

  void Add(Engine::Delegate<> entry) { _entries.push_back(entry); }  // twice = called twice
  void Remove(Engine::Delegate<> entry);                             // the first equal one
  void Clear() { _entries.clear(); }
  void Run();
  int Count() const { return int(_entries.size()); }
  std::weak_ptr<const void> Life() const { return _life.Ref(); }

 private:
  std::vector<Engine::Delegate<>> _entries;
  Core::ListLife _life;
};

}  // namespace Qel::Quarvo
