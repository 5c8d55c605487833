// An arrow that shows for a second from which side a hit came, seen from where the player looks. It is used again after
// Disposed. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class DamageIndicator final : public Engine::Component {
 public:
  Engine::Event<DamageIndicator&> Disposed;

  void Show(Engine::Vec3 look, Engine::Vec3 direction);  // where the player looks, and where the hit went
  void Hide();

  // The angle of the side from which a hit came: degrees to the right, -180..180.
  static float GetHitAngle(Engine::Vec3 look, Engine::Vec3 incomingDir);

 protected:
  void OnCreate() override;
  void OnDisable() override { Hide(); }

 private:
  Engine::Routine Fade();
  void ShowImage(bool on, float alpha);

  Engine::RunRef _showing;
};

}  // namespace Qel::Quarvo
