/*
 * Lists the worlds found on the local network and joins one of them or a typed address. Open
 * subscribes to the search and shows what is known already; later updates add, refresh or remove
 * banners by the world's id. Both ways of joining first pass the question of age and then the
 * choice of a name, so the join itself runs in a callback that may come much later.
 */
#include "ui/menu/FriendWorldsPanel.h"

#include "engine/assets/Resources.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "network/link/lan/LanWorldsController.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/SkinsPanel.h"
#include "ui/settings/SetAgePanel.h"

namespace Qel::Quarvo {

std::string TextForNoFriendWorlds(const IServiceLocator& container) {
  const ILocalizationController& texts = *container.LocalizationController();
  // Worlds on a relay are never listed, so an empty list says nothing about them.
  if (!container.NetRoot()->Settings().Relay.empty()) return texts.GetDescription(UIElement::TypeInvitation);
  return FillText(texts.GetDescription(UIElement::NoFriendWorlds),
                  {texts.GetDescription(UIElement::MultiplayerToggle)});
}

void FriendWorldsPanel::OnCreate() {
  Bind("Worlds/Content", _content);
  Bind("Address", _address);
  OnClick("JoinAddress", [this] { JoinAddress(); });
  WhileThere(_address->EditEnded.Subscribe([this](const std::string& typed) {
    // This subscription outlasts a closing of the panel, hence the check. Editing can also end
    // without Enter, which must not join.
    if (IsOpen() && !typed.empty() && Engine::Input::EnterPressed()) JoinAddress();
  }));
}

void FriendWorldsPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  _address->SetSilently(_lastAddress.Get());
  if (!_container.NetRoot()->Settings().Relay.empty()) _address->SetPlaceholder("");  // no invitation is an address
  SetText("Empty", _container.LocalizationController()->GetDescription(UIElement::PleaseWait));
  StartRoutine(EndFirstSearch());
  LanWorldsController& worlds = *_container.Network()->LanWorlds();
  // Subscribed before the search starts, so that no update is missed. A world that is both
  // reported and listed below does no harm, as Show finds its banner by id.
  WhileOpen(worlds.LanWorldsUpdated.Subscribe(
      Engine::Delegate<const std::string&, UpdateState>::Bind<&FriendWorldsPanel::OnWorldsUpdated>(this)));
  worlds.StartClient();
  for (const LanWorldData& world : worlds.GetAllWorlds()) Show(world);
  SetShown("Empty", _banners.empty());
}

Engine::Routine FriendWorldsPanel::EndFirstSearch() {
  // With a relay there is no search to wait for, so the text changes without delay.
  if (_container.NetRoot()->Settings().Relay.empty()) co_await Engine::RealSeconds(LanWorldsController::FirstSearch);
  SetText("Empty", TextForNoFriendWorlds(_container));
}

void FriendWorldsPanel::Close(bool bySystemButton) {
  if (IsOpen()) _container.Network()->LanWorlds()->StopListening();
  Panel::Close(bySystemButton);
  // The map is emptied before the objects are destroyed, and the subscriptions to their buttons
  // end with the old entries.
  for (auto& [_, banner] : std::exchange(_banners, {})) Engine::Destroy(banner.Object);
}

void FriendWorldsPanel::OnWorldsUpdated(const std::string& id, UpdateState state) {
  if (state == UpdateState::Delete) {
    // An unknown id gives an empty node, and nothing happens.
    if (const auto gone = _banners.extract(id)) Engine::Destroy(gone.mapped().Object);
  } else if (const LanWorldData* world = _container.Network()->LanWorlds()->GetWorld(id)) {
    Show(*world);
  }
  SetShown("Empty", _banners.empty());
}

void FriendWorldsPanel::Show(const LanWorldData& world) {
  // A new id creates an entry without an object, which is then filled once. For a known id only
  // the two labels are written again.
  Banner& banner = _banners[world.WorldId];
  if (!banner.Object) {
    banner.Object = Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("UI/FriendWorldBanner"), _content);
    Engine::Ref<Engine::Button> join;
    Engine::Bind(banner.Object, "Join", join);
    // Keeps the id rather than the world, which may be gone or changed by the time the question of
    // age is answered; it is looked up again then.
    banner.Click = join->Clicked.Subscribe([this, id = world.WorldId] {
      AskAgeBeforeCompany(_container, Root(), [this, id] {
        const LanWorldData* chosen = _container.Network()->LanWorlds()->GetWorld(id);
        if (!chosen) return;
        // A copy, because the entry in the list may vanish while a name is being chosen.
        ChooseNameFirst([this, world = *chosen] { _container.Network()->Peer2PeerManager()->Join(world); });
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
  // Stored before the questions, since the join reads the address from here and not from the
  // field.
  _lastAddress.Set(_address->Text());
  AskAgeBeforeCompany(_container, Root(), [this] {
    ChooseNameFirst([this] {
      if (!_container.Network()->Peer2PeerManager()->Join(_lastAddress.Get()))
        UIManager::Instance().ShowNotice(UIElement::NoServerMessage);
    });
  });
}

// Whoever has no name of his own yet chooses one, and comes back here before he joins.
void FriendWorldsPanel::ChooseNameFirst(std::function<void()> join) {
  // With a name entered before, the join runs at once, within this call.
  if (PrefsManager::I().NickNameEntered.Get()) return join();
  ChooseOutfitBeforeCompany(Root(), [join = std::move(join)] {
    UIManager::Instance().CloseIfActive(PanelType::SkinsPanel);
    join();
  });
}

}  // namespace Qel::Quarvo
