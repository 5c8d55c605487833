// Behaviour of blocks that needs the rules of the game. Rows name it; it is defined in building/kinds.
#pragma once

#include "blocks/BlockKind.h"

namespace Qel::Quarvo::Actions {

// --- Containers, tables to work at and beds
BlockAction::Construct FaceBuilder;          // its front looks at who places it
BlockAction::Construct FaceBuilderAnywhere;  // like FaceBuilder, but its front may also look up or down
BlockAction::Construct ConstructChest, ConstructHopper, ConstructBed;
BlockAction::Build BuildContainer, BuildChest, BuildBrewingStand, BuildAnvil, BuildBed;
BlockAction::Use UseChest, UseFurnace, UseDispenser, UseDropper, UseHopper, UseBrewingStand, UseCauldron,
    UseCraftingTable, UseEnchantmentTable, UseAnvil, UseBeacon, UseBed;

// --- Doors, gates, torches and vines
BlockAction::Construct ConstructDoor, ConstructTrapdoor, ConstructTorch, ConstructVinesLikeBlock;
BlockAction::Build BuildDoor, BuildTrapdoor, BuildTorch, BuildVines;
BlockAction::Use UseDoor, UseTrapdoor, UseFenceGate, UseFence, UseWall;
BlockAction::Use TakeTap;   // nothing happens, and nothing is built there
BlockAction::Use LeaveTap;  // not even flint and steel does anything, but one can build there

// --- Shapes
BlockAction::Construct ConstructStairs, ConstructSlab, ConstructCarpet, ConstructPane, ConstructThinPost;
BlockAction::Build BuildStairs, BuildAnywhere, BuildCarpet, BuildFence, BuildNetherFence, BuildPane, BuildFenceGate;
BlockAction::CanReplace CanReplaceSlab;

// --- Liquids and fire
BlockAction::Construct ConstructWater, ConstructLava;
BlockAction::Build BuildWater, BuildLava, BuildSponge, BuildConcretePowder;
BlockAction::Use UseWater, UseLava, UseFire;

// --- Plants and ground
BlockAction::Construct ConstructDeadBush, ConstructLeaves;
BlockAction::Construct ConstructNothing;  // it cannot be placed, except by the water that is tapped
BlockAction::Build BuildSapling, BuildDeadBush, BuildSugarCane, BuildCactus, BuildMushroom, BuildGourd;
BlockAction::Use UseSoil;      // a hoe tills it
BlockAction::Use UseFarmland;  // seeds are sown on it

BlockAction::Use UseLog;  // cocoa is planted on it
BlockAction::CanReplace CanReplaceSnow;
BlockAction::Construct ConstructSnow;
BlockAction::Build BuildSnow;
BlockAction::Use UseSoulSand;

BlockAction::Use UsePlant;  // bone meal makes it grow

// --- Slopes
BlockAction::Construct ConstructSlope;
BlockAction::Use UseSlope, UseSlopeSoulSand;

// --- Decorations
BlockAction::Construct ConstructCake, ConstructPot, ConstructLantern, ConstructPainting, ConstructCampfire,
    ConstructFrame, ConstructSpawner, ConstructSign;
BlockAction::Build BuildCake, BuildPot, BuildLantern, BuildPainting, BuildCampfire, BuildFrame, BuildSign,
    BuildFurniture;
BlockAction::Use UseCake, UsePot, UseCampfire, UseFrame, UseFurniture;
BlockAction::Ignite IgniteCampfire, IgniteObsidian;
BlockAction::Use UseTNT;

// --- Rails
BlockAction::Construct ConstructRail;
BlockAction::Build BuildRail;

// --- Circuits
BlockAction::Construct ConstructButton, ConstructLever, ConstructPlate, ConstructRepeater, ConstructWire,
    ConstructSensor, ConstructObserver, ConstructTripwire, ConstructHook;
BlockAction::Build BuildButton, BuildPlate, BuildRepeater, BuildWire, BuildTripwire, BuildHook;
BlockAction::Use UseButton, UseLever, UseSpawner, UseRepeater, UseComparator, UseSensor, UseTripwire;

}  // namespace Qel::Quarvo::Actions
