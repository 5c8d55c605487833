/*
 * Drives the running game from test code: finds objects by path, works their controls, moves an
 * emulated finger and waits. The game goes on inside these calls, frame by frame through RunFrame,
 * so a test has to wait or sleep before it can see what its last step led to. The calls that take
 * a PlayTestContext put its breadcrumbs into the message when they fail, and the compound ones
 * hand the context on to the simpler ones. Constructing the object empties the test's log, the
 * preferences and the saves; after that the usual order is StartGame, CreateWorld or
 * PlayDefaultWorld, then WaitForWorldLoaded.
 */
#include "playtests/framework/PlayTestUtils.h"

#include <charconv>
#include <cmath>
#include <fstream>

#include "app/ServiceLocator.h"
#include "content/AssetBundleManager.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/input/Input.h"
#include "engine/input/TouchHub.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Screen.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Button.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Scrollbar.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Constants.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "kitlo/records/NetRecords.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Finger.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTest.h"
#include "playtests/framework/Routes.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "ui/framework/UIManager.h"
#include "world/AABBRaycastResult.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace fs = std::filesystem;
using Engine::ObjectRef;
using Engine::Vec2;
using Engine::Vec3;
using Engine::Time::Now;
using std::string;
using std::string_view;

const fs::path PlayTestUtils::InputWorldsDir = fs::path(Constants::PlayTestUtilsInputDir) / "Worlds";
// Relative, so it lies in the working directory of the program.
const fs::path PlayTestUtils::OutDir = "PlayTestOut";

namespace {

constexpr double MAX_ALLOWED_DELTA_TIME = 0.05;  // s

string TextOf(const ControlValue& value) {
  if (const auto* text = std::get_if<string>(&value)) return *text;
  if (const auto* whole = std::get_if<int>(&value)) return std::to_string(*whole);
  // The shortest digits that give the same float again, so 0.5 becomes "0.5" and not "0.500000".
  // to_chars writes no closing zero, hence the string is built from the two ends.
  char text[32];
  return {text, std::to_chars(text, std::end(text), std::get<float>(value)).ptr};
}

// Runs a frame. A long one prolongs the wait, so that no more than 0.05 s of each frame count.
void RunFrame(double& timeout) {
  PlaySession::Current().RunFrame();
  // The caller's time-out itself grows: a frame of 0.12 s adds 0.07 s, and a wait of 3 s becomes
  // one of 3.07 s.
  const double excess = double(Engine::Time::Delta()) - MAX_ALLOWED_DELTA_TIME;
  // The float 0.05 widens to slightly more than the double 0.05. The margin keeps such a frame
  // from prolonging the wait and writing a warning.
  if (excess <= 1e-6) return;
  timeout += excess;
  Core::DebugQel::LogWarning("::timeout prolonged by " + TextOf(float(excess)) + "s");
}

// Runs frames until the condition holds; false when its time is over.
bool Wait(const PlayTestContext& context, const std::function<bool()>& condition, double timeout,
          std::source_location where = std::source_location::current()) {
  // The condition is asked before the clock, so one that already holds costs no frame, and one
  // that comes true in the very last frame still counts. The time-out is a copy that RunFrame may
  // raise while the loop runs.
  const double start = Now();
  for (bool isFirst = true; !condition(); isFirst = false) {
    if (timeout < Now() - start) return false;
    // Only a wait that really has to wait leaves a breadcrumb, and just one, however many frames
    // it takes. `where` is the line that called Wait. As copies of a context share their list, the
    // caller's context shows it too.
    if (isFirst) context.Add(where);
    RunFrame(timeout);
  }
  return true;
}

[[noreturn]] void Fail(const string& message, const PlayTestContext& context) {
  throw AssertionFailed(message + "\n" + context.ToString());
}

template <class F>
void Within(const PlayTestContext& context, F&& run) {
  // For calls that know no context, such as Click or those of the finger: their failure gets the
  // breadcrumbs here. Only the text of the first exception survives, not its type.
  try {
    run();
  } catch (const std::exception& failure) {
    throw AssertionFailed(string(failure.what()) + context.ToString());
  }
}

float NumberOf(const ControlValue& value) {
  if (const auto* whole = std::get_if<int>(&value)) return float(*whole);
  if (const auto* number = std::get_if<float>(&value)) return *number;
  // Text is refused even if it holds digits: the string "5" ends here.
  throw AssertionFailed("It takes numbers only");
}

// Returns a list of its own, which callers can walk while the object's children change. Inactive
// children are in it.
std::vector<ObjectRef> ChildrenOf(const ObjectRef& object) {
  std::vector<ObjectRef> children;
  for (int i = 0; i < object->ChildCount(); ++i) children.push_back(object->ChildAt(i));
  return children;
}

string NameOf(const ObjectRef& object) { return object ? object->Name : "null"; }

}  // namespace

