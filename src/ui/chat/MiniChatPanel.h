// The last lines of the chat, over the world, with the key that opens the whole chat. Main thread.
#pragma once

#include "engine/ui/RectNode.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class ChatLines;
class IServiceLocator;
class ResizeChatButton;

class MiniChatPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::MiniChatPanel;
  explicit MiniChatPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  bool IsInnerPanel() const override { return true; }
  void Open(PanelParams options) override;  // MiniChatPanelOptions

 protected:
  void OnCreate() override;

 private:
  Engine::Routine Watch();
  void OnLines();
  void ShowGround();

  IServiceLocator& _container;
  Engine::Ref<Engine::RectNode> _box;
  Engine::Ref<ChatLines> _chatText;
  Engine::Ref<Quarvo::ResizeChatButton> _resizeChatButton;
  uint64_t _newest = 0;     // ChatManager::Line
  double _newestSince = 0;  // s
};

}  // namespace Qel::Quarvo
