// What the sources of this folder share. Nobody else includes it.
#pragma once
#include <cstdint>
#include <vector>

#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/gfx/Shader.h"
#include "engine/gfx/Texture.h"

namespace Qel::Engine {

struct AssetSource;

uint64_t NextStamp();  // never 0, never the same twice: tells whether values have changed since they were sent

// All living materials by the small number that draws are sorted by.
struct MaterialSlots {
  std::vector<Material*> All;  // gaps are null
  std::vector<uint16_t> Free;
  bool IsOrderStale = true;  // a queue, shader or main texture has changed
};
extern MaterialSlots& materialSlots;

// Numbers of living meshes, and which have changed since their entries were measured.
struct MeshNumbers {
  std::vector<uint8_t> HasChanged;  // by mesh number
  std::vector<uint32_t> Free;
  bool HasAnyChanged = false;
};
extern MeshNumbers& meshNumbers;

struct MaterialAccess {
  static uint16_t Slot(const Material& m) { return m._slot; }
  static uint64_t Stamp(const Material& m) { return m._stamp; }
  static Shader& ShaderOf(const Material& m) { return *m._shader; }
  static uint32_t Keywords(const Material& m) { return m._keywordMask; }
  static TexturePtr NoTexture();
};

struct MeshAccess {
  static uint32_t Number(const Mesh& m) { return m._number; }
  static uint32_t Page(const Mesh& m) { return m._place.Page; }
  static uint32_t FirstIndex(const Mesh& m, int submesh) { return m._place.FirstIndex + m._ranges[submesh].First; }
  static const std::array<uint32_t, 6>& Sides(const Mesh& m, int submesh) { return m._ranges[submesh].Sides; }
};

struct TextureAccess {
  static uint32_t Name(const Texture& t) { return t._name; }
  static TexturePtr WithoutPixels(int width, int height, const TextureOptions& options);  // size only: no GL texture
  static TexturePtr ToDrawInto(int width, int height, const TextureOptions& options);     // its pixels are undefined
  static TexturePtr OfDepth(int width, int height);
};

struct TargetAccess {
  static uint32_t Framebuffer(const RenderTarget& t) { return t._framebuffer; }
  static void Finish(const RenderTarget& t);  // after drawing: generates the mipmaps
};

// Sends a program its values from material, globals and defaults, and binds the textures that it reads.
void SendValues(Shader& shader, Shader::Variant& variant, const Material* material);
void ClearGlobals();
void RegisterGraphicsAssets();
SpritePtr ReadLateSprite(const AssetSource& source);

}  // namespace Qel::Engine
