// Lays a stretch of the whole catalogue of blocks, with all their variants, out on flat land at the world's origin:
// rows of eight, with room between them. Main thread.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;

struct TestBlocksController {
  int _sIndex = 0, _eIndex = 1;  // places in the catalogue: of the first block, and behind the last one

  // Places the blocks, one more than last time. False: this is no flat land, or its origin is not loaded.
  bool GenerateBlocks(IServiceLocator& container);
};

}  // namespace Qel::Quarvo
