// The player eats and drinks: whoever holds food for two seconds has eaten a piece. Letting go, or taking another thing
// in hand, ends it, and nothing is gone. Main thread.
#pragma once

#include <cstdint>
#include <memory>

#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "kitlo/Guid.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class Item;
class PlayerSessionModes;
enum class FoodType : int32_t;

class PlayerMeals {
 public:
  static constexpr float EatTime = 2;  // s

  PlayerMeals(IServiceLocator& container, IClientPlayerController& player, const PlayerSessionModes& session)
      : _container(container), _player(player), _session(session) {}
  ~PlayerMeals() { _eating.Stop(); }

  bool CanEat() const;
  bool CanDrink() const;
  bool Hold();  // in every frame of a hold; true: the player eats or drinks
  // Begin with what the player holds. The dead do neither.
  void StartEat();
  void StartDrink();
  void StopEating();  // when the hold ends

 private:
  void Start(FoodType type);
  Engine::Routine EatCoroutine(FoodType type);
  void Show(bool isEating);
  void FinishEat(const std::shared_ptr<Item>& food);
  void FinishDrink(const std::shared_ptr<Item>& drink);
  void StopSound();

  IServiceLocator& _container;
  IClientPlayerController& _player;
  const PlayerSessionModes& _session;
  std::shared_ptr<Item> _meal;  // null: the player eats nothing
  KitloCore::Guid _eatingId;    // of the eating sound
  Engine::RunRef _eating;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