// OutFile makes the output folder before the stream opens the log, which matters because a stream
// creates no folders. It also asks for the current test, so an object of this class can be made
// only while there is one.
PlayTestUtils::PlayTestUtils() : _log(OutFile("log")) {
  fs::create_directories(Constants::PlayTestUtilsInputDir);
  std::ofstream(_log, std::ios::trunc);
  Clear();
}

fs::path PlayTestUtils::OutFile(string_view extension) {
  fs::create_directories(OutDir);
  // The suite Worlds with the test Create and the extension log gives
  // PlayTestOut/Worlds_Create.log.
  return OutDir / (string(CurrentTest().Suite) + "_" + string(CurrentTest().Name) + "." + string(extension));
}

// --- Objects on the screen

// Finds the nearest active object of the path's first name, at any depth; then the next name below it.
static ObjectRef FindActivePart(const ObjectRef& root, string_view path) {
  // Goes down level by level, not branch by branch, which is what makes the first match the
  // nearest one. The names of a path need not be parent and child: "Grid/Ok" also matches an Ok
  // that lies three levels below Grid.
  const size_t slash = path.find('/');
  const string_view name = path.substr(0, slash);
  std::vector<ObjectRef> level = ChildrenOf(root);
  while (!level.empty()) {
    std::vector<ObjectRef> below;
    for (const ObjectRef& object : level) {
      // Leaves out everything below an inactive object too, as its children never get into the
      // next level.
      if (!object->IsActive()) continue;
      if (object->Name == name) {
        if (slash == string_view::npos) return object;
        // A match without the rest of the path does not end the search. Its children are queued
        // like the others, and a later object of the same name may still have the rest.
        if (const ObjectRef part = FindActivePart(object, path.substr(slash + 1))) return part;
      }
      for (const ObjectRef& child : ChildrenOf(object)) below.push_back(child);
    }
    level = std::move(below);
  }
  return {};
}

ObjectRef PlayTestUtils::Find(string_view path) {
  // The exact path wins. Only if it leads nowhere is the first name looked up alone and the rest
  // searched for below it, so "Menu/Ok" also finds Menu/Body/Row/Ok. A single name gets no second
  // search, and the result is then null.
  if (const ObjectRef object = Engine::FindByPath(path)) return object;
  const size_t slash = path.find('/');
  const ObjectRef screen = slash == string_view::npos ? ObjectRef() : Engine::FindByPath(path.substr(0, slash));
  return screen ? FindActivePart(screen, path.substr(slash + 1)) : ObjectRef();
}

std::vector<ObjectRef> PlayTestUtils::GetFirstLevelChildren(string_view parent) {
  if (const ObjectRef object = Find(parent)) return ChildrenOf(object);
  // A missing parent is logged and gives an empty list. Callers that need the parent must check
  // for that.
  Core::DebugQel::LogError("GetFirstLevelChildren() parent is: " + string(parent) + " Message is: it is not there");
  return {};
}

