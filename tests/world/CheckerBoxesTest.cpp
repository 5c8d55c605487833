/*
 * Renders real frames and searches their pixels for a colour, to prove that the collision checker
 * draws no boxes until ShowsBoxes is set and that a drawn normal shows both green and blue.
 */
#include "attic/world/BoundsChecker.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "tests/support/Offscreen.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {
namespace {

class CheckerBoxesTest : public Testing::Offscreen {
 protected:
  bool Sees(Engine::Rgba8 color) {
    const Engine::Bitmap frame = Draw(1);
    for (int i = 0; i < frame.Width() * frame.Height(); ++i)
      if (frame.At(i % frame.Width(), i / frame.Width()) == color) return true;
    return false;
  }
};

TEST_F(CheckerBoxesTest, DevelopersSeeWhatIsTested) {
  constexpr Engine::Rgba8 GREEN{0, 255, 0}, BLUE{0, 0, 255};
  Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
  BoundsChecker checker(0.1f);
  const auto body = Engine::Bounds::Around({0, -0.5f, 4}, Engine::Vec3(1));
  checker.GetUpperCorrection(body, {});
  EXPECT_FALSE(Sees(GREEN));
  checker.ShowsBoxes = true;
  checker.GetUpperCorrection(body, {});
  EXPECT_TRUE(Sees(GREEN));
  // Each Sees draws a frame of its own, so this second look proves that the boxes last for one
  // frame, while the normal below must outlive its first.
  EXPECT_FALSE(Sees(GREEN));

  AABBHelper::DrawNormal({0, 0, 2}, Engine::UP);
  EXPECT_TRUE(Sees(GREEN));
  EXPECT_TRUE(Sees(BLUE));
}

}  // namespace
}  // namespace Qel::Quarvo
