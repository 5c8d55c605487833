// The armour screen's model of the player: in his skin, with what he wears. Added to the object of a RawImage.
#pragma once

#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class ArmorPreviewProvider : public Engine::Component {
 public:
  explicit ArmorPreviewProvider(IServiceLocator& container) : _container(container) {}

  // Shows the player's model, which keeps the gender and the skin of the first time. The skins must be loaded.
  void Open(IClientPlayerController& player);
  void UpdateArmorObjects();  // when he wears something else
  Engine::ObjectRef ModelContainer() const;

 private:
  Engine::Ref<Engine::BodyRenderer> LoadModel();
  void ApplyCurrentSkin();

  IServiceLocator& _container;
  IClientPlayerController* _player = nullptr;
  Engine::Ref<Engine::BodyRenderer> _playerModel;
};

}  // namespace Qel::Quarvo
