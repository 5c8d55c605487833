/*
 * Draws the sky as a small box and a mesh of stars, both centred on the eye, and publishes
 * colours, glow and sun direction as global shader values. The setters store their input and call
 * UpdateColor, which derives all of these from the stored state, so their order does not matter.
 * Follow only moves and turns the two shapes.
 */
#include "simulation/environment/SkyController.h"

#include <cmath>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/base/Random.h"
#include "engine/gfx/Fog.h"
#include "engine/gfx/Globals.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "helpers/values/Constants.h"
#include "simulation/environment/FogController.h"

namespace Qel::Quarvo {

using Engine::Color;
using Engine::Vec3;

namespace {

constexpr Color GLOW{1, 0.42f, 0.12f};
constexpr int STARS = 900;
constexpr float RADIUS = 150;

const Engine::PropertyId SKY_COLOR = Engine::Property("_SkyColor"), SKY_GLOW = Engine::Property("_SkyGlow"),
                         SUN_DIRECTION = Engine::Property("_SunDirection"), FOG_EASE = Engine::Property("_FogEase"),
                         IS_IN_WATER = Engine::Property("_IsInWater"), RAINING = Engine::Property("_Rain");

// The stars: small squares anywhere on the sphere, most of them faint.
Engine::MeshPtr MakeStars() {
  // A fixed seed gives the same stars every time.
  Engine::Random random(7);
  std::vector<Vec3> positions;
  std::vector<Engine::Rgba8> colors;
  std::vector<uint32_t> indices;
  for (int i = 0; i < STARS; ++i) {
    // An even spread of heights with an even spread of angles covers the sphere evenly; picking
    // two angles instead would crowd the poles.
    const float height = random.NextFloat() * 2 - 1, around = random.NextFloat() * 2 * Engine::PI;
    const float flat = std::sqrt(1 - height * height);
    const Vec3 out(flat * std::cos(around), height, flat * std::sin(around));
    // Near the poles the cross product with UP shrinks towards zero and could not be normalized,
    // so EAST takes over there.
    const Vec3 side = Engine::Normalize(Engine::Cross(out, std::fabs(height) < 0.9f ? Engine::UP : Engine::EAST));
    const Vec3 up = Engine::Cross(side, out);
    // The cube keeps most stars small: magnitude 0.5 gives 0.22, and only values near 1 come close
    // to 0.53.
    const float magnitude = random.NextFloat(), size = 0.18f + 0.35f * magnitude * magnitude * magnitude;
    const auto first = uint32_t(positions.size());
    for (auto [x, y] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
      positions.push_back(out * RADIUS + (side * float(x) + up * float(y)) * size);
    const auto light = uint8_t(90 + 165 * magnitude);
    // Red falls as blue rises, from warm to cold; a tone of up to 40 keeps blue within a byte.
    const auto tone = uint8_t(random.Next(40));
    colors.insert(colors.end(), 4, {uint8_t(255 - tone), 240, uint8_t(215 + tone), light});
    for (uint32_t corner : {0, 1, 2, 0, 2, 3}) indices.push_back(first + corner);
  }
  return Engine::Mesh::Create({.Positions = positions, .Colors = colors, .Uvs = {}, .Submeshes = {indices}});
}

}  // namespace

SkyController::SkyController() : _starsMaterial(Engine::Material::Create("Stars")) {
  _dome = Engine::DrawScene::Add({.Shape = Engine::Mesh::Box(Vec3(2)), .Materials = {Engine::Material::Create("Sky")}});
  _stars = Engine::DrawScene::Add({.Shape = MakeStars(), .Materials = {_starsMaterial}, .Visible = false});
  Engine::Globals::Set(FOG_EASE, 1.0f);
  UpdateColor();
}

SkyController::~SkyController() {
  Engine::DrawScene::Remove(_dome);
  Engine::DrawScene::Remove(_stars);
  // Global values outlive this object, so each is put back by hand.
  Engine::Globals::Set(SKY_COLOR, Engine::Vec4(0));  // nothing but fog, as before
  Engine::Globals::Set(SKY_GLOW, Engine::Vec4(0));
  Engine::Globals::Set(FOG_EASE, 0.0f);
  Engine::Fog::SetHeightShare(1);
  Engine::Globals::Set(IS_IN_WATER, 0.0f);
  Engine::Globals::Set(RAINING, 0.0f);
}

void SkyController::Processed(float starAngleRad, float sunAngleRad) {
  // EnvironmentManager passes the moon's angle here, so the stars turn with the moon.
  _starAngle = starAngleRad;
  _sunAngle = sunAngleRad;
  UpdateColor();
}

void SkyController::Follow(Vec3 playerPos) {
  Engine::DrawScene::SetWorld(_dome, Engine::Pose(playerPos, Engine::NO_ROTATION));
  // The stored angle is in radians, while the rotation is built from degrees.
  const Engine::Quat turn = Engine::AxisAngle(_starAngle * Engine::RADIANS_TO_DEGREES, Engine::NORTH);
  Engine::DrawScene::SetWorld(_stars, Engine::Pose(playerPos, turn));
}

void SkyController::SetBrightness(float value) {
  _brightness = value;
  UpdateColor();
}

void SkyController::SetRainy(float value) {
  _rainy = value;
  UpdateColor();
}

void SkyController::SetSurroundings(bool isInWater, bool isInLava, bool isInNether) {
  _isInWater = isInWater;
  _hasSky = !isInWater && !isInLava && !isInNether;
  UpdateColor();
}

void SkyController::UpdateColor() {
  _color = Engine::Lerp(DayColor, RainyColor, _rainy) * _brightness;
  // Peaks at 1 when brightness is 0.5, in the middle of dawn or dusk, and is 0 by full day and at
  // night; 0.25 gives 0.75. Rain dims it.
  const float glow = _hasSky ? 4 * _brightness * (1 - _brightness) * (1 - _rainy) : 0;
  const Vec3 sun(std::cos(_sunAngle), std::sin(_sunAngle), 0);
  // Where there is no sky, all is fog, which surrounds the eyes.
  Engine::Fog::SetHeightShare(_hasSky ? Constants::FogHeightShare : 1);
  Engine::Globals::Set(IS_IN_WATER, _isInWater ? 1.0f : 0.0f);
  Engine::Globals::Set(RAINING, _hasSky ? _rainy : 0.0f);
  // The fourth part is no opacity: it tells whether there is a sky at all.
  Engine::Globals::Set(SKY_COLOR, Engine::Vec4(_color.R, _color.G, _color.B, _hasSky ? 1 : 0));
  Engine::Globals::Set(SKY_GLOW, Engine::Vec4(GLOW.R, GLOW.G, GLOW.B, glow));
  Engine::Globals::Set(SUN_DIRECTION, Engine::Vec4(sun, 0));

  const float stars = _hasSky ? 1 - _brightness : 0;
  // By full day the stars would be wholly transparent, so they are not drawn.
  Engine::DrawScene::SetVisible(_stars, stars > 0);
  _starsMaterial->SetMainColor({1, 1, 1, stars});
}

}  // namespace Qel::Quarvo
