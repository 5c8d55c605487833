// What a player's arms do over his lasting pose; for his body and for his hands in the first person. Does nothing while
// there is no model. Main thread.
#pragma once

#include "engine/anim/Animator.h"

namespace Qel::Quarvo {

// The methods are const because they change parameters of the animator and nothing here. A
// default-constructed object has no animator, so its owner can call it before a model is loaded.
class PlayerArms {
 public:
  PlayerArms() = default;
  explicit PlayerArms(Engine::Ref<Engine::Animator> animator) : _animator(animator) {}

  void SetPose(int pose) const {
    if (_animator) _animator->SetInt(Params().Pose, pose);
  }
  void PlayPut() const { Trigger(Params().Put); }
  void PlayAttack() const { Trigger(Params().Attack); }
  void PlayDig(bool on) const { Set(Params().Dig, on); }
  void PlayEat(bool on) const { Set(Params().Eat, on); }
  // Both flags are written on each call: leaving out `right` lowers the right shield.
  void RaiseShield(bool left, bool right = false) const {
    Set(Params().Shield, left);
    Set(Params().ShieldRight, right);
  }
  // `charge`: 0 to 1, of a draw
  void PlayBow(bool on, float charge) const { Set(Params().Bow, on, charge); }
  void PlayTrident(bool on, float charge) const { Set(Params().Trident, on, charge); }
  void PlayCrossbow(bool on, float charge) const { Set(Params().Crossbow, on, charge); }

 private:
  struct Names {
    Engine::ParamId Pose = Engine::Param("Pose"), Charge = Engine::Param("Charge"), Bow = Engine::Param("Bow"),
                    Crossbow = Engine::Param("Crossbow"), Trident = Engine::Param("Trident"),
                    Shield = Engine::Param("Shield"), ShieldRight = Engine::Param("ShieldRight"),
                    Eat = Engine::Param("Eat"), Dig = Engine::Param("Dig"), Attack = Engine::Param("Attack"),
                    Put = Engine::Param("Put");
  };
  // The names are looked up at the first use, not at program start, and then shared by all
  // instances.
  static const Names& Params() {
    static const Names names;
    return names;
  }
  void Trigger(Engine::ParamId param) const {
    if (_animator) _animator->SetTrigger(param);
  }
  void Set(Engine::ParamId param, bool on) const {
    if (_animator) _animator->SetBool(param, on);
  }
  // The three weapons share one Charge parameter, so the last call decides it: PlayBow(false, 0)
  // after PlayCrossbow(true, 0.5f) leaves the crossbow on, but with charge 0.
  void Set(Engine::ParamId param, bool on, float charge) const {
    Set(param, on);
    if (_animator) _animator->SetFloat(Params().Charge, charge);
  }

  Engine::Ref<Engine::Animator> _animator;
};

}  // namespace Qel::Quarvo
