// How web pages that show buildings call their blocks, and which ones of ours they are. Any thread.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "kitlo/enums/Direction.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo::Converter {

struct Facing {
  KitloCore::Direction Side;
  bool IsTurned = false;  // whether the compass of the page turns it
};

struct BlockLook {
  Facing Face{KitloCore::Direction::South};
  uint8_t Height = 15, Width = 15;  // sixteenths of a block, less one
  Facing Overlay{KitloCore::Direction::None};
  uint8_t Additional = 0, Extra = 0, Content = 0;
};

struct BlockName {
  std::string_view Name;
  KitloCore::ItemId Item;
  uint8_t Decor;
  BlockLook Look = {};
};

std::span<const BlockName> BlockNames();

}  // namespace Qel::Quarvo::Converter
