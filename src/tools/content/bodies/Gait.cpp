/*
 * Samples a clip at even steps and follows the soles of the feet through it. Watch poses the body
 * at each step and notes where each sole is and when it moves backwards; MeasureStride turns that
 * backward way into the length of a cycle, and MeasureSlide compares it with a given stride.
 */
#include "tools/content/bodies/Gait.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "tools/content/bodies/BodyView.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

constexpr int STEPS = 64;

struct Foot {
  std::vector<Vec3> Places;     // at each step of one cycle
  std::vector<bool> IsPlanted;  // between that step and the next
};

// Follows the lowest corners of each bone that reaches the ground. It is planted while it moves backwards there.
std::vector<Foot> Watch(const Engine::AnimatorGraph& graph, const Engine::BodyShape& shape, std::string_view name) {
  std::vector<Foot> feet;
  const auto clip = std::ranges::find(graph.Clips, name, &Engine::AnimatorGraph::Clip::Name);
  if (clip == graph.Clips.end()) return feet;
  Engine::BonePlace rest[Engine::MAX_BONES];
  shape.Place({}, false, rest);
  // A sole is the mean of the bone's corners that lie below 0.03 at rest, kept in the bone's own
  // space so that any pose can carry it along.
  std::vector<std::pair<int, Vec3>> soles;  // bone, and place within it
  for (int bone = 0; bone < int(shape.Bones.size()); ++bone) {
    const std::string& part = shape.Bones[size_t(bone)].Name;
    if (part.find("Leg") == part.npos && part.find("Foot") == part.npos) continue;
    Vec3 sum(0);
    int count = 0;
    for (const Engine::BodyVertex& vertex : shape.Surfaces[0].Vertices)
      if (vertex.Bone == bone && (rest[bone] * vertex.Position).y < 0.03f) sum += vertex.Position, ++count;
    if (count > 0) soles.emplace_back(bone, sum / float(count));
  }
  feet.resize(soles.size());
  // One step more than the cycle has: the last is the first again, so that each step has a next
  // one to compare with.
  for (int i = 0; i <= STEPS; ++i) {
    Engine::BonePlace places[Engine::MAX_BONES];
    shape.Place(PoseOf(*clip, float(i % STEPS) / STEPS, shape), false, places);
    for (size_t foot = 0; foot < soles.size(); ++foot)
      feet[foot].Places.push_back(places[soles[foot].first] * soles[foot].second);
  }
  for (Foot& foot : feet)
    for (int i = 0; i < STEPS; ++i)
      foot.IsPlanted.push_back(foot.Places[size_t(i) + 1].z < foot.Places[size_t(i)].z - 1e-5f);
  return feet;
}

}  // namespace

float MeasureStride(const Engine::AnimatorGraph& graph, const Engine::BodyShape& shape, std::string_view clip) {
  float way = 0;
  int steps = 0;
  for (const Foot& foot : Watch(graph, shape, clip))
    for (size_t i = 0; i < STEPS; ++i)
      if (foot.IsPlanted[i]) way += foot.Places[i].z - foot.Places[i + 1].z, ++steps;
  // The mean way of a planted step, taken for the whole cycle: 0.5 blocks in 32 planted steps give
  // 0.5 / 32 * 64 = 1 block.
  return steps == 0 ? 0 : way / float(steps) * STEPS;
}

float MeasureSlide(const Engine::AnimatorGraph& graph, const Engine::BodyShape& shape, float stride) {
  float most = 0;
  for (const Foot& foot : Watch(graph, shape, "Move")) {
    float slid = 0, least = 0, furthest = 0;
    // Twice round, so that a stand that runs over the end of the clip is measured in one piece.
    for (size_t i = 0; i < 2 * STEPS; ++i) {
      const size_t at = i % STEPS;
      if (!foot.IsPlanted[at]) {
        slid = least = furthest = 0;
        continue;
      }
      // What the body advances in a step, less what the foot gives back. At stride 1, a foot that
      // goes back 0.4 in 32 steps slides 0.5 - 0.4 = 0.1.
      slid += stride / STEPS - (foot.Places[at].z - foot.Places[at + 1].z);
      least = std::min(least, slid), furthest = std::max(furthest, slid);
      most = std::max(most, furthest - least);
    }
  }
  return stride > 0 ? most / stride : 0;
}

}  // namespace Qel::Quarvo
