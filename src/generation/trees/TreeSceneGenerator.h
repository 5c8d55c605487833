// For those who draw trees by hand: notes what is built on flat land, in three parts if they like, and writes it as
// text when the world is left. `./play --flat --export-tree FILE`. One while a world is loaded, and only with
// Developer::IsOn. Main thread.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>

#include "core/signals/Subscriptions.h"
#include "generation/trees/TreeTester.h"
#include "kitlo/enums/Enum.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class BlockChangedData;
class IServiceLocator;

QEL_ENUM(TreeSide, int32_t, Footer = 0, Body = 1, Header = 2)

class TreeSceneGenerator {
 public:
  using Blocks = std::map<Vector3i, ItemId, bool (*)(const Vector3i&, const Vector3i&)>;

  explicit TreeSceneGenerator(IServiceLocator& container);
  ~TreeSceneGenerator();
  TreeSceneGenerator(const TreeSceneGenerator&) = delete;

  static inline std::filesystem::path ExportFile;  // empty: nothing is written
  static TreeSceneGenerator* Current() { return _current; }

  std::optional<TreeSide> Dict;  // the part that changes belong to from now on; none: to no part

  const Blocks& GetDict(TreeSide side) const { return _parts[size_t(side)]; }
  std::string GetBlocks(TreeSide side) const;  // "{{{ItemId.Wood,},},}"; empty when nothing was built

  // Everything that was built on the flat land. Nothing in other worlds.
  TreeTester::TreeBlocks SaveWorld() const;
  static bool CheckBlockData(int y, BlockData block);             // true: the flat land has it there
  static std::string Draw(const TreeTester::TreeBlocks& blocks);  // as the game's own trees are written
  std::string Export() const;                                     // all of it

 private:
  void OnBlockChanged(const BlockChangedData& changes);
  void OnStopEvents();  // the player leaves, and the land is still there
  static TreeTester::TreeBlocks Box(const Blocks& blocks);

  static inline TreeSceneGenerator* _current = nullptr;
  IServiceLocator& _container;
  Blocks _parts[3];
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
