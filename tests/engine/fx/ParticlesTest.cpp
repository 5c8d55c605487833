/*
 * Runs particle systems inside a full application at 0.05 s a frame and counts the particles that
 * remain. Each system is set up by field names and texts, played, and then given time through
 * Wait. The expected counts follow from rate, life and the height of a blocker. The camera matters
 * as much: a system out of its view keeps its time but shows no particles.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/Modules.h"
#include "engine/frame/Application.h"
#include "engine/fx/ParticleBlocker.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/Scenes.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Engine {
namespace {

class ParticlesTest : public testing::Test {
 protected:
  static ApplicationOptions Options() {
    ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "particles";
    options.VirtualStep = 0.05f;
    return options;
  }
  Ref<ParticleSystem> Make(std::initializer_list<std::pair<const char*, const char*>> fields, Vec3 at = {0, 0, 10}) {
    const ObjectRef object = SceneObject::Create("Effect");
    object->Pose.SetPosition(at);
    auto system = object->Add<ParticleSystem>();
    // SetField returns false for a name it does not know, so a misspelt field fails here and not
    // later as an odd count.
    for (const auto& [name, value] : fields) EXPECT_TRUE(system->SetField(name, value)) << name;
    return system;
  }
  void Wait(float seconds) {
    // The margin of 0.01 absorbs rounding in the sum of steps: Wait(0.1f) runs frames at 0 and
    // 0.05 and no third one.
    for (float t = 0; t < seconds - 0.01f; t += 0.05f) App.RunFrame();
  }

  // The modules are built on the application, and the camera's object is made after both, so this
  // order must stay.
  Application App{Options()};
  Modules Parts{App};
  Ref<Camera> Eye = SceneObject::Create("Eye")->Add<Camera>();  // looks North
};

TEST_F(ParticlesTest, AreThrownOutAndEnd) {
  const auto burst = Make({{"burst", "12"}, {"life", "0.5"}});
  burst->Play();
  Wait(0.1f);
  EXPECT_EQ(burst->Count(), 12);
  EXPECT_TRUE(burst->IsAlive());
  Wait(1.2f);
  EXPECT_EQ(burst->Count(), 0);
  EXPECT_FALSE(burst->IsAlive());

  // 20 a second that live one second would be about 20 at a time; "most" holds them at 15.
  const auto fountain = Make({{"loop", "true"}, {"rate", "20"}, {"life", "1"}, {"most", "15"}});
  fountain->Play();
  Wait(5);
  EXPECT_EQ(fountain->Count(), 15) << "no more than its template allows";
  fountain->Stop();
  EXPECT_GT(fountain->Count(), 0) << "those that fly live out their life";
  Wait(1.1f);
  EXPECT_FALSE(fountain->IsAlive());
}

TEST_F(ParticlesTest, KeepOnlyTheirTimeWhileNobodyLooks) {
  // The camera looks North from the origin, so z = -10 lies behind it.
  const auto smoke = Make({{"loop", "true"}, {"rate", "20"}, {"life", "2"}}, {0, 0, -10});
  const auto burst = Make({{"burst", "5"}, {"life", "1"}, {"duration", "0.1"}}, {0, 0, -10});
  smoke->Play();
  burst->Play();
  Wait(0.5f);
  EXPECT_EQ(smoke->Count() + burst->Count(), 0);
  EXPECT_TRUE(burst->IsAlive());
  Wait(1.5f);
  EXPECT_FALSE(burst->IsAlive()) << "it has ended behind one's back";
  // Turned around, it sees the smoke. After 2 s at 20 a second about 40 should be in the air,
  // though none was counted before.
  Eye->Pose().SetEuler({0, 180, 0});
  Wait(0.05f);
  EXPECT_GT(smoke->Count(), 30) << "as if it had gone on";
}

TEST_F(ParticlesTest, GoOnWithTheirObject) {
  const auto flame = Make({{"loop", "true"}, {"rate", "20"}, {"life", "1"}});
  flame->Play();
  Wait(1);
  flame->Object().SetActive(false);
  EXPECT_EQ(flame->Count(), 0);
  // It goes on without another Play, and a second at rate 20 brings about 20 particles.
  flame->Object().SetActive(true);
  Wait(1);
  EXPECT_GT(flame->Count(), 10);
}

TEST_F(ParticlesTest, EndOnRoofsOfTheirLayer) {
  Layers::Define(22, "Ground");
  ParticleBlocker roof(22), elsewhere(3);
  std::vector<float> heights(16 * 16, -100);
  // The cell at x = 3, z = 5: the index is x * 16 + z. It alone has a roof at height 2; the others
  // lie at -100.
  heights[3 * 16 + 5] = 2;
  roof.SetHeights({0, 0}, 16, heights);
  elsewhere.SetBox(Bounds::Around({8, -2, 8}, Vec3(16, 1, 16)));
  int hits = 0;
  const Subscription subscription = roof.Hit.Subscribe([&](std::string_view name) { hits += name == "Effect"; });

  const std::initializer_list<std::pair<const char*, const char*>> rain{
      {"burst", "4"}, {"duration", "0.1"}, {"life", "9"}, {"speed", "10"}, {"heading", "0 -1 0"}, {"blocks", "Ground"}};
  const auto over = Make(rain, {3, 6, 5}), beside = Make(rain, {4, 6, 5});
  // From here the camera sees both systems; unseen ones would count no particles.
  Eye->Pose().SetPosition({4, 0, -20});
  over->Play();
  beside->Play();
  // At speed 10 they fall from 6 to 3 in 0.3 s, still above the roof at 2. After 0.6 s they would
  // be at 0, so those over the roof have ended.
  Wait(0.3f);
  EXPECT_EQ(over->Count(), 4);
  Wait(0.3f);
  EXPECT_EQ(over->Count(), 0);
  EXPECT_EQ(beside->Count(), 4) << "the next cell is open, and the other blocker is none of theirs";
  EXPECT_EQ(hits, 1) << "once for all that end together";
}

TEST_F(ParticlesTest, MayBeginAsIfTheyHadFlownForLong) {
  Layers::Define(22, "Ground");
  ParticleBlocker roof(22);
  roof.SetBox(Bounds::Around({4, -10, 5}, Vec3(1, 0.1f, 1)));
  // 15 s at 20 a second give 300, all younger than the life of 18 s and below the limit of 500. At
  // x = 4 the box at -10 stops them after 10 s of falling, which leaves 200. The tolerance covers
  // the extra frame and the thickness of the box.
  for (const auto& [x, count] : {std::pair(2.0f, 300), {4.0f, 200}}) {
    const auto snow = Make({{"loop", "true"},
                            {"rate", "20"},
                            {"most", "500"},
                            {"life", "18"},
                            {"speed", "1"},
                            {"heading", "0 -1 0"},
                            {"blocks", "Ground"}},
                           {x, 0, 5});
    snow->Play();
    snow->Skip(15);
    Wait(0.05f);
    EXPECT_NEAR(snow->Count(), count, 4) << x;
  }
}

TEST_F(ParticlesTest, ATemplateThatMakesNoSenseIsRefused) {
  // Needs no object or application, since only the reading of fields is tested. A bad value for a
  // known field throws, while an unknown field just returns false.
  ParticleSystem system;
  for (const auto& [field, value] : std::initializer_list<std::pair<const char*, const char*>>{
           {"life", "long"}, {"life", "1..x"}, {"shape", "star 3"}, {"render", "nicely"}, {"color", "gold"}})
    EXPECT_THROW(system.SetField(field, value), std::runtime_error) << field << " " << value;
  EXPECT_FALSE(system.SetField("taste", "sweet"));
}

}  // namespace
}  // namespace Qel::Engine
