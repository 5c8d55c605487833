#include "benchmarks/TreesScene.h"

#include <vector>

#include "benchmarks/BoxScene.h"
#include "engine/fx/LineRenderer.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "generation/trees/TreeTester.h"
#include "helpers/values/Conversions.h"

namespace Qel::Quarvo {

namespace {

using namespace Engine;
using TreeTester::TreeBlocks;

constexpr Rgba8 WOOD{130, 95, 60, 255}, LEAVES{90, 160, 70, 255}, AIR{60, 90, 200, 255};

// Draws all twelve edges of a block in one line.
void DrawAirBlock(Vec3 middle) {
  constexpr Vec3 CORNERS[] = {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 1}, {0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0},
                              {1, 1, 0}, {1, 1, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}, {0, 0, 1}, {0, 1, 1}, {0, 1, 0}};
  std::vector<Vec3> points;
  for (const Vec3& corner : CORNERS) points.push_back(middle + corner - Vec3(0.5f));
  const Ref<LineRenderer> line = SceneObject::Create("Air")->Add<LineRenderer>();
  line->StartWidth = line->EndWidth = 0.03f;
  line->SetTint(AIR);
  line->SetPoints(points);
}

// Draws a tree. The foot of its trunk stands at `place`.
void DrawBlocks(const TreeBlocks& tree, Vec3 place, bool withAir) {
  const MeshPtr box = ShadedBox();
  const MaterialPtr plain = Material::Create("Plain");
  const Vector3i size = tree.Size(), trunk = TreeTester::GetTrunkOffset(tree);
  for (int x = 0; x < size.x; ++x)
    for (int y = 0; y < size.y; ++y)
      for (int z = 0; z < size.z; ++z) {
        const Vec3 at = place + ToV3(trunk + Vector3i(x, y, z));
        const KitloCore::ItemId id = tree.At(x, y, z);
        if (id == KitloCore::ItemId::Air) {
          if (withAir) DrawAirBlock(at);
          continue;
        }
        const ObjectRef block = SceneObject::Create("Block");
        block->Pose.SetPosition(at);
        block->Add<MeshRenderer>(box, std::vector{plain})->SetTint(id == KitloCore::ItemId::Wood ? WOOD : LEAVES);
      }
}

}  // namespace

void BuildTreesScene() {
  constexpr float GAP = 8;
  const Ref<Camera> camera = SceneObject::Create("Camera")->Add<Camera>();
  camera->Background = {0.47f, 0.68f, 0.93f};
  camera->FieldOfView = 50;
  camera->Pose().SetPosition({0, 14, -32});
  camera->Pose().LookAt({0, 5, 0});
  for (int turns = 0; turns < 4; ++turns)
    DrawBlocks(TreeTester::RotateBlocks(TreeTester::TestTree(), turns), {GAP * float(turns - 2), 0, 0}, turns == 0);
  DrawBlocks(TreeTester::MergeTree(TreeTester::Body(), TreeTester::Header()), {GAP * 2 + 1, 0, 0}, false);
}

}  // namespace Qel::Quarvo
