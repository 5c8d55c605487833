/*
 * Sets up a camera and a row of generated trees to look at. Four TreeTester objects get the turns
 * 0 to 3, at x = -16, -8, 0 and 8; a fifth tree is merged from the separate body and header and
 * drawn by the last tester.
 */
#include "benchmarks/TreesScene.h"

#include <vector>

#include "benchmarks/BoxScene.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "generation/trees/TreeTester.h"

namespace Qel::Quarvo {

using namespace Engine;

void BuildTreesScene() {
  constexpr int GAP = 8;
  const Ref<Camera> camera = SceneObject::Create("Camera")->Add<Camera>();
  camera->Background = {0.47f, 0.68f, 0.93f};
  camera->FieldOfView = 50;
  camera->Pose().SetPosition({0, 14, -32});
  camera->Pose().LookAt({0, 5, 0});

  // Box and material are made once, when the lambda is created, and shared by all blocks.
  const TemplatePtr cube =
      Template::FromCode("Block", [box = ShadedBox(), plain = Material::Create("Plain")](ObjectRef parent) {
        const ObjectRef block = SceneObject::Create("Block", parent);
        block->Add<MeshRenderer>(box, std::vector{plain});
        return block;
      });
  // Outlives the loop because the merged tree needs a tester to draw it.
  Ref<TreeTester> tester;
  for (int turns = 0; turns < 4; ++turns) {
    const ObjectRef tree = SceneObject::Create("Tree");
    tree->Pose.SetPosition({float(GAP * (turns - 2)), 0, 0});
    tester = tree->Add<TreeTester>(cube, turns);
  }
  const TreeTester::TreeBlocks joined = TreeTester::MergeTree(TreeTester::Body(), TreeTester::Header());
  tester->DrawBlocks(joined, TreeTester::GetTrunkOffset(joined) + Vector3i(GAP + 1, 0, 0));
}

}  // namespace Qel::Quarvo
