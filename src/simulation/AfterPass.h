// Work that would change the world under a running pass of liquids or random ticks (loot, breaking blocks, checks for
// support) is collected here and done directly after the pass, in the same tick: before any save. Main thread.
#pragma once

#include <vector>

#include "core/jobs/Action.h"

namespace Qel::Quarvo {

class AfterPass {
 public:
  // The work may keep no Chunk* or BlockDataPosition, but dimension and position.
  void Add(Core::Action work) { _work.push_back(std::move(work)); }
  void Run();  // in order, with what is added meanwhile; an error is logged and ends only its own piece

 private:
  std::vector<Core::Action> _work;
};

}  // namespace Qel::Quarvo
