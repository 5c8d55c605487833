// The body of a player elsewhere, with what he holds, his name and what he says. It glides after its entity, or is
// moved by whoever took it from the pool (EntityPools::GetEntityGo, SpectatorBoy or SpectatorGirl) for a player without
// one; he also tells it how it walks. Main thread.
#pragma once

#include <memory>

#include "input/body/PlayerGo.h"
#include "input/hands/TPHandController.h"

namespace Qel::KitloCore {
enum class Team : uint8_t;
}

namespace Qel::Quarvo {

class ICloudMessageViewer;
class INickNameViewer;

class SpectatorGO final : public PlayerGo {
 public:
  SpectatorGO();
  ~SpectatorGO() override;

  Quarvo::TPHandController& TPHandController() const { return *_tpHandController; }
  Engine::ObjectRef Head() const { return _head; }  // an object at the place of his head, which does not turn with it
  void SetNickName(const std::string& nickName, KitloCore::Team team);
  void ShowChatMessage(const std::string& message);  // not while the chat is off
  void SetVisibility(bool isVisible);                // of name, bubble and hair
  void ShowBow(bool isShooting, float charge);       // with his shield, if he has one

  void OnPoolInitialize(IServiceLocator& container, KitloCore::EntityId id, int variant) override;
  void OnPutToPool() override;
  void UpdateCore() override;
  void UpdateShadowVisibility() override;
  void SetIsVisible(bool value) override;  // with everything that belongs to him
  void UpdateLight();                      // of the body and of what it holds, as light falls on its head
  using EntityGo::SetLight;
  void SetLight(uint8_t value) override;
  void LoadLocalTextures(Engine::TexturePtr, Engine::Color) override {}  // those are of the player at this device
  void CheckHairVisibility(bool visible) override;

 private:
  std::unique_ptr<ShieldController> _shields;
  std::unique_ptr<Quarvo::TPHandController> _tpHandController;
  Engine::Ref<INickNameViewer> _nickNameViewer;
  Engine::Ref<ICloudMessageViewer> _cloudMessageViewer;
  Engine::ObjectRef _head;
  bool _isChatViewerBig = false;  // for good
};

}  // namespace Qel::Quarvo
