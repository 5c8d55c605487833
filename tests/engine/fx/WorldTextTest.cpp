/*
 * Measures the work of world texts by the bytes a frame uploads. The first text alone gives the
 * unit `one`, and later frames are compared with multiples of it, so the tests do not depend on
 * the size of a text in memory.
 */
#include "engine/fx/WorldText.h"

#include <vector>

#include "engine/gfx/Camera.h"
#include "engine/gfx/Graphics.h"
#include "engine/scene/SceneObject.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

class WorldTextTest : public Testing::Offscreen {
 protected:
  void Write(int count, float distance) {
    for (int i = 0; i < count; ++i) {
      Texts.push_back(SceneObject::Create("Board")->Add<WorldText>());
      // A grid of 30 by 30 places. After 900 texts the places repeat, so thousands stay in front
      // of the camera at the same distance.
      Texts.back()->Pose().SetPosition({i % 30, i / 30 % 30, distance});
      Texts.back()->SetText("Nobody digs here", STYLE, BOARD);
    }
  }
  size_t Sent() {  // in one frame
    App.RunFrame();
    return Graphics::LastFrame().UploadedBytes;
  }

  static constexpr TextStyle STYLE{.Size = 15};
  static constexpr Vec2 BOARD{92, 54};
  Ref<Camera> Eye = SceneObject::Create("Eye")->Add<Camera>();  // looks North
  std::vector<Ref<WorldText>> Texts;
};

TEST_F(WorldTextTest, AreSentOnceAFrameWithTheFewBesideThem) {
  Write(1, 5);
  const size_t one = Sent();
  EXPECT_GT(one, 0u);
  Write(500, 5);
  // One more than 500 texts, each sent at most once; sending again for every text that appears
  // would go far beyond this.
  EXPECT_LE(Sent(), 501 * one) << "all appear in the same frame";
  for (const Ref<WorldText>& text : Texts) text->SetText("Nobody swims here", STYLE, BOARD);
  EXPECT_LE(Sent(), 501 * 2 * one) << "all change in the same frame";
  Texts.back()->SetTint({90, 90, 90, 255});
  // A changed tint may send its neighbours too, but not all 501. The frame after it must send
  // nothing.
  const size_t sent = Sent();
  EXPECT_GT(sent, 0u);
  EXPECT_LE(sent, 100 * one) << "one changes among many";
  EXPECT_EQ(Sent(), 0u);
}

TEST_F(WorldTextTest, OnlyTheNearestOfThousandsAreShown) {
  Write(1, 200);
  const size_t one = Sent();
  Write(5000, 200);
  // 5001 texts now stand at the same distance, and less than half of them may be sent.
  EXPECT_LE(Sent(), 2500 * one);
  Write(1, 900);
  EXPECT_EQ(Sent(), 0u) << "behind all others";
  Write(1, 5);
  EXPECT_EQ(Sent(), one) << "before all others";
  // The text at 900 is now 5 ahead, and the others lie behind the camera.
  Eye->Pose().SetPosition({0, 0, 895});
  EXPECT_GE(Sent(), one) << "whoever goes there sees it";
}

}  // namespace
}  // namespace Qel::Engine
