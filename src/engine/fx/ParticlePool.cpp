/*
 * Simulates the particles of one system and writes them out as draw instances. Advance first moves
 * what is flying, then works out from the clock how many new particles are due and lets Start make
 * them. While a system is out of sight, Count only lets time pass, and CatchUp later replays the
 * part of it that still matters. Positions are floats relative to Anchor, or to the object for
 * local systems, and Show turns them into places relative to the drawing origin.
 */
#include "engine/fx/ParticlePool.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/Scenes.h"

namespace Qel::Engine {
namespace {

constexpr float LARGEST_STEP = 0.1f;  // seconds; in longer steps, particles would fly through roofs

float Pick(const Between<float>& range, Random& random) {
  return range.From == range.To ? range.From : range.From + (range.To - range.From) * random.NextFloat();
}

// The value at `t` in a particle's life, from a list of values at even distances.
template <class T>
T At(const std::vector<T>& list, float t) {
  // The list must not be empty. With {1, 3, 2} and t = 0.75, place is 1.5, so the result lies
  // halfway between 3 and 2, at 2.5. At t = 1 both indices are the last one.
  const float place = t * float(list.size() - 1);
  const size_t i = std::min(size_t(place), list.size() - 1), next = std::min(i + 1, list.size() - 1);
  return list[i] + (list[next] + list[i] * -1.0f) * (place - float(i));
}

Vec3 AnyDirection(Random& random) {
  // An even height and an even angle spread the directions evenly over the sphere; two even angles
  // would crowd them at the poles.
  const float y = random.NextFloat() * 2 - 1, around = random.NextFloat() * 2 * PI, r = std::sqrt(1 - y * y);
  return {std::cos(around) * r, y, std::sin(around) * r};
}

}  // namespace

void ParticleSystem::Pool::FindFrames() {
  Frames.clear();
  if (Picture || Look.Render == ParticleRenderMode::Mesh) return Frames.push_back({0, 0, 1, 1});
  const auto sheet = Look.Pictures.empty() ? nullptr : Resources::Load<SpriteAtlas>("Art/Atlases/ParticlesAtlas");
  for (const std::string& name : Look.Pictures) {
    const SpritePtr sprite = sheet ? sheet->Find(name) : nullptr;
    if (!sprite) {
      Log::Warning("There is no picture of particles called " + name);
      continue;
    }
    const Rect uv = sprite->Uv();
    Frames.push_back({uv.X, uv.Y, uv.Width, uv.Height});
  }
  // Show divides by the number of frames, so the list must not stay empty.
  if (Frames.empty()) Frames.push_back({0, 0, 1, 1});
}

Bounds ParticleSystem::Pool::Reach(Vec3 at) const {
  const float life = Look.Life.To, speed = std::max(std::abs(Look.Speed.From), std::abs(Look.Speed.To));
  // Drag limits the flight: speed 4 over a life of 3 gives 12, but with a drag of 2 only 4 / 2 *
  // 1.5 = 3.
  const float far = Look.Drag > 0 ? std::min(speed * life, speed / Look.Drag * 1.5f) : speed * life;
  const float fall = Look.Drag > 0
                         ? std::min(std::abs(Look.Gravity) * life * life / 2, std::abs(Look.Gravity) / Look.Drag * life)
                         : std::abs(Look.Gravity) * life * life / 2;
  const float size = Look.Size.To + Look.Stretch * speed + Look.Sway;
  const Vec3 shape = Look.Shape == ParticleShape::Box ? Look.Extents : Vec3(Look.Extents.x);
  const Vec3 room = shape + Vec3(far + size);
  Bounds reach{at + Look.Middle - room, at + Look.Middle + room};
  (Look.Gravity > 0 ? reach.Min.y : reach.Max.y) += Look.Gravity > 0 ? -fall : fall;
  return reach;
}

void ParticleSystem::Pool::Start(Random& random, const Transform& pose, int count) {
  const glm::dvec3 origin = pose.WorldOrigin();
  // Positions in flight count from Anchor, so it may move only while there are none. An anchor
  // near the object keeps the floats small, and so precise, far out in the world.
  if (Flying.empty() && !Look.IsLocal) Anchor = glm::round(origin);
  const glm::mat3 turn = Look.IsLocal ? glm::mat3(1) : pose.WorldBasis();
  const Vec3 base = Look.IsLocal ? Vec3(0) : Vec3(origin - Anchor);
  const Vec3 ahead = Normalize(Look.Heading);
  for (int i = 0; i < count && int(Flying.size()) < Look.Most; ++i) {
    Vec3 from = Look.Middle, towards = ahead;
    switch (Look.Shape) {
      case ParticleShape::Point:
        break;
      case ParticleShape::Box:
        from += Look.Extents * Vec3(random.NextFloat() * 2 - 1, random.NextFloat() * 2 - 1, random.NextFloat() * 2 - 1);
        break;
      case ParticleShape::Ball:
        towards = AnyDirection(random);
        from += towards * Look.Extents.x;
        break;
      case ParticleShape::Ring: {
        const float around = random.NextFloat() * 2 * PI;
        const Vec3 out(std::cos(around), 0, std::sin(around));
        from += out * Look.Extents.x;
        towards = Normalize(out + Look.Heading);
        break;
      }
      case ParticleShape::Cone: {
        const float tilt = Look.ConeAngle * DEGREES_TO_RADIANS * std::sqrt(random.NextFloat());
        const float around = random.NextFloat() * 2 * PI;
        const Vec3 cone(std::sin(tilt) * std::cos(around), std::cos(tilt), std::sin(tilt) * std::sin(around));
        // A heading close to vertical has almost no cross product with UP, so a fixed side is
        // taken.
        const Vec3 side = std::abs(ahead.y) > 0.99f ? EAST : Normalize(glm::cross(UP, ahead));
        towards = side * cone.x + ahead * cone.y + glm::cross(side, ahead) * cone.z;
        from += (side * std::cos(around) + glm::cross(side, ahead) * std::sin(around)) *
                (Look.Extents.x * std::sqrt(random.NextFloat()));
        break;
      }
    }
    FlyingParticle& p = Flying.emplace_back();
    p.Position = base + turn * from;
    p.Velocity = turn * towards * Pick(Look.Speed, random);
    p.Age = 0;
    p.Life = std::max(Pick(Look.Life, random), 0.01f);
    p.Size = Pick(Look.Size, random);
    p.Angle = Pick(Look.Turn, random) * DEGREES_TO_RADIANS;
    p.Spin = Pick(Look.Spin, random) * DEGREES_TO_RADIANS;
    const float hue = random.NextFloat();
    p.Tint = (Look.Start.From * (1 - hue) + Look.Start.To * hue).ToRgba8();
    p.Chance = random.NextBits();
  }
}

void ParticleSystem::Pool::Move(float seconds, const Transform& pose, const std::string& name) {
  // Without the limit, strong drag would turn the velocity round: a drag of 15 over 0.1 s gives
  // -0.5.
  const float slower = std::max(0.0f, 1 - Look.Drag * seconds);
  const Vec3 pull(0, -Look.Gravity * seconds, 0);
  const float turn = Look.Orbit * DEGREES_TO_RADIANS * seconds, cosine = std::cos(turn), sine = std::sin(turn);
  const Vec3 middle = Look.IsLocal ? Vec3(0) : Vec3(pose.WorldOrigin() - Anchor);
  // HasAny also brings the squares of the field up to date, so it has to come before the calls of
  // Stops below.
  const bool isBlocked = Layer >= 0 && !Look.IsLocal && BlockerField::HasAny(Layer);
  const Vec3 anchor(Anchor);
  size_t kept = 0;
  for (size_t i = 0; i < Flying.size(); ++i) {
    FlyingParticle& p = Flying[i];
    p.Age += seconds;
    if (p.Age >= p.Life) continue;
    const Vec3 before = p.Position;
    p.Velocity = (p.Velocity + pull) * slower;
    p.Position += p.Velocity * seconds;
    p.Angle += p.Spin * seconds;
    if (turn != 0) {
      const Vec3 from = p.Position - middle;
      p.Position.x = middle.x + from.x * cosine - from.z * sine;
      p.Position.z = middle.z + from.x * sine + from.z * cosine;
    }
    if (HasPlane) {
      if (const float below = p.Size / 2 - Ground.Distance(p.Position + anchor);
          below > 0 && glm::dot(p.Velocity, Ground.Normal) <= 0) {
        p.Position += Ground.Normal * below;
        const float into = glm::dot(p.Velocity, Ground.Normal);
        // `into` is not positive here. At -4 the particle leaves the plane at 1.2 with half its
        // sideways speed; if it comes in slower than 1.2 it stops, which ends the ever smaller
        // bounces.
        const bool isAtRest = into > -1.2f;
        p.Velocity = (p.Velocity - Ground.Normal * into) * (isAtRest ? 0.0f : 0.5f) -
                     Ground.Normal * (isAtRest ? 0.0f : into * 0.3f);
        p.Spin *= isAtRest ? 0.0f : 0.6f;
      }
    }
    if (isBlocked && BlockerField::Stops(Layer, before + anchor, p.Position + anchor, name)) continue;
    // Survivors close the gaps in their old order; kept never passes i, so nothing unread is
    // overwritten.
    if (kept != i) Flying[kept] = p;
    ++kept;
  }
  Flying.resize(kept);
}

void ParticleSystem::Pool::Advance(float seconds, Random& random, const Transform& pose, const std::string& name) {
  if (Layer == -2) Layer = Look.BlockedBy.empty() ? -1 : Layers::Find(Look.BlockedBy);
  Move(seconds, pose, name);
  if (!IsPlaying) return;
  const float before = Time - Look.Delay;
  Time += seconds;
  const float now = Time - Look.Delay;
  if (now < 0) return;
  LastMade = Time;
  int count = 0;
  // A burst comes with the first step past the delay, and in a loop whenever a new round begins:
  // with a duration of 2, a step from 3.98 to 4.03 passes from round 1 to round 2.
  if (before <= 0 || (Look.Loops && std::floor(before / Look.Duration) != std::floor(now / Look.Duration)))
    count = int(std::lround(Pick(Look.Burst, random)));
  // Fractions carry over: a rate of 30 in steps of 0.05 s owes 1.5, makes 1 and keeps 0.5, so the
  // next step makes 2. In the step where the delay ends, only the time after it counts.
  Owed += Look.Rate * std::min(seconds, now);
  count += int(Owed);
  Owed -= std::floor(Owed);
  Start(random, pose, count);
  if (!Look.Loops && now >= Look.Duration) IsPlaying = false, HasEnded = true;
}

void ParticleSystem::Pool::Count(float seconds) {
  Unseen += seconds;
  // Here the clock runs on after the emission has ended, since IsOver has nothing else to tell
  // when unseen particles are gone.
  Time += seconds;
  if (!IsPlaying) return;
  LastMade = Time;
  if (!Look.Loops && Time - Look.Delay >= Look.Duration) IsPlaying = false, HasEnded = true;
}

// Makes a system that has not been seen for a while look as if it had gone on.
void ParticleSystem::Pool::CatchUp(Random& random, const Transform& pose, const std::string& name) {
  // A loop needs no more than one longest life, as older particles would be gone by now: after 60
  // s unseen with a life of 2, only the last 2 s are run.
  const float missed = Look.Loops ? std::min(Unseen, Look.Life.To) : Unseen;
  if (Unseen > Look.Life.To) Flying.clear();
  // While the system plays, Advance adds this time again, so the clock ends where it stood.
  Time -= missed;
  Unseen = 0;
  // A system whose duration ran out unseen has to emit again during the replay. One that was
  // stopped has HasEnded false and stays silent.
  if (HasEnded && Time - Look.Delay < Look.Duration) IsPlaying = true;
  const size_t steps = std::max(size_t(missed / LARGEST_STEP), size_t(1));
  for (size_t i = 0; i < steps; ++i) Advance(missed / float(steps), random, pose, name);
}

bool ParticleSystem::Pool::IsOver() const {
  if (IsPlaying) return false;
  // Off screen the list of particles is out of date, so the clock decides.
  return Unseen > 0 ? Time > LastMade + Look.Life.To : Flying.empty();
}

void ParticleSystem::Pool::Show(const glm::dvec3& origin, const Transform& pose, std::vector<Gl::Instance>& to) const {
  const bool isMesh = Look.Render == ParticleRenderMode::Mesh;
  const Vec3 base(Look.IsLocal ? pose.WorldOrigin() - origin : Anchor - origin);
  const glm::mat3 basis = Look.IsLocal ? pose.WorldBasis() : glm::mat3(1);
  const float scale = Look.IsLocal ? glm::length(basis[1]) : 1;
  const Vec3 pivot = isMesh ? Shape->LocalBounds().Center() : Vec3(0);
  const size_t first = to.size();
  to.resize(first + Flying.size());
  Gl::Instance* at = to.data() + first;
  for (const FlyingParticle& p : Flying) {
    Gl::Instance& instance = *at++;
    const float t = std::min(p.Age / p.Life, 1.0f);
    float size = p.Size * scale;
    if (!Look.Grow.empty()) size *= At(Look.Grow, t);
    Color tint(p.Tint);
    if (!Look.Colors.empty()) tint = tint * At(Look.Colors, t);
    // Age gives the number of a time slot, and Chance makes it come out differently for each
    // particle. Two bits have to be zero, so a particle shrinks in about a quarter of its slots.
    if (Look.Twinkle > 0 && ((uint32_t(p.Age * Look.Twinkle) * 2654435761u + p.Chance) & 0x30000) == 0) size *= 0.35f;
    Vec3 place = base + (Look.IsLocal ? basis * p.Position : p.Position);
    if (Look.Sway > 0) {
      const float swing = (p.Age * Look.SwayRate + float(p.Chance & 255) / 256) * 2 * PI;
      const float way = float(p.Chance >> 8 & 255) / 256 * 2 * PI;
      place += Vec3(std::cos(way), 0, std::sin(way)) * (std::sin(swing) * Look.Sway);
    }
    instance.Tint = {tint.R, tint.G, tint.B, tint.A};
    if (isMesh) {
      const Vec3 axis = Normalize(Vec3(float(p.Chance & 255) - 127.5f, 64, float(p.Chance >> 8 & 255) - 127.5f));
      const glm::mat3 turn = glm::mat3_cast(glm::angleAxis(p.Angle, axis));
      // Shifts the mesh so that it turns about the middle of its bounds and not about its own
      // origin.
      place -= turn * pivot * size;
      for (int row = 0; row < 3; ++row)
        instance.Rows[row] = {turn[0][row] * size, turn[1][row] * size, turn[2][row] * size, place[row]};
      instance.Custom = {Light.x, Light.y, 0, 0};
      continue;
    }
    // Either the upper bits of Chance choose one picture for life, or the age runs through them:
    // with 4 frames, t = 0.6 shows frame 2.
    const size_t frame = Look.PicksOne ? (p.Chance >> 16) % Frames.size()
                                       : std::min(size_t(t * float(Frames.size())), Frames.size() - 1);
    instance.Rows[0] = Vec4(place, size);
    const Vec3 way = basis * p.Velocity;
    instance.Rows[1] = Look.Render == ParticleRenderMode::Stretched
                           ? Vec4(Normalize(way) * (size + glm::length(way) * Look.Stretch), Look.Width)
                           : Vec4(std::cos(p.Angle), std::sin(p.Angle), 0, Look.Width);
    instance.Rows[2] = Frames[frame];
    instance.Custom = {Light.x, Light.y, Look.Glow, float(Look.Render)};
  }
}

}  // namespace Qel::Engine
