// The menu over the running world: information, settings, sharing, respawning and leaving. Main thread.
#pragma once

#include "engine/frame/Life.h"
#include "engine/ui/Toggle.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

// Keeps no copy of the sharing state: the switch, the invitation and the buttons are set from the
// game data and the Peer2PeerManager whenever ShowSharing runs.
class GameMenuPanel final : public Panel, public IPlayTestGameMenuPanel {
 public:
  static constexpr PanelType TYPE = PanelType::GameMenuPanel;
  explicit GameMenuPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }

  void Open(PanelParams options) override;

  // For scripted play.
  void ClickInformation() override { PressPart("Info"); }
  void ClickOptions() override { PressPart("Options"); }
  void ClickShareWorld() override { PressPart("Share"); }
  // Presses the real button, so in a multiplayer world a script meets the question before the
  // world is left.
  void ClickMainMenu() override { PressPart("Quit"); }

 protected:
  void OnCreate() override;

 private:
  // isShared is the player's wish; the world may stay as it is, as in survival.
  void OnTogetherChanged(bool isShared);
  // Can be called at any time after OnCreate, which binds the switch.
  void ShowSharing();
  void ShowUploading();
  void Respawn();
  void Leave();
  void LeaveShared();

  IServiceLocator& _container;
  Engine::Ref<Engine::Toggle> _together;
  Engine::Life _life;  // until the world is left
};

}  // namespace Qel::Quarvo
