/*
 * Lets templates and game code control one source of particles. SetField and the setters fill the
 * pool's ParticleLook, Play and Stop switch the emission, and the stage moves and draws the
 * systems that have joined it. The stage keeps plain pointers, so OnDisable and OnDestroy have to
 * take the system out of its list. Names of pictures have to be there before the first Play, which
 * looks them up only while no frames are known.
 */
#include "engine/fx/ParticleSystem.h"

#include <algorithm>
#include <array>
#include <stdexcept>
#include <string>

#include "engine/base/Words.h"
#include "engine/fx/ParticlePool.h"
#include "engine/fx/ParticleStage.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/text/TextLayout.h"

namespace Qel::Engine {
namespace {

template <class T, size_t N>
T OneOf(const std::array<std::string_view, N>& names, std::string_view word) {
  // The place of the word becomes the enum's value, so each list has to keep the order of its
  // enum: "ring" is at 3, which is ParticleShape::Ring.
  const auto found = std::ranges::find(names, word);
  if (found == names.end()) throw std::runtime_error("\"" + std::string(word) + "\" is none that I know");
  return T(found - names.begin());
}
constexpr std::array<std::string_view, 6> RENDERS{"billboard", "stretched", "horizontal", "vertical", "mesh", "none"};
constexpr std::array<std::string_view, 3> BLENDS{"cut", "clear", "add"};
constexpr std::array<std::string_view, 5> SHAPES{"point", "box", "ball", "ring", "cone"};

template <class T, class Read>
Between<T> ReadRange(std::string_view text, Read read) {
  // "1.5..3" is cut into 1.5 and 3; a text without two dots in a row is read as one value.
  const size_t dots = text.find("..");
  if (dots == text.npos) return read(text);
  return {read(text.substr(0, dots)), read(text.substr(dots + 2))};
}
Between<float> Range(std::string_view text) { return ReadRange<float>(text, Fields::Number); }

Color Paint(std::string_view text) {
  if (const std::optional<Rgba8> color = ReadColor(text)) return *color;
  throw std::runtime_error("\"" + std::string(text) + "\" is no colour");
}

void ReadShape(ParticleLook& look, std::string_view value) {
  const std::vector<std::string_view> words = Words(value);
  if (words.empty()) throw std::runtime_error("a shape has a name");
  look.Shape = OneOf<ParticleShape>(SHAPES, words[0]);
  std::vector<float> sizes;
  for (size_t i = 1; i < words.size(); ++i) sizes.push_back(Fields::Number(words[i]));
  // Sizes left out become 0, and surplus ones are dropped.
  sizes.resize(3);
  // A cone gives its angle first and its radius second: "cone 30 0.5" opens by 30 degrees to each
  // side of the heading.
  look.ConeAngle = look.Shape == ParticleShape::Cone ? sizes[0] : 0;
  // A box is written in full sizes but kept in halves, as Start reaches out from the middle both
  // ways: "box 4 2 4" becomes 2, 1, 2.
  look.Extents = look.Shape == ParticleShape::Box    ? Vec3(sizes[0], sizes[1], sizes[2]) * 0.5f
                 : look.Shape == ParticleShape::Cone ? Vec3(sizes[1])
                                                     : Vec3(sizes[0]);
}

}  // namespace

ParticleRenderMode ReadRenderMode(std::string_view name) { return OneOf<ParticleRenderMode>(RENDERS, name); }

ParticleSystem::ParticleSystem() : _pool(std::make_unique<Pool>()) {}
ParticleSystem::~ParticleSystem() = default;

// A system that plays for ever goes on when its object is active again.
void ParticleSystem::OnEnable() {
  if (_pool->IsPlaying) ParticleStage::Join(*this);
}
void ParticleSystem::OnDisable() {
  // Stop clears IsPlaying, so whether to go on is read before it and put back after. A system that
  // does not loop is not resumed.
  const bool goesOn = _pool->IsPlaying && _pool->Look.Loops;
  Stop(false, ParticleStop::Clear);
  _pool->IsPlaying = goesOn;
  ParticleStage::Leave(*this);
}
void ParticleSystem::OnDestroy() { ParticleStage::Leave(*this); }

void ParticleSystem::Play(bool withChildren) {
  Pool& pool = *_pool;
  // The clock starts over, but particles left from an earlier run keep flying.
  pool.Time = pool.Owed = pool.LastMade = pool.Unseen = 0;
  pool.HasEnded = false;
  if (IsActive()) {
    pool.IsPlaying = true;
    if (pool.Frames.empty()) pool.FindFrames();
    ParticleStage::Join(*this);
  }
  if (!withChildren) return;
  // The others are played without their own children, so that none is started over and over.
  for (const Ref<ParticleSystem>& other : Object().FindAll<ParticleSystem>(false))
    if (other.Get() != this) other->Play(false);
}

// The time is only noted as unseen; the stage simulates it when the system next comes into view.
void ParticleSystem::Skip(float seconds) { _pool->Count(seconds); }

void ParticleSystem::Stop(bool withChildren, ParticleStop how) {
  // With HasEnded false, CatchUp does not let a stopped system emit again. Particles in flight
  // live out their time unless they are cleared.
  _pool->IsPlaying = _pool->HasEnded = false;
  if (how == ParticleStop::Clear) {
    _pool->Flying.clear();
    // Puts the last birth far into the past, so that IsOver holds even while unseen time is
    // pending.
    _pool->LastMade = -1e9f;
  }
  if (!withChildren) return;
  for (const Ref<ParticleSystem>& other : Object().FindAll<ParticleSystem>(true))
    if (other.Get() != this) other->Stop(false, how);
}

bool ParticleSystem::IsAlive(bool withChildren) const {
  if (!_pool->IsOver()) return true;
  if (withChildren)
    for (const Ref<ParticleSystem>& other : Object().FindAll<ParticleSystem>(true))
      if (!other->_pool->IsOver()) return true;
  return false;
}

float ParticleSystem::Duration() const { return _pool->Look.Duration; }
int ParticleSystem::Count() const { return int(_pool->Flying.size()); }

// The start values are read when a particle is made, so those in flight keep what they have.
void ParticleSystem::SetStartColor(Between<Color> color) { _pool->Look.Start = color; }
void ParticleSystem::SetStartSize(Between<float> size) { _pool->Look.Size = size; }
void ParticleSystem::SetStartSpeed(Between<float> speed) { _pool->Look.Speed = speed; }
void ParticleSystem::SetStartLifetime(Between<float> lifetime) { _pool->Look.Life = lifetime; }
void ParticleSystem::SetStartDelay(float seconds) { _pool->Look.Delay = seconds; }
void ParticleSystem::SetLoop(bool on) { _pool->Look.Loops = on; }
void ParticleSystem::SetRate(float perSecond) { _pool->Look.Rate = perSecond; }
// Lowering the limit removes nothing; Start just makes no more until enough particles have gone.
void ParticleSystem::SetMaximum(int particles) { _pool->Look.Most = std::clamp(particles, 0, 3500); }
void ParticleSystem::SetEmitterBox(const Bounds& box) {
  _pool->Look.Shape = ParticleShape::Box;
  _pool->Look.Extents = box.Extents();
  _pool->Look.Middle = box.Center();
}
void ParticleSystem::SetCollisionPlane(const Plane& plane) {
  _pool->Ground = plane;
  _pool->HasPlane = true;
}
void ParticleSystem::SetRenderMode(ParticleRenderMode mode) { _pool->Look.Render = mode; }
void ParticleSystem::SetMesh(MeshPtr mesh) { _pool->Shape = std::move(mesh); }
void ParticleSystem::SetMaterial(MaterialPtr material) { _pool->Surface = std::move(material); }
void ParticleSystem::SetPicture(TexturePtr picture) {
  _pool->Picture = std::move(picture);
  // Frames cut from the shared sheet do not fit a picture of its own, which is shown whole.
  _pool->FindFrames();
}
void ParticleSystem::SetShown(bool on) { _pool->IsShown = on; }

bool ParticleSystem::SetField(std::string_view name, std::string_view value) {
  using Fields::Number;
  ParticleLook& look = _pool->Look;
  const auto point = [&] {
    const std::vector<float> n = Fields::Numbers(value, 3, 3);
    return Vec3(n[0], n[1], n[2]);
  };
  if (name == "picture" || name == "pick") {
    // "pick" gives each particle one picture for its life, "picture" runs through them as it ages.
    // Both add to the list, so a second such field makes it longer.
    look.PicksOne = name == "pick";
    for (std::string_view word : Words(value)) look.Pictures.emplace_back(word);
  } else if (name == "grow") {
    look.Grow = Fields::Numbers(value, 1, 16);
  } else if (name == "color") {
    for (std::string_view word : Words(value)) look.Colors.push_back(Paint(word));
  } else if (name == "sway") {
    const std::vector<float> n = Fields::Numbers(value, 1, 2);
    look.Sway = n[0];
    look.SwayRate = n.size() > 1 ? n[1] : 1;
  } else if (name == "heading") {
    look.Heading = point();
  } else if (name == "middle") {
    look.Middle = point();
  } else if (name == "shape") {
    ReadShape(look, value);
  } else if (name == "render") {
    look.Render = ReadRenderMode(value);
  } else if (name == "blend") {
    look.Blend = OneOf<ParticleBlend>(BLENDS, value);
  } else if (name == "start") {
    look.Start = ReadRange<Color>(value, Paint);
  } else if (name == "loop") {
    look.Loops = Fields::Flag(value);
  } else if (name == "most") {
    SetMaximum(Fields::Whole(value));
  } else if (name == "space") {
    look.IsLocal = value == "local";
  } else if (name == "blocks") {
    look.BlockedBy = value;
  } else {
    const std::pair<std::string_view, Between<float>*> ranges[] = {{"burst", &look.Burst}, {"life", &look.Life},
                                                                   {"speed", &look.Speed}, {"size", &look.Size},
                                                                   {"spin", &look.Spin},   {"turn", &look.Turn}};
    // The comma assigns first and then returns true. Should Range throw, the old value stays.
    for (const auto& [word, range] : ranges)
      if (name == word) return *range = Range(value), true;
    const std::pair<std::string_view, float*> numbers[] = {
        {"duration", &look.Duration}, {"delay", &look.Delay},     {"rate", &look.Rate}, {"glow", &look.Glow},
        {"width", &look.Width},       {"gravity", &look.Gravity}, {"drag", &look.Drag}, {"orbit", &look.Orbit},
        {"twinkle", &look.Twinkle},   {"stretch", &look.Stretch}, {"far", &look.Far}};
    for (const auto& [word, number] : numbers)
      if (name == word) return *number = Number(value), true;
    // Names not found above are left to the base class, and its answer is passed on.
    return Component::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