ObjectRef PlayTestUtils::GetObjectByIndexInParent(string_view parent, int index) {
  const std::vector<ObjectRef> children = GetFirstLevelChildren(parent);
  // A missing parent ends here as well, since its list is empty and no index fits. The index
  // counts inactive children too.
  if (index < 0 || size_t(index) >= children.size())
    throw AssertionFailed("GetObjectByIndexInParent! Parent is: " + string(parent) + " Child object is null");
  return children[size_t(index)];
}

// --- Waits

void PlayTestUtils::Sleep(PlayTestContext, std::optional<double> seconds) {
  // Without seconds this runs exactly one frame, and with 0 seconds also one, as the loop asks
  // only afterwards. A frame of 0.3 s in a sleep of 0.5 s raises the time-out to 0.75 s. The
  // margin of 1e-6 saves a further frame when the frame times add up to a hair less than the
  // time-out.
  const double start = Now();
  double timeout = seconds.value_or(0);
  do RunFrame(timeout);
  while (seconds && timeout > Now() - start + 1e-6);
}

// With `exceptionAfterTimeout` false a time-out passes silently, and the caller has to ask
// IsActive itself whether the object came.
void PlayTestUtils::WaitForActive(PlayTestContext context, string_view name, double timeout,
                                  bool exceptionAfterTimeout) {
  if (!Wait(
          context, [&] { return IsActive(name); }, timeout) &&
      exceptionAfterTimeout)
    Fail("WaitForActive: timeout! Obj is: " + string(name), context);
}

void PlayTestUtils::WaitForDeactive(PlayTestContext context, string_view name, double timeout) {
  if (!Wait(
          context, [&] { return !IsActive(name); }, timeout))
    Fail("WaitForDeactive: timeout! Obj is: " + string(name), context);
}

void PlayTestUtils::WaitForSceneActive(PlayTestContext context, string_view name, double timeout) {
  if (!Wait(
          context, [&] { return Engine::Scenes::Active() == name; }, timeout))
    Fail("WaitUntilSceneActive: timeout!", context);
}

void PlayTestUtils::WaitForConditionTrue(PlayTestContext context, const std::function<bool()>& condition,
                                         double timeout) {
  if (!Wait(context, condition, timeout)) Fail("WaitForConditionTrue: timeout!", context);
}

// If the exception is turned off, the sleep follows even when the object never appeared.
void PlayTestUtils::WaitForActiveAndSleep(PlayTestContext context, string_view name, double timeout,
                                          bool exceptionAfterTimeout, double sleepTime) {
  WaitForActive(UpdateContext(context), name, timeout, exceptionAfterTimeout);
  Sleep(UpdateContext(context), sleepTime);
}

// --- Controls

template <class T>
void PlayTestUtils::Click(const ObjectRef& object) {
  // A null object, an inactive one and one without such a control all end in the same failure
  // below.
  const Engine::Ref<T> control = object && object->IsActive() ? object->template Find<T>() : Engine::Ref<T>();
  if (!control) throw AssertionFailed("Click fail! Obj is: " + NameOf(object));
  if constexpr (std::is_same_v<T, Engine::Toggle>) {
    // Switched off first, so that the click is a change even for a toggle that was on. It ends up
    // on in either case.
    if (control->IsOn()) control->SetOn(false);
    control->SetOn(true);
  } else if constexpr (std::is_same_v<T, Engine::Button>) {
    control->Press();
  } else {
    // QEL_CONTROL instantiates Click for every control listed there, sliders and text fields too.
    // Clicking one of those therefore compiles and fails only when the test runs.
    throw AssertionFailed("Click fail! Obj is: " + NameOf(object));
  }
}

template <class T>
void PlayTestUtils::Click(string_view name) {
  // The inner failure knows only the object and says "null" for a missing one; the path that was
  // looked for is added here.
  try {
    Click<T>(Find(name));
  } catch (const std::exception& failure) {
    throw AssertionFailed("Click failed on gameObject with name: " + string(name) + "\n" + failure.what());
  }
}

