#include "tools/import/StringToBlockMap.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "tools/import/BlockNames.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo::Converter {

namespace {

constexpr int MOST_BLOCKS = 250;  // higher numbers are items that cannot be placed

BlockData Make(const BlockName& name, const CompassController& compass) {
  const BlockLook& look = name.Look;
  const auto turned = [&](Facing facing) { return facing.IsTurned ? compass.Rotate(facing.Side) : facing.Side; };
  BlockData block = BlockData(name.Item, name.Decor).WithFace(turned(look.Face)).WithOverlay(turned(look.Overlay));
  block = block.WithHeight(look.Height).WithWidth(look.Width).WithAdditional(look.Additional);
  block.SetExtraData(look.Extra);
  block.SetContentData(look.Content);
  return block;
}

BlockData OfItem(const std::string& element) {
  std::string name(Engine::Trim(element));
  std::ranges::replace(name, ' ', '_');
  auto id = KitloCore::FromName<ItemId>(name);
  if (const auto number = Engine::ReadNumber<int16_t>(name); !id && number && *number >= 0) id = ItemId(*number);
  if (!id) throw std::invalid_argument("'" + element + "' is no block");
  if (int(*id) < MOST_BLOCKS) return BlockData(*id, 0);
  Core::DebugQel::LogError("Block with name " + element + " successfully found as " + name + ", but value >= 250");
  throw std::invalid_argument("'" + element + "' is a thing");
}

}  // namespace

StringToBlockMap::StringToBlockMap(const CompassController& compass) {
  for (const BlockName& name : BlockNames()) _data.emplace(Normalize(name.Name), Make(name, compass));
}

std::string StringToBlockMap::Normalize(std::string_view str) {
  std::vector<std::string> words;
  for (std::string_view word : Engine::Words(str)) {
    std::string plain;
    for (const char letter : word)
      if (std::isalnum(uint8_t(letter))) plain += char(std::tolower(uint8_t(letter)));
    if (!plain.empty()) words.push_back(std::move(plain));
  }
  std::ranges::sort(words);
  std::string key;
  for (const std::string& word : words) key += (key.empty() ? "" : " ") + word;
  return key;
}

BlockData StringToBlockMap::Block(const std::string& element) const {
  const auto known = _data.find(Normalize(element));
  const BlockData block = known != _data.end() ? known->second : OfItem(element);
  if (Is::Slab(block.ItemId()))
    return BlockData(block.ItemId(), block.DecorId()).WithHeight(7).WithAdditional(block.AdditionalData());
  if (Is::Sign(block.ItemId()))
    return block.WithAdditional(uint8_t(BlockHelper::AddDirectionToByte(0, block.FaceDirection())));
  return block;
}

}  // namespace Qel::Quarvo::Converter
