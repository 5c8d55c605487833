/*
 * Turns village houses into numbered template files. WriteHouseTemplates tries one design after
 * another, TemplateOf copies a fitting one into the cells of a generator, and HouseGenerator gives
 * the bytes to write.
 */
#include "tools/content/HouseTemplates.h"

#include <algorithm>

#include "native/BlockDatas.h"
#include "native/places/Houses.h"
#include "tools/content/AssetTarget.h"
#include "tools/templates/HouseGenerator.h"

namespace Qel::Quarvo {
namespace {

// Only marks that place a block are copied; cells with any other use become air.
HouseGenerator::Data TemplateOf(const Native::Model& house) {
  auto cells = std::make_shared<BaseGenerator::Cells>(house.SizeX, house.SizeY, house.SizeZ);
  for (int x = 0; x < house.SizeX; ++x)
    for (int y = 0; y < house.SizeY; ++y)
      for (int z = 0; z < house.SizeZ; ++z)
        if (const Native::Mark& mark = house.At(x, y, z); mark.What == Native::Mark::Use::Place)
          cells->At(x, y, z) = mark.Block;
        else
          cells->At(x, y, z) = BlockDatas::AirBlock;
  return {std::move(cells), Direction::South};
}

}  // namespace

void WriteHouseTemplates(AssetTarget& assets) {
  constexpr int LONGEST = 16;  // blocks: a column has room for no more
  // Style and colour follow the number of files written, not the design. If a design is too long,
  // the next is tried in the same style, so file numbers have no gaps and styles take turns: file
  // 4 gets style 4 % 3 = 1.
  for (int design = 0, written = 0; written < HouseGenerator::SHIPPED; ++design) {
    const auto style = Native::VillageStyle(written % 3);
    const auto house = Native::HouseModel(design, style, written % Native::HOUSE_COLOURS, true, 0);
    if (std::max(house->SizeX, house->SizeZ) > LONGEST) continue;
    const std::vector<uint8_t> bytes = HouseGenerator::ToBytes(TemplateOf(*house));
    assets.Write("HouseGenerator/HouseGenerator_" + std::to_string(written++) + ".data",
                 std::as_bytes(std::span(bytes)));
  }
}

}  // namespace Qel::Quarvo