template <class T>
void PlayTestUtils::SetValue(const ObjectRef& object, const ControlValue& value) {
  const Engine::Ref<T> control = object && object->IsActive() ? object->template Find<T>() : Engine::Ref<T>();
  if (!control) throw AssertionFailed("SetValue fail! Obj is: " + NameOf(object));
  if constexpr (std::is_same_v<T, Engine::Slider>) {
    control->SetValue(NumberOf(value));
    // Raised as if a finger had let go of the slider, for listeners that wait for the release.
    control->Released.Raise();
  } else if constexpr (std::is_same_v<T, Engine::Scrollbar>) {
    control->RaiseChanged(NumberOf(value));
  } else if constexpr (std::is_same_v<T, Engine::DropDown>) {
    // The fraction is cut off: 2.9 chooses entry 2.
    control->RaiseChanged(int(NumberOf(value)));
  } else if constexpr (std::is_same_v<T, Engine::InputField>) {
    // Takes each kind of value; numbers are written as text first.
    control->SetText(TextOf(value));
  } else {
    throw AssertionFailed("SetValue fail! Obj is: " + NameOf(object));
  }
}

template <class T>
void PlayTestUtils::SetValue(string_view name, const ControlValue& value) {
  try {
    SetValue<T>(Find(name), value);
  } catch (const std::exception& failure) {
    throw AssertionFailed("SetValue failed on gameObject with name: " + string(name) + " and value: " + TextOf(value) +
                          "\n" + failure.what());
  }
}

template <class T>
void PlayTestUtils::ClickAndSleep(PlayTestContext context, string_view name, double waitSecs) {
  // Does not wait for the object: one that is not active yet fails at once. WaitForActiveAndClick
  // is the patient form.
  Within(context, [&] { Click<T>(name); });
  // Even with 0 seconds this runs a frame, in which the game can react to the click.
  Sleep(UpdateContext(context), waitSecs);
}

template <class T>
void PlayTestUtils::ClickAndSleep(PlayTestContext context, const ObjectRef& object, double waitSecs) {
  Within(context, [&] { Click<T>(object); });
  Sleep(UpdateContext(context), waitSecs);
}

template <class T>
void PlayTestUtils::SetValueAndWait(PlayTestContext context, string_view name, const ControlValue& value,
                                    double waitSecs) {
  Within(context, [&] { SetValue<T>(name, value); });
  Sleep(UpdateContext(context), waitSecs);
}

template <class T>
void PlayTestUtils::WaitForActiveAndClick(PlayTestContext context, string_view name, double waitAfter, double timeout) {
  WaitForActive(UpdateContext(context), name, timeout);
  ClickAndSleep<T>(UpdateContext(context), name, waitAfter);
}

template <class T>
void PlayTestUtils::WaitForActiveAndSetValue(PlayTestContext context, string_view name, const ControlValue& value,
                                             double waitAfter, double timeout) {
  WaitForActive(UpdateContext(context), name, timeout);
  SetValueAndWait<T>(UpdateContext(context), name, value, waitAfter);
}

// The template bodies are in this source file, so other files can link only against the instances
// made here. A new control needs a line below, and a branch in Click or SetValue, or else the call
// throws.
#define QEL_CONTROL(T)                                                                                                \
  template void PlayTestUtils::Click<T>(const ObjectRef&);                                                            \
  template void PlayTestUtils::Click<T>(string_view);                                                                 \
  template void PlayTestUtils::SetValue<T>(const ObjectRef&, const ControlValue&);                                    \
  template void PlayTestUtils::SetValue<T>(string_view, const ControlValue&);                                         \
  template void PlayTestUtils::ClickAndSleep<T>(PlayTestContext, string_view, double);                                \
  template void PlayTestUtils::ClickAndSleep<T>(PlayTestContext, const ObjectRef&, double);                           \
  template void PlayTestUtils::SetValueAndWait<T>(PlayTestContext, string_view, const ControlValue&, double);         \
  template void PlayTestUtils::WaitForActiveAndClick<T>(PlayTestContext, string_view, double, double);                \
  template void PlayTestUtils::WaitForActiveAndSetValue<T>(PlayTestContext, string_view, const ControlValue&, double, \
                                                           double);
