/*
 * Follows a component singleton through its life: asking for it makes an object that is kept, a
 * second instance leaves it alone, and when the first is destroyed its place is taken by one
 * already in the scene.
 */
#include "attic/tools/Singleton.h"

#include <gtest/gtest.h>

#include "engine/frame/FrameLoop.h"

namespace Qel::Quarvo {
namespace {

struct Manager : Engine::Component, Singleton<Manager> {
  static constexpr const char* NAME = "Manager";
};

TEST(Singleton, IsMadeAgainOnlyWhenItIsGone) {
  Engine::FrameLoop frames;
  Engine::SceneSystem scene(frames);
  Manager& first = Manager::Instance();
  EXPECT_EQ(first.Object().Name, "Manager (Singleton)");
  EXPECT_TRUE(first.Object().IsKept());

  Engine::ObjectRef other = Engine::SceneObject::Create("Other");
  Engine::Ref<Manager> second = other->Add<Manager>();
  Engine::DestroyNow(other);  // a second one changes nothing
  EXPECT_EQ(&Manager::Instance(), &first);

  other = Engine::SceneObject::Create("Other");
  second = other->Add<Manager>();
  // Instance then finds the second component instead of making a third.
  Engine::DestroyNow(Engine::ObjectRef(&first.Object()));
  EXPECT_EQ(&Manager::Instance(), second.Get());
}

}  // namespace
}  // namespace Qel::Quarvo
