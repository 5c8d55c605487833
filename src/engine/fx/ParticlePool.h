// What the sources of particles share. Nobody else includes it.
#pragma once
#include <cstdint>
#include <glm/ext/vector_double3.hpp>
#include <string>
#include <vector>

#include "engine/base/Random.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/gfx/gl/MeshPages.h"

namespace Qel::Engine {

enum class ParticleShape : uint8_t { Point, Box, Ball, Ring, Cone };
enum class ParticleBlend : uint8_t { Cut, Clear, Add };

struct ParticleLook {
  std::vector<std::string> Pictures;
  bool PicksOne = false;
  ParticleRenderMode Render = ParticleRenderMode::Billboard;
  ParticleBlend Blend = ParticleBlend::Cut;
  float Glow = 0;

  float Duration = 1, Delay = 0, Rate = 0;
  bool Loops = false;
  Between<float> Burst;
  int Most = 200;

  ParticleShape Shape = ParticleShape::Point;
  Vec3 Extents{0}, Middle{0};  // of a box; x: the radius of other shapes
  float ConeAngle = 0;
  Vec3 Heading{0, 1, 0};

  Between<float> Life = 1, Speed = 0, Size = 0.125f, Spin, Turn;
  Between<Color> Start = WHITE;
  float Width = 1, Gravity = 0, Drag = 0, Orbit = 0, Sway = 0, SwayRate = 1, Twinkle = 0, Stretch = 0;
  std::vector<float> Grow;
  std::vector<Color> Colors;

  bool IsLocal = false;
  std::string BlockedBy;
  float Far = 64;
};

struct FlyingParticle {
  Vec3 Position;  // from the pool's Anchor, or in the space of the object
  float Age;
  Vec3 Velocity;
  float Life;
  float Size, Angle, Spin;
  Rgba8 Tint;
  uint32_t Chance;  // random bits that its other random values are made from
};

struct ParticleSystem::Pool {
  ParticleLook Look;
  std::vector<FlyingParticle> Flying;
  std::vector<Vec4> Frames;  // of Look.Pictures on the sheet: left, bottom, width, height
  glm::dvec3 Anchor{0};
  bool HasPlane = false, IsShown = true, IsPlaying = false, IsListed = false;
  Plane Ground;
  float Time = 0;         // since Play
  float Owed = 0;         // fraction of the next particle that the emission rate has made so far
  float LastMade = 0;     // Time at which the last particle may have been emitted
  float Unseen = 0;       // seconds off screen that are still to be simulated
  bool HasEnded = false;  // its duration is over; it was not stopped
  int Layer = -2;         // layer of particle blockers at this place; -2: not asked for yet
  Vec2 Light{0, 1};
  float LightAge = 1e9f;
  MeshPtr Shape;
  MaterialPtr Surface;
  TexturePtr Picture;

  void FindFrames();
  Bounds Reach(Vec3 at) const;  // bounding box of its particles
  void Start(Random& random, const Transform& pose, int count);
  void Advance(float seconds, Random& random, const Transform& pose, const std::string& name);
  void Move(float seconds, const Transform& pose, const std::string& name);
  void Count(float seconds);  // time that passes off screen, without simulating it
  void CatchUp(Random& random, const Transform& pose, const std::string& name);
  bool IsOver() const;
  void Show(const glm::dvec3& origin, const Transform& pose, std::vector<Gl::Instance>& to) const;
};

// Ends particles that have flown into a blocker of that layer, and remembers which blockers to tell.
struct BlockerField {
  static bool HasAny(int layer);
  // `from` is the particle's place before; both in the world.
  static bool Stops(int layer, Vec3 from, Vec3 to, const std::string& system);
  static void Report();

 private:
  friend class ParticleBlocker;
  struct State;
  static State& All;
};

}  // namespace Qel::Engine
