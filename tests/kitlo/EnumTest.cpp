/*
 * Looks up enum names from values and values from names, including numbers that lie in gaps.
 */
#include "kitlo/enums/Enum.h"

#include <gtest/gtest.h>

#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/ItemTypes.h"

namespace Qel::KitloCore {

TEST(Enum, NamesComeFromTheDeclaration) {
  EXPECT_EQ(NameOf(ItemId::Air), "Air");
  EXPECT_EQ(NameOf(ItemId::QuadCopter), "QuadCopter");
  EXPECT_EQ(NameOf(ItemId::Dropper), "Dropper") << "declared out of order";
  EXPECT_EQ(NameOf(ColorId(-1)), "None");
  EXPECT_EQ(NameOf(ItemId(9)), "") << "a gap in the numbers";
  // NameOf gives empty text for a number without a name, where ToString falls back to its digits.
  // FromName wants the whole name, so a beginning such as Iron finds nothing.
  EXPECT_EQ(ToString(ItemId(9)), "9");
  EXPECT_EQ(FromName<EntityId>("IronGolem"), EntityId::IronGolem);
  EXPECT_EQ(FromName<EntityId>("Iron"), std::nullopt);
  EXPECT_GE(ValuesOf<ItemId>().size(), 367u);  // new kinds may be added
  EXPECT_EQ(ValuesOf<PotionType>().front(), PotionType::None);
}

}  // namespace Qel::KitloCore
