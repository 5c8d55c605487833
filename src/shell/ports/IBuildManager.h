// The rules of placing and digging blocks, as other folders see them. Main thread.
#pragma once

namespace Qel::Quarvo {

struct BlockDataPosition;

class IBuildManager {
 public:
  virtual ~IBuildManager() = default;

  // Makes the block there fall or break when nothing holds it any more; true when it does.
  virtual bool CheckFallingBlock(const BlockDataPosition& position, bool checkVines) = 0;
};

}  // namespace Qel::Quarvo
