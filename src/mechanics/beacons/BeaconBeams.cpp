/*
 * Draws the beams of the beacons as instances of one mesh, a column one block high that is
 * stretched to the length of each part. Show stores the latest beam of a place and sets up the
 * shared mesh and material when the first one that isn't empty arrives. OnUpdate then rebuilds the
 * instances from the stored beams for the given dimension, and turns and scrolls them by the
 * clock.
 */
#include "mechanics/beacons/BeaconBeams.h"

#include <array>
#include <cmath>

#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Fog.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Texture.h"
#include "helpers/values/Constants.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/ShaderProperties.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float CORE = 0.35f, GLOW = 0.6f;          // blocks across
constexpr float SEEN_FROM = 400, SEEN_UNTIL = 900;  // blocks; fog hides other things much earlier

// Four sides of the core and of the glow around it, one block high; the glow is clearer.
Engine::MeshPtr MakeMesh() {
  std::vector<Vec3> positions;
  std::vector<Engine::Vec2> uvs;
  std::vector<Engine::Rgba8> colors;
  std::vector<uint32_t> indices;
  for (const auto& [width, alpha] : {std::pair(CORE, uint8_t(210)), std::pair(GLOW, uint8_t(70))}) {
    const float half = width / 2;
    const std::array<Vec3, 4> corners = {{{-half, 0, -half}, {half, 0, -half}, {half, 0, half}, {-half, 0, half}}};
    for (size_t side = 0; side < 4; ++side) {
      // Each side gets four vertices of its own, because neighbouring sides need different texture
      // coordinates at their common edge. Two boxes make 32 vertices and 48 indices.
      const auto first = uint32_t(positions.size());
      const Vec3 a = corners[side], b = corners[(side + 1) % 4];
      for (const Vec3& corner : {a, a + Vec3(0, 1, 0), b + Vec3(0, 1, 0), b}) {
        positions.push_back(corner);
        colors.push_back({255, 255, 255, alpha});
      }
      for (float along : {0, 0, 1, 1}) uvs.emplace_back(along, 0);
      for (uint32_t i : {0, 1, 2, 0, 2, 3}) indices.push_back(first + i);
    }
  }
  Engine::MeshView view{.Positions = positions, .Colors = colors, .Uvs = uvs};
  view.Submeshes[0] = indices;
  return Engine::Mesh::Create(view);
}

}  // namespace

void BeaconBeams::Show(const Vector3iD& worldPos, const BeaconExtraParams& beam) {
  // An empty beam replaces the old one as well, which is how a beacon that went out stops being
  // drawn.
  _beams[worldPos] = beam.BeamDatas;
  if (_entry || beam.BeamDatas.empty()) return;
  _material = Engine::Material::Create("Beam");
  _material->SetMainTexture(Engine::Resources::Load<Engine::Texture>("Art/Ulbran/Enchantment"));
  // Hidden at first, since it has no instances until OnUpdate supplies them.
  _entry = Engine::DrawScene::Add({.Shape = MakeMesh(), .Materials = {_material}, .Visible = false});
  Engine::DrawScene::SetProperties(_entry, {.Fog = Engine::Fog::Vector(SEEN_FROM, SEEN_UNTIL)});
}

void BeaconBeams::OnUpdate(KitloCore::DimensionType dimension) {
  if (!_entry) return;
  const float angle = float(Engine::Time::Now()) * Constants::BeaconBeamMeshRotationSpeed;
  const Engine::Quat turn = Engine::FromEuler({0, angle, 0});
  _instances.clear();
  for (const auto& [place, beam] : _beams)
    for (const BeamData& part : beam)
      if (place.Dim == dimension)
        _instances.push_back({.Pose = Engine::Pose(ToV3(part.StartPos) - Vec3(0, part.IsMain ? 0.0f : 0.5f, 0), turn,
                                                   {1, float(part.Length) - (part.IsMain ? 0.5f : 0.0f), 1}),
                              .Tint = part.Color});
  // Must come before the return below, or the instances of the last frame would stay in view once
  // no beam is left.
  Engine::DrawScene::SetVisible(_entry, !_instances.empty());
  if (_instances.empty()) return;
  Engine::DrawScene::SetInstances(_entry, _instances);
  // The remainder keeps the offset below 1 however long the program runs; a large float would move
  // in visible steps. One material serves all parts, so they scroll together.
  _material->SetTextureOffset(Constants::MainTexPropId,
                              {0, float(std::fmod(Engine::Time::Now() * BeaconBeamMeshScrollSpeed, 1))});
}

}  // namespace Qel::Quarvo
