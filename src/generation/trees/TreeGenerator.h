// Trees from hand-made templates: one is picked and perhaps turned, tried on the spot, and planted.
#pragma once

#include "generation/trees/FeatureGenerator.h"
#include "native/trees/TreeTemplates.h"

namespace Qel::Quarvo {

using Native::TreeCell;
using Native::TreeKind;
using Native::TreeTemplate;

class TreeGenerator : public BaseFeatureGenerator {
 public:
  bool GenerateFeature(Chunk& chunk, Vector3i position, bool checkNeighbour, EvolvedBlocks& updated) override;

 protected:
  // `hasFirmGround`: no trunk stands on air or water.
  explicit TreeGenerator(TreeKind kind, bool hasFirmGround = false)
      : BaseFeatureGenerator(ItemId::Wood, TreeDecor(kind)), _kind(kind), _hasFirmGround(hasFirmGround) {}

  // All positions are local to `chunk` and may lie in the columns around it.
  virtual void PlaceTree(Chunk& chunk, Vector3i position, const TreeTemplate& tree, EvolvedBlocks& updated);
  virtual bool CheckIfTreeCanBePlacedHere(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                          bool checkNeighbour) const;
  virtual bool CanGrowInto(ItemId block) const { return block == ItemId::Air; }

  void GenerateTree(Chunk& chunk, Vector3i position, const TreeTemplate& tree, EvolvedBlocks& updated) const;
  static void FillGroundUnderTheTrunk(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                      EvolvedBlocks& updated);

  static BlockData GetBlockData(Chunk& chunk, Vector3i position, bool checkNeighbour);
  static void SetBlockData(Chunk& chunk, Vector3i position, BlockData block, EvolvedBlocks& updated);

 private:
  const TreeKind _kind;
  const bool _hasFirmGround;
};

class StandardTreeGenerator : public TreeGenerator {
 public:
  StandardTreeGenerator() : TreeGenerator(TreeKind::Standard) {}
};

class BirchTreeGenerator : public TreeGenerator {
 public:
  BirchTreeGenerator() : TreeGenerator(TreeKind::Birch) {}
};

class SavannaTreeGenerator : public TreeGenerator {
 public:
  SavannaTreeGenerator() : TreeGenerator(TreeKind::Savanna) {}
};

class DarkOakTreeGenerator : public TreeGenerator {
 public:
  DarkOakTreeGenerator() : TreeGenerator(TreeKind::DarkOak, true) {}
};

class NormalSpruceTreeGenerator : public TreeGenerator {
 public:
  NormalSpruceTreeGenerator() : TreeGenerator(TreeKind::Spruce, true) {}
};

// Jungle trees. They also grow in shallow water; vines hang from them, and now and then a cocoa pod.
class JungleTreeGenerator : public TreeGenerator {
 public:
  JungleTreeGenerator() : TreeGenerator(TreeKind::Jungle, true) {}

 protected:
  void PlaceTree(Chunk& chunk, Vector3i position, const TreeTemplate& tree, EvolvedBlocks& updated) override;
  bool CheckIfTreeCanBePlacedHere(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                  bool checkNeighbour) const override;
  bool CanGrowInto(ItemId block) const override { return block == ItemId::Air || block == ItemId::Flowing_Water; }

 private:
  static void DecorateWithVines(Chunk& chunk, Vector3i position, const TreeTemplate& tree, EvolvedBlocks& updated);
  static void DecorateWithCocoa(Chunk& chunk, Vector3i position, const TreeTemplate& tree, EvolvedBlocks& updated);
  static bool AddCocoa(Chunk& chunk, Vector3i wood, EvolvedBlocks& updated);
};

}  // namespace Qel::Quarvo
