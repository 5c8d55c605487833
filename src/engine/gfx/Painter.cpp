/*
 * Draws the scene from the lists of DrawQueue, and batches of triangles on the screen. Both ways
 * fill the frame block with matrix, eye, fog and time, then choose a shader variant, send the
 * values of the material and set the surface state. PaintScene takes the draws in the order given
 * and switches program, page and entry values only when they differ from the draw before.
 * StartPainter must come first, as it creates the block that SendFrame writes.
 */
#include "engine/gfx/Painter.h"

#include "engine/frame/Time.h"
#include "engine/gfx/BlurredPicture.h"
#include "engine/gfx/BodyValues.h"
#include "engine/gfx/DrawQueue.h"
#include "engine/gfx/Graphics.h"
#include "engine/gfx/Internal.h"

namespace Qel::Engine {

SceneFog sceneFog;

namespace {

// The first picture of a batch takes the place of its material's main texture.
const PropertyId SHEETS[ScreenBatch::SHEETS] = {Property("_MainTex"), Property("_Sheet1"), Property("_Sheet2"),
                                                Property("_Sheet3")};

struct FrameBlock {  // as Shared.glsl has it
  Mat4 ViewProjection;
  Vec4 CameraPosition, FogColor, Time, Pixels;
};
uint32_t frameBlock = 0;

// Subtracts in double and only then rounds to float. An origin of 10000000.25 with the eye at
// 10000000 gives 0.25, while a float origin would already have lost the quarter.
Vec4 Row(const DrawEntry& entry, const glm::dvec3& eye, int row) {
  return {entry.Basis[0][row], entry.Basis[1][row], entry.Basis[2][row], float(entry.Origin[row] - eye[row])};
}

void SendFrame(const Mat4& viewProjection, const glm::dvec3& eye, Vec2 pixels) {
  const Color& fog = sceneFog.Tint;
  // Shaders need the time for waves and flicker only: an hour keeps it exact.
  FrameBlock block{viewProjection, Vec4(Vec3(eye), 1), Vec4(fog.R, fog.G, fog.B, fog.A),
                   Vec4(float(std::fmod(Time::Now(), 3600.0)), Time::Delta(), 0, 0),
                   Vec4(pixels.x, pixels.y, 1 / pixels.x, 1 / pixels.y)};
  Gl::SetBlock(frameBlock, std::as_bytes(std::span(&block, 1)));
}

// The index ranges of one mesh that are drawn with one call.
class SeenParts {
 public:
  // Adds a submesh without the faces that turn their back on `eye`, a place measured from the mesh.
  void Add(const Mesh& mesh, int submesh, const Vec3* eye) {
    const uint32_t first = MeshAccess::FirstIndex(mesh, submesh), end = first + uint32_t(mesh.IndexCount(submesh));
    uint32_t at = first;
    if (eye) {
      const Bounds& box = mesh.LocalBounds();
      // In the order of Sides: -z, +x, +z, -x, -y, +y. Faces towards -z lie at Max.z or below, so
      // an eye at or beyond Max.z sees none of them. For a box from -0.5 to 0.5 and the eye at (2,
      // 0, -3), +z and -x drop out: with six indices a side, 0 to 11 and 24 to 35 remain.
      const bool isSeen[] = {eye->z<box.Max.z, eye->x> box.Min.x, eye->z > box.Min.z, eye->x < box.Max.x,
                             eye->y<box.Max.y, eye->y> box.Min.y};
      const std::array<uint32_t, 6>& sides = MeshAccess::Sides(mesh, submesh);
      // Skipped sides still move `at` on. Whatever follows the six sides is added below without a
      // test, which is the whole submesh when Sides holds zeros.
      for (size_t i = 0; i < sides.size(); at += sides[i++])
        if (isSeen[i]) Add(at, sides[i]);
    }
    Add(at, end - at);
  }
  std::span<const Gl::IndexRange> All() const { return std::span(_parts).first(_count); }
  // Six sides and the rest make up to seven ranges. The first submesh is added without asking, so
  // MOST_PARTS must be at least 7.
  bool HasRoom() const { return _count + 7 <= _parts.size(); }  // for one more submesh
  void Clear() { _count = 0; }