QEL_CONTROL(Engine::Button)
QEL_CONTROL(Engine::Toggle)
QEL_CONTROL(Engine::Slider)
QEL_CONTROL(Engine::Scrollbar)
QEL_CONTROL(Engine::DropDown)
QEL_CONTROL(Engine::InputField)
#undef QEL_CONTROL

void PlayTestUtils::SetToggle(const ObjectRef& object) {
  const auto toggle = object && object->IsActive() ? object->Find<Engine::Toggle>() : Engine::Ref<Engine::Toggle>();
  if (!toggle) throw AssertionFailed("SetToggle failed! Obj is: " + NameOf(object));
  // Unlike Click<Toggle>, does not switch a toggle that is on off first.
  toggle->SetOn(true);
}

void PlayTestUtils::SetToggle(string_view name) {
  try {
    SetToggle(Find(name));
  } catch (const std::exception& failure) {
    throw AssertionFailed("SetToggle failed on gameObject with name: " + string(name) + "\n" + failure.what());
  }
}

void PlayTestUtils::SetToggleAndWait(PlayTestContext context, string_view name, double waitSecs) {
  Within(context, [&] { SetToggle(name); });
  Sleep(UpdateContext(context), waitSecs);
}

void PlayTestUtils::SetToggleAndWait(PlayTestContext context, const ObjectRef& object, double waitSecs) {
  Within(context, [&] { SetToggle(object); });
  Sleep(UpdateContext(context), waitSecs);
}

void PlayTestUtils::WaitForActiveAndSetToggle(PlayTestContext context, string_view name, double waitAfter,
                                              double timeout) {
  WaitForActive(UpdateContext(context), name, timeout);
  SetToggleAndWait(UpdateContext(context), name, waitAfter);
}

// --- Into a world

void PlayTestUtils::StartGame(PlayTestContext context, const string& takeWorldsFromFolder) {
  // The worlds are copied before the start, so that the game finds them in its save folder from
  // its first frame. An empty name leaves the folder as it is.
  if (!takeWorldsFromFolder.empty())
    Within(context, [&] {
      PathHelper::CopyDirectory(InputWorldsDir / takeWorldsFromFolder, PathHelper::EditorSavePath, true, true);
    });
  PlaySession::Current().StartGame();
  // Asked from the first frames on, when there may be no service locator yet. The order of the
  // tests matters: the bundles are looked at only after the menu has been injected.
  const auto isReady = [] {
    const IServiceLocator* game = IServiceLocator::Instance;
    return game && game->MenuInjected() &&
           dynamic_cast<const AssetBundleManager&>(*game->AssetBundleManager()).State() ==
               AssetBundleManager::StateType::Ready;
  };
  WaitForConditionTrue(UpdateContext(context), isReady, 60);
}

void PlayTestUtils::WaitForWorldLoaded(PlayTestContext context, double timeOut) {
  // The scene has a time-out of its own, so the whole call may take 5 s plus `timeOut` plus the
  // closing half second, and more if frames are long.
  WaitForSceneActive(UpdateContext(context), Constants::SCENE_MAIN, 5);
  const auto stands = [] {
    const IServiceLocator* game = IServiceLocator::Instance;
    // The world is touched only once the game is injected. A finished world is not enough, because
    // the loading screen may still cover it.
    return game && game->GameInjected() && game->World()->IsWorldBuilded() &&
           !UIManager::Instance().LoadingScreenPanel.IsOpen();
  };
  WaitForConditionTrue(UpdateContext(context), stands, timeOut);
  Sleep(UpdateContext(context), 0.5);
}

