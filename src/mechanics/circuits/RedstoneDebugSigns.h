// For developers, while DebugContainer::RedstoneSignsEnabled is on: a text over each part of the loaded circuits with
// its block, whether it is on, and its power. Main thread.
#pragma once

#include <map>
#include <string>

#include "engine/scene/Ref.h"

namespace Qel::Quarvo {

class RedstoneParts;

class RedstoneDebugSigns {
 public:
  ~RedstoneDebugSigns() { Clear(); }
  void Show(const RedstoneParts& parts);  // as they are now
  void Clear();

 private:
  struct Sign {
    Engine::ObjectRef Object;
    std::string Text;
    bool IsSeen = false;
  };
  std::map<const void*, Sign> _signs;  // by part; a part that is used again for another cell moves its text
};

}  // namespace Qel::Quarvo
