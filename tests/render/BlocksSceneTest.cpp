#include "benchmarks/BlocksScene.h"

#include "tests/support/Offscreen.h"
#include "tests/support/Picture.h"

namespace Qel::Quarvo {
namespace {

// Runs the scene with frames of half a second, so that the camera soon comes to the last part of the floor.
class BlocksSceneTest : public testing::Test {
 protected:
  struct Setup : Testing::Offscreen {
    static Engine::ApplicationOptions Options() {
      Engine::ApplicationOptions options = Offscreen::Options();
      options.VirtualStep = 0.5f;
      return options;
    }
  };
  Engine::Application App{Setup::Options()};
  Engine::Modules Parts{App};
};

TEST_F(BlocksSceneTest, EveryKindOfBlockLooksAsItDid) {
  BuildPlainBlocksScene();
  for (int frame = 1; frame <= 33; ++frame) {
    App.RunFrame();
    if (frame % 4 == 1) {
      Testing::ExpectPicture(Engine::Screen::Capture(), "render/pictures/blocks" + std::to_string(frame / 4));
    }
  }
}

}  // namespace
}  // namespace Qel::Quarvo
