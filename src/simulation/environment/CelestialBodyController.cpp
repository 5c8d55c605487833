/*
 * Draws sun and moon as textured squares that circle the player. The square is built once at its
 * full distance from the origin; Processed() then only changes the angle, and Follow() must be
 * called afterwards to bring it into the scene as a turn about the player. The sun's colour
 * follows the events of the sky.
 */
#include "simulation/environment/CelestialBodyController.h"

#include <cmath>
#include <string>

#include "engine/assets/Resources.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Texture.h"

namespace Qel::Quarvo {

using Engine::Color;
using Engine::Vec3;

namespace {

constexpr Color DAY = Engine::Rgba8{255, 255, 200, 255}, NIGHT = Engine::Rgba8{127, 112, 0, 255},
                SUNRISE = Engine::Rgba8{255, 225, 0, 255}, SUNSET = SUNRISE;

Color Through(Color from, Color middle, Color to, float progress) {
  return progress < 0.5f ? Lerp(from, middle, 2 * progress) : Lerp(middle, to, 2 * progress - 1);
}

// The square of the sun or moon. It faces the player from the East, and goes its way by turning about the North axis.
Engine::MeshPtr FacingWest(float size) {
  const float distance = CelestialBodyController::DistanceToBody, half = size / 2;
  const Vec3 corners[] = {
      {distance, -half, half}, {distance, half, half}, {distance, half, -half}, {distance, -half, -half}};
  const Engine::Vec2 uvs[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
  return Engine::Mesh::Create({.Positions = corners, .Colors = {}, .Uvs = uvs, .Submeshes = {indices}});
}

}  // namespace

CelestialBodyController::CelestialBodyController(const char* name, float size, float periodOffset)
    : _material(Engine::Material::Create(name)), _periodOffset(periodOffset), _angleRad(periodOffset) {
  _material->SetMainTexture(Engine::Resources::Load<Engine::Texture>(std::string("Art/Ulbran/") + name));
  _entry = Engine::DrawScene::Add({.Shape = FacingWest(size), .Materials = {_material}});
}

// The scene holds the entry by itself, so it has to be taken out here.
CelestialBodyController::~CelestialBodyController() { Engine::DrawScene::Remove(_entry); }

// Agrees with the turn in Follow(): angle 0 points East, a quarter turn points up.
Vec3 CelestialBodyController::Direction() const { return {std::cos(_angleRad), std::sin(_angleRad), 0}; }

void CelestialBodyController::Follow(Vec3 playerPos) {
  const Engine::Quat turn = Engine::AxisAngle(_angleRad * Engine::RADIANS_TO_DEGREES, Engine::NORTH);
  Engine::DrawScene::SetWorld(_entry, Engine::Pose(playerPos, turn));
}

void CelestialBodyController::SetColor(Color color) { _material->SetMainColor(color); }

void SunController::OnDawnInProgress(float progress) { SetColor(Through(NIGHT, SUNRISE, DAY, progress)); }
void SunController::OnDuskInProgress(float progress) { SetColor(Through(DAY, SUNSET, NIGHT, progress)); }
void SunController::OnDayHasStarted() { SetColor(DAY); }
void SunController::OnNightHasStarted() { SetColor(NIGHT); }

MoonController::MoonController() : CelestialBodyController("Moon", 60, Engine::PI) {}

}  // namespace Qel::Quarvo