void PlayTestUtils::CreateWorld(PlayTestContext context, int worldType, std::optional<int64_t> seed,
                                const string& name) {
  // 0 is creative and flat, 2 is creative without the flat toggle, and any other number is
  // survival.
  const bool isCreative = worldType == 0 || worldType == 2;
  WaitForPlayScreen(UpdateContext(context));
  OpenNewSettings(UpdateContext(context), isCreative);
  if (worldType == 0) {
    WaitForActiveAndSetToggle(UpdateContext(context), Paths::FLAT);
    Sleep(UpdateContext(context), 0.5);
  }
  // Without a seed the field is left untouched, which differs from a seed of 0: that one is typed
  // in.
  if (seed) WaitForActiveAndSetValue<Engine::InputField>(UpdateContext(context), Paths::SEED, std::to_string(*seed));
  // Does not wait for the field, so the settings have to be open by now.
  if (!name.empty()) SetValueAndWait<Engine::InputField>(UpdateContext(context), Paths::WORLD_NAME, name, 0);
  // Returns after the button is pressed, not when the world stands; WaitForWorldLoaded has to
  // follow.
  WaitForActiveAndClick<Engine::Button>(UpdateContext(context), Paths::CREATE);
}

void PlayTestUtils::PlayDefaultWorld(PlayTestContext context, bool creative) {
  WaitForPlayScreen(UpdateContext(context));
  QuickStart(UpdateContext(context), creative);
}

// --- Fingers

Vec2 PlayTestUtils::Center() {
  const Engine::PixelSize size = Engine::Screen::Size();
  return {float(size.Width / 2), float(size.Height / 2)};
}

void PlayTestUtils::EmulateTouch(PlayTestContext context, Vec2 position, double time) {
  // The finger passes its time through RunFrame, so the game runs on while it is down and long
  // frames are treated as in the waits.
  Within(context, [&] { Finger::Hold(position, time, RunFrame); });
}

void PlayTestUtils::EmulateTouchCenter(PlayTestContext context, double time) {
  EmulateTouch(UpdateContext(context), Center(), time);
}

// `delta` is the way from the centre of the screen in pixels, not an end point.
void PlayTestUtils::EmulateTouchGesture(PlayTestContext context, Vec2 delta, double gestureTime) {
  EmulateTouchGesture(UpdateContext(context), Center(), Center() + delta, gestureTime);
}

void PlayTestUtils::EmulateTouchGesture(PlayTestContext context, Vec2 start, Vec2 end, double gestureTime) {
  Within(context, [&] { Finger::Drag(start, end, gestureTime, RunFrame); });
}

void PlayTestUtils::DestroyBlockAtCenter(PlayTestContext context) {
  EmulateTouchCenter(UpdateContext(context), 0.6);
  Sleep(UpdateContext(context), 1);
}

namespace {

// How far from the target the line of sight passes, in blocks.
float AimError(ClientPlayerController& player, Vec2 center, Vec3 target) {
  // Takes the point on the line of sight that is as far away as the target and measures from there
  // to the target. With a target 10 blocks away and the view at a right angle to it, that is about
  // 14 blocks; looking straight at it gives about 0.
  const Engine::Ref<Engine::Camera> camera = player.Camera()->MainCamera();
  const Engine::Ray ray = camera->ScreenRay(center);
  const float distance = glm::length(target - camera->Object().Pose.Position());
  return glm::length(ray.Origin + ray.Direction * distance - target);
}

}  // namespace

bool PlayTestUtils::IsLookingAt(Vec3 target, ClientPlayerController& player, float stopDist) {
  // The limit is a length, so the same value asks for a finer aim at far targets: 0.5 blocks are
  // about 2.9 degrees at a distance of 10 and 0.6 degrees at 50.
  return AimError(player, Center(), target) <= stopDist;
}

