/*
 * Gathers what is wrong with finished bodies as lines of text, so that one run reports everything
 * and does not stop at the first problem. OfBodies drives a single BodyCheck, and its checks add
 * to the shared Problems: first the names that each kind needs, then clips and size, body by body.
 * Heights are measured by placing the bones and moving the vertices with them, so hidden pieces
 * and the pose count as they would when drawn.
 */
#include "tools/content/bodies/BodyChecks.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Words.h"
#include "tools/content/bodies/Bodies.h"
#include "tools/content/bodies/BodyView.h"
#include "tools/content/bodies/Gait.h"

namespace Qel::Quarvo::Checks {
namespace {

constexpr std::string_view STATES = "Idle Move Attack Death";
constexpr std::string_view PARAMETERS = "ExitIdle IsRunning FastRun IsDead Attack MoveMultiplier";
// A body whose box is 2 blocks high may thus reach from 1.5 to 2.5 blocks.
constexpr float SLIDE = 0.2f, SIZE = 0.25f;  // shares of a stride, and of the height, that may differ
constexpr float AIR = 0.03f;                 // blocks

bool IsThing(const BodyNeeds& needs) { return needs.Family == "thing"; }

// Takes the last pose of "Death" and looks for the lowest shown vertex of the first surface.
// Without such a clip it gives 0, which passes the check against AIR.
float LowestOfTheDead(const BodyEntry& body) {
  const Engine::BodyShape& shape = body.Painted.Shape;
  const auto clip = std::ranges::find(body.Graph->Clips, "Death", &Engine::AnimatorGraph::Clip::Name);
  if (clip == body.Graph->Clips.end()) return 0;
  Engine::BonePlace places[Engine::MAX_BONES];
  shape.Place(PoseOf(*clip, 1, shape), false, places);
  float lowest = 1e9f;
  for (const Engine::BodyVertex& vertex : shape.Surfaces[0].Vertices)
    if (shape.Pieces[vertex.Piece].IsShown) lowest = std::min(lowest, (places[vertex.Bone] * vertex.Position).y);
  return lowest;
}

class BodyCheck {
 public:
  std::vector<std::string> Problems;

  void Check(const BodyNeeds& needs, const BodyEntry& body) {
    const std::string kind = KitloCore::ToString(needs.Kind);
    auto miss = [&](const char* what, std::string_view name) {
      Problems.push_back(kind + " has no " + what + " " + std::string(name));
    };
    const Engine::BodyShape& shape = body.Painted.Shape;
    for (std::string_view piece : Engine::Words(needs.Pieces)) {
      // A name with "?" is met by a piece that merely contains it; others must match exactly.
      const bool isPart = piece.starts_with('?');
      const std::string_view name = piece.substr(isPart ? 1 : 0);
      if (std::ranges::none_of(shape.Pieces, [&](const Engine::BodyPiece& each) {
            return isPart ? each.Name.find(name) != each.Name.npos : each.Name == name;
          }))
        miss("piece", name);
    }
    for (std::string_view node : Engine::Words(needs.Nodes))
      if (std::ranges::find(shape.Bones, node, &Engine::BodyBone::Node) == shape.Bones.end()) miss("node", node);
    // Things may come without a graph, so this must stay ahead of the line that dereferences it.
    if (IsThing(needs)) return;
    const Engine::AnimatorGraph& graph = *body.Graph;
    for (std::string_view state : Engine::Words(STATES))
      if (graph.Find(Engine::StateNamed(state)) < 0) miss("state", state);
    for (std::string_view names : {PARAMETERS, needs.Params})
      for (std::string_view name : Engine::Words(names))
        if (graph.Find(Engine::Param(name)) < 0) miss("parameter", name);
  }

