// What runs in every frame of a loaded world. The last one added runs first; a failure ends only its own call. Main
// thread. Entries may add and remove any entry while the list runs; each of the others still runs once.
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
  void Clear();
  void Run();
  int Count() const;
  std::weak_ptr<const void> Life() const { return _life.Ref(); }

 private:
  std::vector<Engine::Delegate<>> _entries;  // empty ones were removed while the list runs
  int _runs = 0;                             // under way, one inside the other
  Core::ListLife _life;
};

}  // namespace Qel::Quarvo
