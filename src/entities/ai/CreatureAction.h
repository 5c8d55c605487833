// What a creature does for a while: roam, chase, flee, breed. Its brains have one active action at a time, tick it and
// update it. Main thread.
//
// An action is often replaced from inside its own Tick or Update: it then does nothing more, and its answer is ignored.
// Objects are used again, so Reset returns every field of one use to its idle value. Targets are checked handles, and
// an action whose target has gone ends.
#pragma once

#include <functional>
#include <memory>

#include "engine/base/Vec.h"
#include "entities/ai/paths/CreatureActionPathBlock.h"

namespace Qel::Quarvo {

class CreatureBrains;
class LivingCreature;

enum class HazardKind { Cactus, Fire, Lava, Water, Suffocating };  // what a creature runs from

class CreatureAction {
 public:
  enum class TickResult : uint8_t { Yield, Break };  // goes on, or has ended

  virtual ~CreatureAction() = default;

  CreatureActionPathBlock Path;

  virtual void Enter() {}   // it has become the active one
  virtual void Update() {}  // every frame: moves
  virtual void Exit();      // it is no longer the active one
  virtual TickResult Tick() = 0;
  virtual void OnDead() {}
  virtual bool CorrectPathAtHazard() { return false; }  // true: it does not move in this frame
  void DoReset() { Reset(); }                           // starts anew in place

  // --- Idle objects are kept, by type.
  template <class T>
  static std::unique_ptr<T> Get() {
    FreeList& list = ListOf<T>();
    if (list.Idle.empty()) return std::make_unique<T>();
    std::unique_ptr<CreatureAction> action = std::move(list.Idle.back());
    list.Idle.pop_back();
    return std::unique_ptr<T>(static_cast<T*>(action.release()));
  }
  static void Release(std::unique_ptr<CreatureAction> action);  // resets it
  static void ClearPool();                                      // when a world is left

 protected:
  virtual void Reset() = 0;

  bool IsPathTargetReached() const;
  Engine::Vec3 CorrectVelocityWithLocalAvoidance(Engine::Vec3 direction) const;  // past whoever is in the way
  bool CheckFishInWater();                                                       // kills one that is not

  CreatureBrains* _controller = nullptr;  // while it is active

 private:
  friend class CreatureBrains;

  struct FreeList {
    std::vector<std::unique_ptr<CreatureAction>> Idle;
    FreeList();
  };
  template <class T>
  static FreeList& ListOf() {
    static FreeList list;
    return list;
  }
};

// Starts an action in place of the active one.
namespace CreatureActions {

void PlayIdle(CreatureBrains& brains);
void PlayRoam(CreatureBrains& brains);
void PlayStartBreeding(CreatureBrains& brains, CreatureBrains& partner, bool leading);
void PlayFollowOwner(CreatureBrains& brains, LivingCreature& owner, int followDistance);
// These two give way to some actions that matter more.
void PlayPanic(CreatureBrains& brains, Engine::Vec3 awayFrom);
void PlayGoFromHazard(CreatureBrains& brains, HazardKind hazard);
void PlayDelegateAction(CreatureBrains& brains, std::function<CreatureAction::TickResult()> tick,
                        std::function<void()> update = {});

}  // namespace CreatureActions
}  // namespace Qel::Quarvo
