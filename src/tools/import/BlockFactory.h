// Makes our blocks of those in worlds from elsewhere: a number, and four bits that say how it stands. What takes its
// shape from neighbours gets it later (ConverterWorld). Any thread.
#pragma once

#include <span>
#include <vector>

#include "native/BlockData.h"

namespace Qel::Quarvo::Converter {

class BlockFactory {
 public:
  // The mark of a door that waits for its other half: it keeps the four bits in its extra byte, below this one.
  static constexpr uint8_t DOOR_MARK = 64;

  using IBlockBuilder = BlockData (*)(ItemId item, uint8_t aditionalByte);
  struct Items {
    IBlockBuilder Build;
    std::vector<int> Numbers;  // block ids of the imported format
    int NewItem = -1;          // ItemId of the game; -1: the same as the imported id
  };

  BlockFactory();
  explicit BlockFactory(std::span<const Items> builders);  // std::logic_error: two builders for one id

  BlockData Create(int item, uint8_t aditionalByte) const;

 private:
  struct BuilderInfo {
    IBlockBuilder Builder = nullptr;  // null: the default one
    int NewId = -1;
  };
  std::vector<BuilderInfo> _factories;  // by imported block id
};

}  // namespace Qel::Quarvo::Converter