// Turns the view with one long drag and no knowledge of the camera's angles: it steps in one
// direction while the error falls and changes direction when it rises. Left and right are settled
// first, then up and down. Running out of time is no failure here; IsLookingAt tells whether the
// aim is good enough.
void PlayTestUtils::LookAtWithGesture(PlayTestContext context, Vec3 targetWorldPos,
                                      ClientPlayerController* playerController, float speed, float stopDist,
                                      double timeout) {
  constexpr Vec2 LEFT(-1, 0), RIGHT(1, 0), UP(0, 1), DOWN(0, -1);
  // Stands outside Within because Fail adds the breadcrumbs itself; inside they would appear
  // twice.
  if (!playerController) Fail("Client player controller is null!", context);
  Within(context, [&] {
    Engine::TouchHub& touches = Engine::Input::Touches();
    const double begin = Now();
    bool isDone = false;
    Vec2 point = Center(), direction = LEFT, correction(0);
    const float start = AimError(*playerController, Center(), targetWorldPos);
    float error = start;
    // Steps shrink as the aim gets better: with a first error of 8, a present one of 2 and a speed
    // of 20, the finger moves 5 pixels. The cap of 1 holds a step to `speed` when the error
    // exceeds the first one. A first error of 0 would divide by zero.
    const auto share = [&] { return start == 0 ? 0 : std::min(error / start, 1.0f); };
    touches.Down.Raise(0, point);
    touches.DragBegin.Raise(0, point + direction * speed * share(), point);
    while (error > stopDist && !isDone) {
      // Set before the step is made, so the loop still takes one last step after the time is over.
      isDone = Now() - begin >= timeout;
      const float previous = std::exchange(error, AimError(*playerController, Center(), targetWorldPos));
      if (error > previous) {  // the last step was too much: goes back, and on in the next direction
        correction = -direction;
        if (direction == DOWN) isDone = true;
        // Left, right, up, down. If left was right at first, the overshoot is undone, the try to
        // the right soon fails as well, and the search goes on upwards. Overshooting on the way
        // down ends it, after the step back has been made.
        direction = direction == LEFT ? RIGHT : direction == RIGHT ? UP : DOWN;
      }
      const Vec2 step = (correction != Vec2(0) ? correction : direction) * share() * speed;
      // A correction lasts one step; the next one follows the new direction.
      correction = Vec2(0);
      point += step;
      touches.DragMove.Raise(0, point, step);
      RunFrame(timeout);
    }
    touches.Up.Raise(0, point, float(Now() - begin));
    touches.DragEnd.Raise(0, point);
  });
  Sleep(UpdateContext(context), 0.5);
}

void PlayTestUtils::TurnAround(PlayTestContext context, double time) {
  // Drags across the full width at half height and then the same way back, each in half the time.
  const Vec2 left(0, Center().y), right(float(Engine::Screen::Size().Width), Center().y);
  EmulateTouchGesture(UpdateContext(context), left, right, time / 2);
  EmulateTouchGesture(UpdateContext(context), right, left, time / 2);
}

void PlayTestUtils::TryGetToLocation(PlayTestContext context, Vector3i position, ClientPlayerController& player,
                                     int jumpLengthBlocks, int maxTries) {
  TurnAround(UpdateContext(context), 2);
  // The target itself is tried first, and again after every hop, so the hops end as soon as it can
  // be reached.
  while (!player.Teleportation()->TryTeleportTo(position, false, true)) {
    // With `maxTries` 3 there are three hops, and the fourth refusal of the target fails. With 0
    // the first refusal does.
    if (maxTries-- < 1) Fail("Limit of jumps exceeded!", context);
    Within(context, [&] {
      const Vector3i here = player.CurrentPosWorld(), way = position - here;
      // A straight hop of fixed length, rounded to whole blocks: a way of (30, 0, 40) with a
      // length of 10 gives (6, 0, 8). A hop that is refused uses up a try all the same.
      const Vec3 hop = Engine::Normalize(Vec3(way.x, way.y, way.z)) * float(jumpLengthBlocks);
      player.Teleportation()->TryTeleportTo(
          here + Vector3i(Engine::RoundToInt(hop.x), Engine::RoundToInt(hop.y), Engine::RoundToInt(hop.z)), false,
          true);
    });
    WaitForWorldLoaded(UpdateContext(context));
    TurnAround(UpdateContext(context), 2);
  }
  WaitForWorldLoaded(UpdateContext(context));
}

// --- The world and the backpack

