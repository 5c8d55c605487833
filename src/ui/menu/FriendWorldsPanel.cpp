#include "ui/menu/FriendWorldsPanel.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "network/link/lan/LanWorldsController.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/INetworkContainer.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/SetAgePanel.h"

namespace Qel::Quarvo {

void FriendWorldsPanel::OnCreate() {
  Bind("Worlds/Content", _content);
  Bind("Address", _address);
  OnClick("JoinAddress", [this] { JoinAddress(); });
}

void FriendWorldsPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  _address->SetSilently(_lastAddress.Get());
  const ILocalizationController& texts = *_container.LocalizationController();
  SetText("Empty", FillText(texts.GetDescription(UIElement::NoFriendWorlds),
                            {texts.GetDescription(UIElement::MultiplayerToggle)}));
  LanWorldsController& worlds = *_container.Network()->LanWorlds();
  WhileOpen(worlds.LanWorldsUpdated.Subscribe(
      Engine::Delegate<const std::string&, UpdateState>::Bind<&FriendWorldsPanel::OnWorldsUpdated>(this)));
  worlds.StartClient();
  for (const LanWorldData& world : worlds.GetAllWorlds()) Show(world);
  SetShown("Empty", _banners.empty());
}

void FriendWorldsPanel::Close(bool bySystemButton) {
  if (IsOpen()) _container.Network()->LanWorlds()->StopListening();
  Panel::Close(bySystemButton);
  for (auto& [_, banner] : std::exchange(_banners, {})) Engine::Destroy(banner.Object);
}

void FriendWorldsPanel::OnWorldsUpdated(const std::string& id, UpdateState state) {
  if (state == UpdateState::Delete) {
    if (const auto gone = _banners.extract(id)) Engine::Destroy(gone.mapped().Object);
  } else if (const LanWorldData* world = _container.Network()->LanWorlds()->GetWorld(id)) {
    Show(*world);
  }
  SetShown("Empty", _banners.empty());
}

void FriendWorldsPanel::Show(const LanWorldData& world) {
  Banner& banner = _banners[world.WorldId];
  if (!banner.Object) {
    banner.Object = Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("UI/FriendWorldBanner"), _content);
    Engine::Ref<Engine::Button> join;
    Engine::Bind(banner.Object, "Join", join);
    banner.Click = join->Clicked.Subscribe([this, id = world.WorldId] {
      AskAgeBeforeCompany(_container, Root(), [this, id] {
        const LanWorldData* chosen = _container.Network()->LanWorlds()->GetWorld(id);
        if (chosen) _container.Network()->Peer2PeerManager()->Join(LanWorldData(*chosen));
      });
    });
  }
  Engine::Ref<Engine::Label> name, host;
  Engine::Bind(banner.Object, "World", name);
  Engine::Bind(banner.Object, "Host", host);
  name->SetPlainText(world.WorldName);
  host->SetPlainText(world.Owner.Name);
}

void FriendWorldsPanel::JoinAddress() {
  _lastAddress.Set(_address->Text());
  AskAgeBeforeCompany(_container, Root(), [this] {
    if (!_container.Network()->Peer2PeerManager()->Join(_address->Text()))
      UIManager::Instance().ShowNotice(UIElement::NoServerMessage);
  });
}

}  // namespace Qel::Quarvo
