// The camera of the local player: stands where he is and looks where he looks.
#pragma once

#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class IPlayerController;

class PlayerEyes final : public Engine::Component {
 public:
  explicit PlayerEyes(const IPlayerController& player) : _player(player) {}  // goes before the player does

 protected:
  void OnStart() override;
  void OnLateUpdate() override;

 private:
  const IPlayerController& _player;
};

}  // namespace Qel::Quarvo
