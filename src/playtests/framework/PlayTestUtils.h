// Drives the game by the paths of what is on the screen: "WorldSettingsPanel/Seed" is a part named Seed anywhere in
// that screen. Waits run frames until they are over. Main thread.
//
// A test makes one object first: it begins the test's own log and takes away whatever game there was.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/base/Vec.h"
#include "engine/scene/SceneObject.h"
#include "items/Item.h"
#include "kitlo/math/Vector3i.h"
#include "playtests/framework/PlayTestContext.h"

namespace Qel::KitloCore {
struct NetBuildResult;
}

namespace Qel::Quarvo {

class ClientPlayerController;
class IPlayerController;

namespace PlayTests {

using ControlValue = std::variant<int, float, std::string>;

class PlayTestUtils {
 public:
  PlayTestUtils();

  static const std::filesystem::path InputWorldsDir;                 // prepared worlds, a folder each
  static const std::filesystem::path OutDir;                         // logs and pictures
  static std::filesystem::path OutFile(std::string_view extension);  // the file of the running test with that ending

  // --- Contexts
  static PlayTestContext CreateContext(bool debug = false,
                                       std::source_location where = std::source_location::current()) {
    return PlayTestContext(debug).Add(where);
  }
  static PlayTestContext UpdateContext(const PlayTestContext& current,
                                       std::source_location where = std::source_location::current()) {
    return current.Add(where);
  }

  // --- Objects on the screen
  static Engine::ObjectRef Find(std::string_view path);  // an active object whose parents are active, too; else none
  static bool IsActive(std::string_view path) { return bool(Find(path)); }
  static std::vector<Engine::ObjectRef> GetFirstLevelChildren(std::string_view parent);
  static Engine::ObjectRef GetObjectByIndexInParent(std::string_view parent, int index);

  // --- Waits. Frames longer than 0.05 s count as so long only.
  static void Sleep(PlayTestContext context, std::optional<double> seconds = {});  // at least one frame
  static void WaitForActive(PlayTestContext context, std::string_view name, double timeout = 5,
                            bool exceptionAfterTimeout = true);
  static void WaitForDeactive(PlayTestContext context, std::string_view name, double timeout = 5);
  static void WaitForSceneActive(PlayTestContext context, std::string_view name, double timeout = 5);
  static void WaitForConditionTrue(PlayTestContext context, const std::function<bool()>& condition, double timeout = 5);
  static void WaitForActiveAndSleep(PlayTestContext context, std::string_view name, double timeout = 5,
                                    bool exceptionAfterTimeout = true, double sleepTime = 0.25);

  // --- Controls. T: Engine::Button, Toggle, Slider, Scrollbar, DropDown or InputField.
  template <class T>
  static void Click(const Engine::ObjectRef& object);
  template <class T>
  static void Click(std::string_view name);
  template <class T>
  static void SetValue(const Engine::ObjectRef& object, const ControlValue& value);  // a text only for an InputField
  template <class T>
  static void SetValue(std::string_view name, const ControlValue& value);
  template <class T>
  static void ClickAndSleep(PlayTestContext context, std::string_view name, double waitSecs = 0.25);
  template <class T>
  static void ClickAndSleep(PlayTestContext context, const Engine::ObjectRef& object, double waitSecs = 0.25);
  template <class T>
  static void SetValueAndWait(PlayTestContext context, std::string_view name, const ControlValue& value,
                              double waitSecs = 0.25);
  template <class T>
  static void WaitForActiveAndClick(PlayTestContext context, std::string_view name, double waitAfter = 0,
                                    double timeout = 5);
  template <class T>
  static void WaitForActiveAndSetValue(PlayTestContext context, std::string_view name, const ControlValue& value,
                                       double waitAfter = 0, double timeout = 5);
  static void SetToggle(const Engine::ObjectRef& object);  // on
  static void SetToggle(std::string_view name);
  static void SetToggleAndWait(PlayTestContext context, std::string_view name, double waitSecs = 0.25);
  static void SetToggleAndWait(PlayTestContext context, const Engine::ObjectRef& object, double waitSecs = 0.25);
  static void WaitForActiveAndSetToggle(PlayTestContext context, std::string_view name, double waitAfter = 0,
                                        double timeout = 5);

  // --- Into a world
  static void StartGame(PlayTestContext context, const std::string& takeWorldsFromFolder = {});
  static void WaitForWorldLoaded(PlayTestContext context, double timeOut = 20);
  // `worldType` 0: creative and flat; 2: creative; else survival
  static void CreateWorld(PlayTestContext context, int worldType = 0, std::optional<int64_t> seed = {},
                          const std::string& name = {});
  static void PlayDefaultWorld(PlayTestContext context, bool creative);

  // --- One finger. Pixels from the bottom left.
  static void EmulateTouch(PlayTestContext context, Engine::Vec2 position, double time = 0.05);
  static void EmulateTouchCenter(PlayTestContext context, double time = 0.05);
  static void EmulateTouchGesture(PlayTestContext context, Engine::Vec2 delta, double gestureTime);
  static void EmulateTouchGesture(PlayTestContext context, Engine::Vec2 start, Engine::Vec2 end, double gestureTime);
  static void DestroyBlockAtCenter(PlayTestContext context);
  // Drags until the middle of the screen shows that point; does not fail when it misses it. When it shows it already,
  // the touch is a tap: ask IsLookingAt() before.
  static void LookAtWithGesture(PlayTestContext context, Engine::Vec3 targetWorldPos,
                                ClientPlayerController* playerController, float speed = 8, float stopDist = 0.025f,
                                double timeout = 5);
  static bool IsLookingAt(Engine::Vec3 targetWorldPos, ClientPlayerController& player, float stopDist = 0.025f);
  static void TurnAround(PlayTestContext context, double time);
  static void TryGetToLocation(PlayTestContext context, Vector3i position, ClientPlayerController& player,
                               int jumpLengthBlocks = 32, int maxTries = 16);

  // --- The world and the backpack, directly
  static ClientPlayerController& Player();
  static KitloCore::NetBuildResult BuildBlock(IPlayerController& playerController, Vector3i buildPos,
                                              const ItemPtr& buildItem);
  static void TakeItemInHand(const ItemPtr& item, ClientPlayerController& player);  // null: empties the first slot

  // --- A clean start
  static void Clear();         // removes the game, all settings and all worlds
  static void ClearObjects();  // destroys all active objects at once
  static void ClearSave(const std::filesystem::path& savePath);
  static void ClearPrefs();

  // --- The test's log
  void LogLine(std::string_view line = {}) const;
  void LogObject(const std::string& name, bool root = true) const { AppendObject(_log, name, root); }
  // Writes down the active parts of an object, with a heading when it is a root.
  static void AppendObject(const std::filesystem::path& log, const std::string& name, bool root = true);

 private:
  static Engine::Vec2 Center();
  std::filesystem::path _log;
};

}  // namespace PlayTests
}  // namespace Qel::Quarvo
