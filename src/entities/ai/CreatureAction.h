// What a creature does for a while: roam, chase, flee, breed. Its brains have one active action at a time, tick it and
// update it. Main thread.
//
//   CreatureActions::Play<PanicCreatureAction>(brains, away);  // in place of what it did; arguments: those of Set
//
// An action is often replaced from inside its own Tick or Update, by whatever it calls: then it does nothing more, and
// its answer is ignored. Ask IsActive() after each call that may end it. Objects are used again, so Reset returns every
// field of one use to its idle value. Targets are checked handles, and an action whose target has gone ends.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "engine/base/Vec.h"
#include "entities/ai/paths/CreatureActionPathBlock.h"

namespace Qel::Quarvo {

class CreatureBrains;
class Entity;
class LivingCreature;

enum class HazardKind { Cactus, Fire, Lava, Water, Suffocating };  // what a creature runs from

// Tells that a creature is stuck: it was in the same block for too many tests in a row. Then the count begins anew.
struct StuckTest {
  Vector3i Before;
  int Count = 0;
  bool Check(Vector3i now, int most) {
    ++Count;
    if (std::exchange(Before, now) != now) Count = 0;
    if (Count <= most) return false;
    Count = 0;
    return true;
  }
};

// Turns a creature's way past whoever stands in it; `aim`, to whom it goes, does not.
Engine::Vec3 PastOthers(const LivingCreature& creature, Engine::Vec3 direction, const Entity* aim);

class CreatureAction {
 public:
  enum class TickResult : uint8_t { Yield, Break };  // goes on, or has ended

  virtual ~CreatureAction() = default;

  CreatureActionPathBlock Path;

  virtual void Enter() {}   // it has become the active one
  virtual void Update() {}  // every frame: moves
  virtual void Exit() {}    // it is about to be replaced
  virtual TickResult Tick() = 0;
  virtual void OnDead() {}
  virtual bool CorrectPathAtHazard() { return false; }  // true: it does not move in this frame
  void DoReset() { Reset(); }                           // restarts the running action, as after a teleport
  bool IsActive() const { return _controller; }

  // --- Pool of idle actions, by type; the latest comes first.
  template <class T>
  static std::unique_ptr<T> Get() {
    FreeList& list = ListOf<T>();
    std::unique_ptr<T> action;
    if (list.Idle.empty()) {
      action = std::make_unique<T>();
    } else {
      action.reset(static_cast<T*>(list.Idle.back().release()));
      list.Idle.pop_back();
    }
    static_cast<CreatureAction&>(*action)._home = &list;
    return action;
  }
  static void Release(std::unique_ptr<CreatureAction> action);  // resets it
  static void ClearPool();                                      // when a world is left

 protected:
  virtual void Reset() = 0;

  LivingCreature& Creature() const;  // while it is active
  bool IsPathTargetReached() const;
  bool IsOverPathEnd() const;  // it is where its path ends, at whatever height
  Engine::Vec3 CorrectVelocityWithLocalAvoidance(Engine::Vec3 direction, const Entity* aim) const;
  bool CheckFishInWater();  // false: it was on land, and is killed

  CreatureBrains* _controller = nullptr;  // while it is active

 private:
  friend class CreatureBrains;

  struct FreeList {
    std::vector<std::unique_ptr<CreatureAction>> Idle;
    FreeList();
  };
  static std::vector<FreeList*>& Lists();
  template <class T>
  static FreeList& ListOf() {
    static FreeList list;
    return list;
  }
  FreeList* _home = nullptr;
};

// Starts an action in place of the active one.
namespace CreatureActions {

void PlayIdle(CreatureBrains& brains);
void PlayRoam(CreatureBrains& brains);
void PlayStartBreeding(CreatureBrains& brains, CreatureBrains& partner, bool leading);
void PlayFollowOwner(CreatureBrains& brains, LivingCreature& owner, int followDistance);
// PlayPanic and PlayGoFromHazard give way to some actions that matter more.
void PlayPanic(CreatureBrains& brains, Engine::Vec3 direction);  // where it runs
void PlayGoFromHazard(CreatureBrains& brains, HazardKind hazard);
void PlayDelegateAction(CreatureBrains& brains, std::function<CreatureAction::TickResult()> tick,
                        std::function<void()> update = {});

void Attach(CreatureBrains& brains, std::unique_ptr<CreatureAction> action);

template <class T, class... Args>
void Play(CreatureBrains& brains, Args&&... args) {
  std::unique_ptr<T> action = CreatureAction::Get<T>();
  if constexpr (sizeof...(Args) > 0) action->Set(brains, std::forward<Args>(args)...);
  Attach(brains, std::move(action));
}

}  // namespace CreatureActions
}  // namespace Qel::Quarvo
