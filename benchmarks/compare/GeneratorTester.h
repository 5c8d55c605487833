// Says whether the land and its liquids are still those of the documents that were written once: `./bench compare`.
// The lines go to the standard output; each check gives how many differences there are.
#pragma once

#include <filesystem>

#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IWorld;

struct GeneratorTester {  // one column, block by block
  IWorld& World;
  std::filesystem::path Folder;

  void SaveChunk(Vector2i corner) const;
  int CheckChunk(Vector2i corner) const;
};

struct LiquidChecker {  // the four columns around the origin; new liquids are not noticed
  IWorld& World;
  std::filesystem::path Folder;

  static const char* GetLiquidXmlPath(KitloCore::ItemId liquid);  // std::out_of_range: it is none
  void SaveLiquidBlocks(KitloCore::ItemId liquid) const;
  int CheckLiquid(KitloCore::ItemId liquid) const;
};

}  // namespace Qel::Quarvo
