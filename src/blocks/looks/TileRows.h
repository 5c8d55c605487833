// The rows of the face tiles of blocks drawn by themselves; see TileSet.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

// Numbers the rows of a table of face tiles, which TileSet.cpp builds with one set of six cells
// per name. The place of a name in the list is its row: Default is 0, CobblestoneHigh 1,
// BedrockHigh 2. Pictures() in TileSet.cpp lists its pictures in the same order, so a name added,
// removed or moved here needs the same change there, and TILE_ROWS, the length of both, must
// follow. Default has to stay first, because the slots a block's variants leave unfilled are zero
// and are read as Default. Otherwise the order is free: code refers to rows by name.
QEL_ENUM(TileRow, uint16_t, Default, CobblestoneHigh, BedrockHigh, GravelHigh, GoldOreHigh, IronOreHigh, CoalOreHigh,
         GlassHigh, LapisLazuliOreHigh, LapisLazuliBlockHigh, DispenserHigh, StickyPistonHigh, DeadBushHigh, PistonHigh,
         DandelionHigh, BrownMushroomHigh, RedMushroomHigh, BlockofGoldHigh, BlockofIronHigh, BricksHigh, TNTHigh,
         BookshelfHigh, MossStoneHigh, ObsidianHigh, TorchHigh, FireHigh, MobSpawnerHigh, OakWoodStairsHigh,
         DiamondOreHigh, BlockofDiamondHigh, CraftingTableHigh, FurnaceHigh, BurningFurnaceHigh, OakWoodHigh,
         LadderHigh, StonePressurePlateHigh, WoodenPressurePlateHigh, RedstoneOre, SnowBlockHigh, IceHigh, CactusHigh,
         ClayBlockHigh, SugarCanesHigh, NetherrackHigh, SoulSandHigh, GlowstoneHigh, PortalHigh, CakeHigh, IronBarsHigh,
         MelonBlockHigh, VineHigh, WoodenPlanksHigh, StoneBrickHigh, MyceliumHigh, LilyPadHigh, NetherBrickHigh,
         EnchantmentTableHigh, Cauldron, InactiveRedstoneLampHigh, ActiveRedstoneLampHigh, DropperHigh, SandStoneHigh,
         EmeraldOreHigh, BlockofEmeraldHigh, SpruceWoodStairsHigh, BirchWoodStairsHigh, JungleWoodStairsHigh,
         FlowerPotHigh, WeightedPressurePlateLightHigh, WeightedPressurePlateHeavyHigh, DayLightSensor,
         BlockofRedstoneHigh, NetherQuartzOreHigh, BlockofQuartzHigh, GarlandHigh, AcaciaWoodStairsHigh,
         DarkOakWoodStairsHigh, Slime, Lantern, HayBaleHigh, HardenedClayHigh, BlockofCoalHigh, PackedIceHigh,
         SpruceWoodPlanksHigh, BirchWoodPlanksHigh, JungleWoodPlanksHigh, DarkOakWoodPlanksHigh, AcaciaWoodPlanksHigh,
         GrassPathHigh, ItemFrameBlockHigh, MagmaBlockHigh, NetherWartBlockHigh, RedNetherBrickHigh, ConcretePowderHigh,
         ObserverHigh, Painting, CloudHigh, StoneHigh, GraniteStoneHigh, PolishedGraniteStoneHigh, DioriteStoneHigh,
         PolishedDioriteStoneHigh, AndesiteStoneHigh, PolishedAndesiteStoneHigh, GrassBlockHigh, SnowGrassBlockHigh,
         WarmGrassBlockHigh, DirtHigh, CoarceDirtHigh, PodzolHigh, OakSaplingHigh, SpruceSaplingHigh, BirchSaplingHigh,
         JungleSaplingHigh, AcaciaSaplingHigh, DarkOakSaplingHigh, FlowingWaterHigh, FlowingWaterSwampHigh,
         FlowingLavaHigh, FlowingLavaSwampHigh, SandHigh, RedSandHigh, SpruceWoodHigh, BirchWoodHigh, JungleWoodHigh,
         AcaciaWoodHigh, DarkOakWoodHigh, OakLeavesHigh, SpruceLeavesHigh, BirchLeavesHigh, JungleLeavesHigh,
         AcaciaLeavesHigh, DarkOakLeavesHigh, ChiseledSandstoneHigh, SmoothSandstoneHigh, WhiteWoolHigh, OrangeWoolHigh,
         MagentaWoolHigh, LightBlueWoolHigh, YellowWoolHigh, LimeWoolHigh, PinkWoolHigh, GrayWoolHigh,
         LightGrayWoolHigh, CyanWoolHigh, PurpleWoolHigh, BlueWoolHigh, BrownWoolHigh, GreenWoolHigh, RedWoolHigh,
         BlackWoolHigh, PoppyFlowerHigh, BlueOrchidFlowerHigh, AlliumFlowerHigh, AzureBluetFlowerHigh,
         RedTulipFlowerHigh, OrangeTulipFlowerHigh, WhiteTulipFlowerHigh, PinkTulipFlowerHigh, OxeyeDaisyFlowerHigh,
         ChestHigh, ChestLeftHigh, ChestRightHigh, Crops0High, Crops1High, Crops2High, Crops3High, Crops4High,
         Crops5High, Crops6High, Crops7High, Pumpkin0High, Pumpkin1High, MossyStoneBrickHigh, CrackedStoneBrickHigh,
         ChiseledStoneBrickHigh, Cocoa0High, Cocoa1High, Cocoa2High, AnvilHigh, AnvilSlightlyDamagedHigh,
         AnvilSeriouslyDamagedHigh, ChiseledQuartzBlockHigh, PillarQuartzBlockHigh, WhiteStainedClayHigh,
         OrangeStainedClayHigh, MagentaStainedClayHigh, LightBlueStainedClayHigh, YellowStainedClayHigh,
         LimeStainedClayHigh, PinkStainedClayHigh, GrayStainedClayHigh, LightGrayStainedClayHigh, CyanStainedClayHigh,
         PurpleStainedClayHigh, BlueStainedClayHigh, BrownStainedClayHigh, GreenStainedClayHigh, RedStainedClayHigh,
         BlackStainedClayHigh, WhiteCarpetHigh, OrangeCarpetHigh, MagentaCarpetHigh, LightBlueCarpetHigh,
         YellowCarpetHigh, LimeCarpetHigh, PinkCarpetHigh, GrayCarpetHigh, LightGrayCarpetHigh, CyanCarpetHigh,
         PurpleCarpetHigh, BlueCarpetHigh, BrownCarpetHigh, GreenCarpetHigh, RedCarpetHigh, BlackCarpetHigh,
         SunflowerHigh, LilacSunflowerHigh, DoubleTallgrassSunflowerHigh, DoubleFernHigh, RoseBushHigh, PeonyHigh,
         WetSponge, Sponge, BedFootHigh, BedHeadHigh, TallGrassHigh, FernHigh, TallWarmGrassHigh, PistonHeadHigh,
         StickyPistonHeadHigh, StoneSlabHigh, SandStoneSlabHigh, BricksSlabHigh, StoneBrickSlabHigh,
         FullyHydratedFarmlandHigh, FarmlandHigh, WoodenDoorUpperHigh, WoodenDoorLowerHigh, IronDoorUpperHigh,
         IronDoorLowerHigh, WoodenTrapDoorHigh, OpenWoodenTrapDoorHigh, MellonStem07High, MellonStem8High, Carrot01High,
         Carrot23High, Carrot456High, Carrot7High, Potato01High, Potato23High, Potato456High, Potatot7High,
         OakWoodSlabHigh, SpruceWoodSlabHigh, BirchWoodSlabHigh, JungleWoodSlabHigh, AcaciaWoodSlabHigh,
         DarkOakWoodSlabHigh, IronTrapDoorHigh, OpenIronTrapDoorHigh, Beetroot01High, BeetRoot23High, Beetroot456High,
         Beetroot7High)
inline constexpr int TILE_ROWS = 265;

}  // namespace Qel::Quarvo