  void CheckSize(const BodyEntry& body, const CreatureInfo& info) {
    Engine::BonePlace places[Engine::MAX_BONES];
    body.Painted.Shape.Place({}, false, places);
    Engine::Bounds box{Engine::Vec3(1e9f), Engine::Vec3(-1e9f)};
    for (const auto& surface : body.Painted.Shape.Surfaces)
      for (const Engine::BodyVertex& vertex : surface.Vertices)
        if (body.Painted.Shape.Pieces[vertex.Piece].IsShown) {
          const Engine::Vec3 at = places[vertex.Bone] * vertex.Position;
          box.Min.y = std::min(box.Min.y, at.y), box.Max.y = std::max(box.Max.y, at.y);
        }
    // The extents are half sizes: 0.9 means a box 1.8 high, and tops from 1.35 to 2.25 pass.
    const float wanted = info.BoxExtents.y * 2;
    if (wanted == 0) return;  // this kind has no size to compare with
    if (std::fabs(box.Min.y) > 0.02f && body.Source.Option("floats").empty())
      Add(body, "The soles are not on the ground but at " + std::to_string(box.Min.y));
    // The top is measured from the ground, not from the lowest vertex.
    if (std::fabs(box.Max.y - wanted) > wanted * SIZE)
      Add(body, "It is " + std::to_string(box.Max.y) + " high, and its box " + std::to_string(wanted));
  }

  void CheckClips(const BodyEntry& body) {
    const Engine::BodyShape& shape = body.Painted.Shape;
    for (const auto& clip : body.Graph->Clips) {
      if (!clip.IsLoop) continue;
      // The second pose lies just before the end, because the end of a loop is its start again.
      const auto first = PoseOf(clip, 0, shape), last = PoseOf(clip, 0.9999f, shape);
      // A quaternion and its negative are the same turn, hence the absolute value. The limit of
      // 0.9999 is the cosine of half the angle, so about 1.6 degrees are let through.
      for (size_t bone = 0; bone < first.size(); ++bone)
        if (glm::length(first[bone].Shift - last[bone].Shift) > 0.01f ||
            std::fabs(glm::dot(first[bone].Turn, last[bone].Turn)) < 0.9999f) {
          Add(body, clip.Name + " does not close at " + shape.Bones[bone].Name);
          // One report for each clip is enough.
          break;
        }
    }
    const bool isHands = !body.Source.Option("eyes").empty();
    if (const float low = LowestOfTheDead(body); low > AIR && !isHands)
      Add(body, "The dead float " + std::to_string(low) + " above the ground");
    if (const float slide = MeasureSlide(*body.Graph, shape, body.Stride); slide > SLIDE)
      Add(body, "A planted foot slides by " + std::to_string(slide) + " of the stride");
  }

 private:
  void Add(const BodyEntry& body, const std::string& problem) { Problems.push_back(body.Source.Name + ": " + problem); }
};

}  // namespace

std::vector<std::string> OfBodies(const Bodies& bodies) {
  BodyCheck check;
  for (KitloCore::EntityId kind : KitloCore::ValuesOf<KitloCore::EntityId>())
    if (kind != KitloCore::EntityId::NotSet && !bodies.Settings().contains(kind))
      check.Problems.push_back("No settings for " + KitloCore::ToString(kind));
  for (const BodyNeeds& needs : AllBodyNeeds()) check.Check(needs, *bodies.OfKind(needs.Kind));
  for (const BodyEntry& body : bodies.All()) {
    if (body.Graph) check.CheckClips(body);
    // A body that several kinds share is compared with the box of the first kind only, and plain
    // bodies are not measured.
    const std::vector<std::string_view> kinds = Bodies::Kinds(body);
    if (kinds.empty() || body.IsPlain) continue;
    if (const auto kind = KitloCore::FromName<KitloCore::EntityId>(kinds[0]))
      check.CheckSize(body, bodies.Settings().at(*kind));
  }
  // A member of a local variable is not moved by itself on return; without std::move the list
  // would be copied.
  return std::move(check.Problems);
}

}  // namespace Qel::Quarvo::Checks