 private:
  void Add(uint32_t first, uint32_t count) {
    if (count == 0) return;
    if (_count > 0 && _parts[_count - 1].First + _parts[_count - 1].Count == first)
      _parts[_count - 1].Count += count;
    else
      _parts[_count++] = {first, count};
  }
  std::array<Gl::IndexRange, Gl::MOST_PARTS> _parts;
  size_t _count = 0;
};

// Only the material itself is asked for the offsets, not the globals. A value that is missing or
// not a single number counts as 0.
void ApplySurface(const Shader& shader, const Material& material) {
  Gl::Surface surface = shader.Surface;
  if (shader.HasOffsetProperties) {
    auto number = [&](PropertyId id) {
      const PropertyValue* value = material.Find(id);
      if (!value) return 0.0f;
      if (auto* whole = std::get_if<int>(value)) return static_cast<float>(*whole);
      auto* real = std::get_if<float>(value);
      return real ? *real : 0.0f;
    };
    surface.OffsetFactor = number(shader.OffsetFactor);
    surface.OffsetUnits = number(shader.OffsetUnits);
  }
  Gl::Apply(surface);
}

}  // namespace

void StartPainter() { frameBlock = Gl::CreateBlock(Gl::FRAME_BLOCK, sizeof(FrameBlock)); }

void StopPainter() {
  Gl::DeleteBlock(frameBlock);
  frameBlock = 0;
}

void PaintScene(const ViewVolume& view, const Mat4& viewProjection, Vec2 pixels) {
  std::span<const Draw> draws = drawQueue.List(view);
  if (!Gl::IsReady()) return;
  SendFrame(viewProjection, view.Eye, pixels);

  const Material* material = nullptr;
  const Shader::Variant* variant = nullptr;
  uint32_t lastEntry = UINT32_MAX, page = 0;
  bool hadInstances = false, seesBacks = false;
  SeenParts parts;
  for (size_t i = 0; i < draws.size(); ++i) {
    const Draw draw = draws[i];
    DrawEntry& entry = drawQueue.At(draw.Entry);
    const Material* next = materialSlots.All[drawQueue.MaterialSlot(draw)];
    bool hasInstances = !entry.Instances.empty();
    if (next != material || hasInstances != hadInstances) {
      material = next;
      hadInstances = hasInstances;
      Shader& shader = MaterialAccess::ShaderOf(*material);
      Shader::Variant& found = shader.Compiled(MaterialAccess::Keywords(*material), hasInstances);
      Gl::Use(found.Program);
      SendValues(shader, found, material);
      ApplySurface(shader, *material);
      seesBacks = shader.Surface.Hidden != Gl::Cull::Back;
      // Entry values are sent to one program, so another variant needs them again even if the
      // entry is the same.
      if (&found != variant) lastEntry = UINT32_MAX;
      variant = &found;
    }
    const Mesh& mesh = *entry.Shape;
    const Vec3 eye(view.Eye - entry.Origin);
    if (MeshAccess::Page(mesh) != page && !Gl::BindPage(page = MeshAccess::Page(mesh))) {
      page = 0;
      continue;
    }
    if (draw.Entry != lastEntry) {
      lastEntry = draw.Entry;
      const PropertyBlock& block = entry.Block;
      const Vec4 values[Gl::ENTRY_VALUES] = {Row(entry, view.Eye, 0),
                                             Row(entry, view.Eye, 1),
                                             Row(entry, view.Eye, 2),
                                             {block.Tint.R, block.Tint.G, block.Tint.B, block.Tint.A},
                                             block.Fog.value_or(sceneFog.Vector),
                                             block.Custom};
      Gl::SendEntry(variant->Program, values);
      if (entry.Body) {
        BodyAccess::Prepare(*entry.Body);
        Gl::SendBody(variant->Program, entry.Body->Bones, entry.Body->Pieces);
      }
    }
    // The side test compares the eye with the box along the mesh's own axes, so it needs an
    // unturned entry. It is also off where back faces show, where instances share the call and
    // where a parallel view has no single eye point.
    parts.Add(mesh, draw.Submesh, seesBacks || hasInstances || entry.IsTurned || view.IsParallel ? nullptr : &eye);
    if (hasInstances) {
      Gl::SetPageInstances(page, entry.Instances);
      // Without an eye the submesh is added as one unbroken range, so the first part is all of it.
      Gl::DrawInstances(page, parts.All()[0], static_cast<uint32_t>(entry.Instances.size()));
      Gl::SetPageInstances(page, {});
    } else {
      // The next submesh may have the same material: one call then draws both.
      if (i + 1 < draws.size() && draws[i + 1].Entry == draw.Entry && parts.HasRoom() &&
          drawQueue.MaterialSlot(draws[i + 1]) == drawQueue.MaterialSlot(draw))
        continue;
      Gl::DrawParts(page, parts.All());
    }
    parts.Clear();
  }
}

void PaintScreen(std::span<const ScreenBatch> batches, Vec2 pixels) {
  if (!Gl::IsReady() || batches.empty()) return;
  // From pixels to clip space, with the origin at the bottom left: for 800 x 600, (0, 0) goes to
  // (-1, -1), (400, 300) to (0, 0) and (800, 600) to (1, 1).
  Mat4 toClip(1);
  toClip[0][0] = 2 / pixels.x;
  toClip[1][1] = 2 / pixels.y;
  toClip[3] = {-1, -1, 0, 1};
  SendFrame(toClip, glm::dvec3(0), pixels);
  for (const ScreenBatch& batch : batches) {
    if (batch.Blurred) {
      batch.Blurred->Take(pixels);
      // Sent again so that the following batches find this matrix, whatever Take has sent.
      SendFrame(toClip, glm::dvec3(0), pixels);
      continue;
    }
    if (batch.Clip) {
      // Rounds the edges, not the width: 10.4 and 15.7 give 10 and 16, so 6 pixels, and clips that
      // share an edge meet without a gap.
      int left = RoundToInt(batch.Clip->X), bottom = RoundToInt(batch.Clip->Y);
      int width = RoundToInt(batch.Clip->Max().x) - left, height = RoundToInt(batch.Clip->Max().y) - bottom;
      if (width <= 0 || height <= 0) continue;
      Gl::SetScissor(left, bottom, width, height);
    } else {
      Gl::NoScissor();
    }
    Shader& shader = MaterialAccess::ShaderOf(*batch.Look);
    Shader::Variant& variant = shader.Compiled(MaterialAccess::Keywords(*batch.Look), false);
    Gl::Use(variant.Program);
    SendValues(shader, variant, batch.Look.get());
    ApplySurface(shader, *batch.Look);
    // Has to follow SendValues, which binds the material's own textures. An empty place in
    // Pictures leaves those bound.
    for (size_t i = 0; i < variant.Ids.size(); ++i)
      for (int sheet = 0; sheet < ScreenBatch::SHEETS; ++sheet)
        if (variant.Ids[i] == SHEETS[sheet] && batch.Pictures[size_t(sheet)])
          Gl::BindTexture(variant.Program.Uniforms[i].Unit, TextureAccess::Name(*batch.Pictures[size_t(sheet)]));
    Gl::DrawTriangles(batch.Vertices, batch.Indices);
  }
  Gl::NoScissor();
}

// Covers the screen when PaintScreen gets the same `pixels`, since the corners then land on the
// edges of clip space.
ScreenBatch WholePicture(Vec2 pixels, const MaterialPtr& look, const TexturePtr& picture) {
  ScreenBatch batch;
  batch.Look = look;
  batch.Pictures[0] = picture;
  const Rgba8 white{255, 255, 255, 255};
  batch.Vertices = {
      {{0, 0}, {0, 0}, white}, {{0, pixels.y}, {0, 1}, white}, {pixels, {1, 1}, white}, {{pixels.x, 0}, {1, 0}, white}};
  batch.Indices = {0, 1, 2, 0, 2, 3};
  return batch;
}

}  // namespace Qel::Engine
