// All GL calls of the engine stand in this folder, behind plain numbers and records. Main thread.
// Without a context IsReady() is false, names are 0 and every call does nothing.
#pragma once
#include <cstdint>
#include <span>
#include <string>

#include "engine/base/Color.h"
#include "engine/base/Vec.h"

namespace Qel::Engine::Gl {

void Start();  // needs a current GL context
void Stop();   // names of GL objects become invalid, also for the next context
bool IsReady();
uint32_t Epoch();                       // of the context: another number for the next one, 0 without
void ReportErrors(const char* during);  // an error line when GL has complained since the last call
std::string Describe();                 // renderer and version

// Textures: rows from the bottom, `channels` 3 or 4.
uint32_t CreateTexture();
void DeleteTexture(uint32_t texture);
void SetTextureLevel(uint32_t texture, int level, int width, int height, int channels, const void* pixels);
void SetTexturePart(uint32_t texture, int x, int y, int width, int height, int channels, const void* pixels);
void SetTextureSampling(uint32_t texture, bool isLinear, bool repeats, int lastLevel);
void MakeDepthTexture(uint32_t texture, int width, int height);  // shaders read the nearest pixel
void MakeMips(uint32_t texture);
void BindTexture(int unit, uint32_t texture);

// Framebuffers; 0 is the screen.
uint32_t CreateTarget(uint32_t texture, uint32_t depth);
void DeleteTarget(uint32_t framebuffer);
void SetTargetDepth(uint32_t framebuffer, uint32_t depth);  // 0: none, so that a shader can read the texture
void BindTarget(uint32_t framebuffer);
void SetViewport(int x, int y, int width, int height);  // also limits Clear
void Clear(bool color, bool depth, Color background);
// Copies a picture at another size, without filters that would see more than four pixels each.
void CopyPicture(uint32_t from, int fromWidth, int fromHeight, uint32_t to, int toWidth, int toHeight);
void ReadPixels(uint32_t framebuffer, int x, int y, int width, int height, void* rgba);

// How surfaces meet what is already drawn.
enum class Blend : uint8_t { Off, Alpha, Add, Multiply, Premultiplied };
enum class Cull : uint8_t { Back, Front, Off };
struct Surface {
  Blend Mixing = Blend::Off;
  Cull Hidden = Cull::Back;
  bool DepthTest = true, DepthWrite = true;
  float OffsetFactor = 0, OffsetUnits = 0;
  bool operator==(const Surface&) const = default;
};
void Apply(const Surface& surface);

void SetScissor(int x, int y, int width, int height);
void NoScissor();

// Triangles for one frame: screens, mostly. Vertices are 20 bytes: x y, u v, colour.
struct ScreenVertex {
  Vec2 Position, Uv;
  Rgba8 Tint;
};
void DrawTriangles(std::span<const ScreenVertex> vertices, std::span<const uint16_t> indices);

// Buffers of bytes that shaders see as the block bound to `point`.
uint32_t CreateBlock(int point, size_t bytes);
void SetBlock(uint32_t block, std::span<const std::byte> content);
void DeleteBlock(uint32_t block);

}  // namespace Qel::Engine::Gl
