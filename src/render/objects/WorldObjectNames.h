// The assets in the catalogues of WorldObjects. Each entry is the asset of that name: WorldObjects/Common, /Menu and
// /Game for templates, /Models for meshes with their materials, /Skins for textures.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(CommonObject, uint8_t, FlyingSpriteView)

QEL_ENUM(MenuObject, uint8_t, LanguageBanner, SkinBanner)

QEL_ENUM(GameObject, uint8_t, ItemGO, Shadow, SimpleItemViewer, NewSurvivalItemViewer, SelectableItemViewer,
         FoldedCreativeItemViewer, RecipeOutputItemViewer, CreativeItemViewerContainer, ItemViewer, NewShopItemViewer,
         CreativeItemViewer, HotbarItemViewer, BargainViewer, CubeCursor, BuildCursor, BlockPreview, TeammateBanner,
         ExplosionEffects, BlueprintArrow, EntityFireParticles)

// The first ten are the tools, in the order of their materials.
QEL_ENUM(GameModel, uint8_t, Pickaxe, Showel, Axe, Hoe, Sword, Bow, Hammer, Trowel, Trident, Crossbow, Bobber,
         FishingRod, Arrow, Rocket, Boat, Shield, ArmorStand, PumpkinProjectile)

QEL_ENUM(GameMaterial, uint8_t, ToolWooden, ToolStone, ToolIron, ToolDiamond, ToolGolden, ToolBow, ToolHammer,
         ToolTrowel, ToolTrident, ToolCrossbow, Bobber, FishingRod, Arrow, Rocket, Boat, Shield, ArmorStand,
         PumpkinProjectile)

QEL_ENUM(GameSkin, uint8_t, PlayerBoyDeath, PlayerGirlDeath, WolfNormal, WolfTammed)

}  // namespace Qel::Quarvo
