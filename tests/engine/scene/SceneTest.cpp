/*
 * Runs an application frame by frame and compares the order of component hooks with a journal.
 * Speaking appends its name and a word for each hook to one string that the tests share. The
 * fixture clears it before a test, and Frame() before a frame, so an expectation lists what has
 * happened since then; calls between frames append to what the last frame left. Other tests cover
 * poses, scene switches, search by path and templates.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/Modules.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Application.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Engine {
namespace {

std::string journal;

class Speaking : public Component {
 public:
  explicit Speaking(std::string name = "") : _name(std::move(name)) {}
  std::function<void()> AtDestroy, AtUpdate;

  // The false for an unknown name is what makes Instantiate throw for a template with a wrong
  // attribute, as the one with "sings" shows.
  bool SetField(std::string_view name, std::string_view value) override {
    if (name != "says") return false;
    _name = value;
    return true;
  }

 private:
  void Say(const char* what) { journal += _name + what + " "; }
  void OnCreate() override { Say("create"); }
  void OnEnable() override { Say("enable"); }
  void OnStart() override { Say("start"); }
  void OnUpdate() override {
    Say("update");
    if (AtUpdate) AtUpdate();
  }
  void OnLateUpdate() override { Say("late"); }
  void OnDisable() override { Say("disable"); }
  void OnDestroy() override {
    Say("destroy");
    if (AtDestroy) AtDestroy();
  }
  std::string _name;
};

class SceneTest : public testing::Test {
 protected:
  SceneTest() { journal.clear(); }
  static ApplicationOptions Options() {
    ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "scene";
    options.VirtualStep = 0.05f;
    return options;
  }
  std::string Frame() {
    journal.clear();
    App.RunFrame();
    return journal;
  }
  Application App{Options()};
  Modules Parts{App};
};

TEST_F(SceneTest, HooksRunInOrderAndOnlyWhileActive) {
  ObjectRef parent = SceneObject::Create("Parent");
  ObjectRef object = SceneObject::Create("Object", parent);
  Ref<Speaking> component = object->Add<Speaking>();
  EXPECT_EQ(journal, "create enable ");
  EXPECT_EQ(Frame(), "start update late ");
  EXPECT_EQ(Frame(), "update late ");
  parent->SetActive(false);
  EXPECT_EQ(journal, "update late disable ");
  EXPECT_FALSE(object->IsActiveInTree());
  EXPECT_EQ(Frame(), "");
  // The component is switched off while its parent is inactive, so neither this nor waking the
  // parent calls a hook.
  component->SetEnabled(false);
  parent->SetActive(true);
  EXPECT_EQ(journal, "");
  component->SetEnabled(true);
  EXPECT_EQ(journal, "enable ");
  // The disable hook runs inside the call and the references turn empty at once, but the destroy
  // hook waits for the next frame.
  Destroy(object);
  EXPECT_EQ(journal, "enable disable ");
  EXPECT_FALSE(object || component);
  EXPECT_EQ(parent->ChildCount(), 0);
  EXPECT_EQ(Frame(), "destroy ");
}

TEST_F(SceneTest, UpdatesKeepTheOrderOfCreationAndNewOnesWait) {
  ObjectRef sleeper = SceneObject::Create("Sleeper");
  sleeper->SetActive(false);
  sleeper->Add<Speaking>("A");
  ObjectRef other = SceneObject::Create("Other");
  other->Add<Speaking>("B")->AtUpdate = [&] {
    if (!other->Find<Speaking>()->AtUpdate) return;
    other->Find<Speaking>()->AtUpdate = {};
    SceneObject::Create("Late")->Add<Speaking>("C");
  };
  // C is created in the middle of the updates. It is enabled at once, but gets start, update and
  // late from the next frame on.
  EXPECT_EQ(Frame(), "Bstart Bupdate Ccreate Cenable Blate ");
  sleeper->SetActive(true);
  // A woke later than B, yet it goes first because it was created first.
  EXPECT_EQ(Frame(), "Astart Cstart Aupdate Bupdate Cupdate Alate Blate Clate ");
}

TEST_F(SceneTest, AnythingMayBeDestroyedFromItsOwnHooks) {
  ObjectRef object = SceneObject::Create("Object");
  Ref<Speaking> first = object->Add<Speaking>("A");
  object->Add<Speaking>("B");
  first->AtUpdate = [object] { DestroyNow(object); };
  first->AtDestroy = [] { SceneObject::Create("Heir"); };
  // Both are disabled before either is destroyed, and B gets no update because it died during A's.
  EXPECT_EQ(Frame(), "Astart Bstart Aupdate Adisable Bdisable Adestroy Bdestroy ");
  EXPECT_THROW(object->SetActive(true), std::logic_error);
  EXPECT_TRUE(FindByPath("Heir"));
}

TEST_F(SceneTest, PosesFollowTheirParents) {
  ObjectRef parent = SceneObject::Create("Parent");
  ObjectRef child = SceneObject::Create("Child", parent);
  parent->Pose.SetLocal({10, 0, 0}, FromEuler({0, 90, 0}), Vec3(2));
  child->Pose.SetLocalPosition({0, 0, 1});  // North of the parent, which looks East
  // The parent's scale makes (0, 0, 1) into (0, 0, 2), its turn by 90 degrees makes that (2, 0,
  // 0), and its position adds 10.
  EXPECT_TRUE(Same(child->Pose.Position(), {12, 0, 0}));
  EXPECT_TRUE(Same(child->Pose.Forward(), EAST));
  // With true the child keeps its place in the world, so the parent's scale of 2 moves into its
  // own local scale.
  child->SetParent({}, true);
  parent->Pose.SetPosition({0, 0, 0});
  EXPECT_TRUE(Same(child->Pose.Position(), {12, 0, 0}));
  EXPECT_TRUE(Same(child->Pose.LocalScale(), Vec3(2)));
  child->SetParent(parent, true);
  EXPECT_TRUE(Same(child->Pose.Position(), {12, 0, 0}));
  EXPECT_TRUE(Same(parent->Pose.InverseTransformPoint({12, 0, 0}), child->Pose.LocalPosition()));
  {
    Testing::ExpectedLog expected("can't be put below its own part");
    parent->SetParent(child);
  }
  EXPECT_FALSE(parent->Parent());
}

TEST_F(SceneTest, ASceneSwitchKeepsWhatAsksForIt) {
  Scenes::Define("Start", [] { SceneObject::Create("Old")->Add<Speaking>(); });
  Scenes::Define("Main", [] {
    ObjectRef keeper = SceneObject::Create("Keeper");
    keeper->KeepAcrossScenes();
    SceneObject::Create("New");
  });
  SceneLoad start = Scenes::Load(0);
  // A load takes effect during the next frame, not inside the call.
  EXPECT_FALSE(start.IsDone());
  EXPECT_EQ(Frame(), "create enable ");
  EXPECT_TRUE(start.IsDone());
  // With true the load waits at 0.9 until Activate, and the old scene goes on running meanwhile.
  SceneLoad held = Scenes::LoadAsync("Main", true);
  for (int i = 0; i < 3; ++i) App.RunFrame();
  EXPECT_FLOAT_EQ(held.Progress(), 0.9f);
  EXPECT_EQ(Scenes::Active(), "Start");
  held.Activate();
  // The old component still gets its update before the switch removes it in the same frame.
  EXPECT_EQ(Frame(), "update late disable destroy ");
  EXPECT_EQ(Scenes::Active(), "Main");
  Scenes::Load("Start");
  App.RunFrame();
  EXPECT_TRUE(FindByPath("Keeper"));
  EXPECT_FALSE(FindByPath("New"));
  Testing::ExpectedLog expected("There is no scene");
  EXPECT_FALSE(Scenes::Load("Nowhere").WasFound());
}

TEST_F(SceneTest, ObjectsAreFoundByPath) {
  ObjectRef canvas = SceneObject::Create("Canvas");
  canvas->IsNewestOnTop = true;
  ObjectRef older = SceneObject::Create("Panel", canvas), newer = SceneObject::Create("Panel", canvas);
  ObjectRef button = SceneObject::Create("Ok", older), newButton = SceneObject::Create("Ok", newer);
  // Below a canvas with IsNewestOnTop the later of two parts with the same name is found.
  EXPECT_EQ(FindByPath("Panel/Ok"), newButton);
  ObjectRef twin = SceneObject::Create("Ok", newer);
  newButton->SetActive(false);
  EXPECT_EQ(FindByPath("Panel/Ok"), twin) << "the one that can be seen";
  newer->SetActive(false);
  EXPECT_EQ(FindByPath("Panel/Ok"), button);
  EXPECT_FALSE(FindByPath("Canvas/Ok"));
  older->IsListed = false;
  // Two of the buttons lie below an inactive panel and the third below an unlisted one, so nothing
  // is left to find.
  EXPECT_FALSE(FindByPath("Ok"));
}

TEST_F(SceneTest, TemplatesMakeTreesWhoseComponentsWakeTogether) {
  RegisterComponent<Speaking>("Speaking");
  TemplatePtr lamp = Template::FromXml("Lamp", R"(
      <Object position="0 1 0">
        <Component type="Speaking" says="A"/>
        <Object name="Flame" active="false"><Component type="Speaking" says="B"/></Object>
      </Object>)");
  ObjectRef made = Instantiate(*lamp, SceneObject::Create("Parent"));
  // Flame is inactive, so its component is created but not enabled.
  EXPECT_EQ(journal, "Acreate Aenable Bcreate ");
  EXPECT_EQ(made->Name, "Lamp(Clone)");
  EXPECT_TRUE(Same(made->Pose.LocalPosition(), {0, 1, 0}));
  EXPECT_FALSE(made->Child("Flame")->IsActive());

  TemplatePtr broken = Template::FromXml("Broken", R"(<Object><Component type="Speaking" sings="A"/></Object>)");
  EXPECT_THROW(Instantiate(*broken), std::runtime_error);
  // The failed attempt leaves no half-built object behind.
  EXPECT_FALSE(FindByPath("Object"));
  Template::Register("Objects/Made", [](ObjectRef parent) { return SceneObject::Create("x", parent); });
  // The name given here replaces the "x" that the registered function uses.
  EXPECT_EQ(Instantiate(*Resources::Load<Template>("Objects/Made"), {}, {.Name = "Door"})->Name, "Door");
}

}  // namespace
}  // namespace Qel::Engine