ClientPlayerController& PlayTestUtils::Player() {
  const IServiceLocator* game = IServiceLocator::Instance;
  // Before a world is open there is no player to return, so this fails with a message instead of
  // following null pointers.
  Assert::IsTrue(game && game->GameInjected(), "There is no player: no world is open");
  return dynamic_cast<ClientPlayerController&>(*game->Network()->PlayerManager().GetLocalPlayer());
}

KitloCore::NetBuildResult PlayTestUtils::BuildBlock(IPlayerController& playerController, Vector3i buildPos,
                                                    const ItemPtr& buildItem) {
  const IServiceLocator& game = *IServiceLocator::Instance;
  // Casts no ray but makes up a hit on the top of the block below, so that the new block goes onto
  // it. Blocks are centred on whole coordinates, which puts the top half a block higher: for (4,
  // 11, 7) the block hit is (4, 10, 7) and the point (4, 10.5, 7). The distance is a fixed value,
  // not a measured one.
  const Vector3i below = buildPos - Vector3i(0, 1, 0);
  AABBRaycastResult hit;
  hit.SurroundingBlock = SurroundingBlock(below, game.World()->GetBlock(below), false, false);
  hit.Normal = Vec3(0, 1, 0);
  hit.Point = Vec3(below.x, float(below.y) + 0.5f, below.z);
  hit.Distance = 5;
  return game.GeneralBuildManager()->Build(hit, &playerController, Vec3(0), buildItem->ItemId, buildItem->DecorId,
                                           buildItem->IsBlock, buildItem, false);
}

void PlayTestUtils::TakeItemInHand(const ItemPtr& item, ClientPlayerController& player) {
  player.Hotbar()->ClearSlot(0);
  // With a null item the call only empties slot 0.
  if (item) player.Backpack()->Add(item, 1, false);
}

// --- A clean start

void PlayTestUtils::Clear() {
  // The session is reset before the preferences and saves go, so that what it may still write on
  // its way out is deleted too.
  PlaySession::Current().Reset();
  ClearPrefs();
  ClearSave(PathHelper::EditorSavePath);
}

void PlayTestUtils::ClearObjects() {
  for (bool isAny = true; isAny;) {  // objects may make others while they are destroyed
    isAny = false;
    // The roots are collected anew in each pass, which is how objects made meanwhile are found.
    for (const std::vector<ObjectRef>& roots : {Engine::Scenes::Roots(), Engine::Scenes::KeptRoots()})
      for (const ObjectRef& object : roots) {
        // Destroying one root may take others of the list with it, hence the test for null.
        // Inactive roots stay and must not set `isAny`, or the loop would never end.
        if (!object || !object->IsActive()) continue;
        Engine::DestroyNow(object);
        isAny = true;
      }
  }
}

void PlayTestUtils::ClearSave(const fs::path& savePath) { PlaySession::Current().EmptyFolder(savePath); }
void PlayTestUtils::ClearPrefs() { PlaySession::Current().App().Settings().DeleteAll(); }

// --- The test's log

void PlayTestUtils::LogLine(string_view line) const { std::ofstream(_log, std::ios::app) << line << '\n'; }

void PlayTestUtils::AppendObject(const fs::path& log, const string& name, bool root) {
  std::ofstream file(log, std::ios::app);
  if (root) file << "\n-- " << name << " active objects:\n";
  // Writes parents before their children and leaves out inactive objects with all that is below
  // them. For "Menu" the lines are "Menu/Body", then "Menu/Body/Ok"; Menu itself gets none. The
  // lambda receives itself as `self` because it has no name to call itself by.
  const auto list = [&](const auto& self, const ObjectRef& parent, const string& path) -> void {
    for (const ObjectRef& child : ChildrenOf(parent)) {
      if (!child->IsActive()) continue;
      file << "  - " << path << "/" << child->Name << '\n';
      self(self, child, path + "/" + child->Name);
    }
  };
  // A missing object is a line in the log and not a failure, so a test can list objects that may
  // not be there.
  if (const ObjectRef object = Find(name))
    list(list, object, name);
  else
    file << "  - " << name << " - not found\n";
}

}  // namespace Qel::Quarvo::PlayTests
