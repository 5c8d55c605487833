// The shader values and variants that the game sets.
#pragma once

#include "engine/gfx/Property.h"

namespace Qel::Quarvo::Constants {

// The text is what ties an id to its shader variant, and the compiler can't check it: a misspelt
// name still builds. Being inline, each id is one object for the whole program; a plain const here
// would give every including file its own copy and its own call of Keyword.
inline const Engine::KeywordId GreedyMeshingKeyword = Engine::Keyword("GREEDY_MESHING"),
                               PreviewKeyword = Engine::Keyword("PREVIEW"),
                               EnchantmentKeyword = Engine::Keyword("ENCHANTMENT"),
                               MaskKeyword = Engine::Keyword("MASK");

// Spelling counts down to the case of letters: _palette starts small, _PaletteOffset does not.
// PalettePropId stands for a whole array, which InitColoredPalettes sets in one call, so a shader
// that reads it must count places as ColorExtra lays them out. A static object defined after this
// header in a source file is initialised after these ids and may use them.
inline const Engine::PropertyId PalettePropId = Engine::Property("_palette"),
                                PaletteOffsetPropId = Engine::Property("_PaletteOffset"),
                                FaceOffsetFactorPropId = Engine::Property("_FaceOffsetFactor"),
                                FaceOffsetPropId = Engine::Property("_FaceOffset"),
                                FadePropId = Engine::Property("_Fade"), HeightPropId = Engine::Property("_Height"),
                                OffsetPropId = Engine::Property("_Offset"), FootPropId = Engine::Property("_Foot"),
                                EdgePropId = Engine::Property("_Edge"),
                                HighlightPropId = Engine::Property("_Highlight"),
                                Highlight1PropId = Engine::Property("_Highlight1"),
                                EnchantmentColorPropId = Engine::Property("_EnchantmentColor"),
                                EnchantmentTexPropId = Engine::Property("_EnchantmentTex"),
                                MainTexPropId = Engine::Property("_MainTex"),
                                GlobalSkyLightPropId = Engine::Property("_GlobalSkyLight"),
                                IlluminateBlockLightPropId = Engine::Property("_IlluminateBlockLight"),
                                DynamicLightingPropId = Engine::Property("_DynamicLighting"),
                                ColorizerColorPropId = Engine::Property("_ColorizerColor"),
                                ColorPropId = Engine::Property("_Color"),
                                FpsDataProperty = Engine::Property("_FpsData");

}  // namespace Qel::Quarvo::Constants
