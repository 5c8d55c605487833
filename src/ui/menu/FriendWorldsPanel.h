// The worlds that friends on this network have opened, each with a button to join it, and a field for the address of a
// world elsewhere. Main thread.
#pragma once

#include <functional>
#include <map>

#include "engine/ui/InputField.h"
#include "network/modes/HostSearch.h"
#include "shell/settings/PrefComponent.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class ILocalizationController;
class IServiceLocator;
enum class UpdateState;
struct LanWorldData;

// What stands in the list while it is empty: that no world is open, and how one is opened (creative ones alone can be);
// or, where friends meet on a relay, what to type.
std::string TextForNoFriendWorlds(const IServiceLocator& container);

class FriendWorldsPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::FriendWorldsPanel;
  explicit FriendWorldsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Clip; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  struct Banner {
    Engine::ObjectRef Object;
    Engine::Subscription Click;
  };

  void OnWorldsUpdated(const std::string& id, UpdateState state);
  void Show(const LanWorldData& world);
  Engine::Routine EndFirstSearch();  // until then nobody knows whether a world is open
  void JoinAddress();
  void ChooseNameFirst(std::function<void()> join);

  IServiceLocator& _container;
  Engine::ObjectRef _content;
  Engine::Ref<Engine::InputField> _address;
  StringPrefComponent _lastAddress{HostSearch::TypedAddressKey};  // as it was typed
  std::map<std::string, Banner> _banners;                         // by the world's id
};

}  // namespace Qel::Quarvo
