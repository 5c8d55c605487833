// Which presses at creatures, vehicles and blocks are meant: many people press everything twice. For a moment after a
// press has changed what the next one would do, that one does nothing, unless the player shows that he means it. Main
// thread.
#pragma once

#include <optional>

#include "building/BuildManager.h"
#include "engine/base/Handle.h"
#include "engine/base/Vec.h"
#include "engine/input/Input.h"
#include "engine/input/PressMoment.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class Entity;
enum class UIElement : int32_t;

class UsePresses final {
 public:
  struct Use {
    UIElement What{};
    Engine::Handle<Entity> Whom;     // a creature or a vehicle; rod and blocks have nobody
    std::optional<Vector3i> Toggle;  // the door, lever or the like at which he looks
    int Slot = 0;                    // of the hotbar
    Engine::Vec3 Look{0};
    float Turn = 5;  // degrees; whoever has turned farther since the last press means another thing
  };

  void Follow();  // every frame: the pause begins when the button is let go

  // --- Creatures, vehicles and the rod
  bool Begins(const Use& use);          // false: the press is not meant
  bool HasJustBoarded(int slot) const;  // with the same thing in hand

  // --- Blocks
  // Whether a press, which has lasted for so many seconds, is the second half of a double one, and not meant.
  bool IsSecondHalf(const Use& use, float held) const;
  void Skip();  // the second half has done nothing, and a third one does nothing either
  void End(const Use& use, BuildManager::Tapped block);  // a press has used a block, or else placed this toggle

 private:
  bool IsMeant(const Use& use) const;
  bool HasTurned(const Use& use) const;

  Use _last;
  BuildManager::Tapped _lastBlock{};
  Engine::PressMoment _lastAt;  // when its button was let go
  const Engine::ActionId _buttons[2] = {Engine::Input::Action("Action"), Engine::Input::Action("Build")};
  bool _isHeld = false;  // one of them is still down since then
};

}  // namespace Qel::Quarvo
