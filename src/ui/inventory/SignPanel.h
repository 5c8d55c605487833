// Where the text of a sign is typed that has just been set. Only OK writes it. Main thread.
#pragma once

#include "engine/ui/InputField.h"
#include "ui/items/ItemsScreen.h"

namespace Qel::Quarvo {

class SignPanel final : public ItemsScreen {
 public:
  static constexpr PanelType TYPE = PanelType::SignPanel;
  using ItemsScreen::ItemsScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // SignPanelOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void OnSignTextIsReady();
  void OnSignDisposed();
  Engine::Routine Leave();

  Engine::Ref<Engine::InputField> _input;
  bool _isSignGone = false;
};

}  // namespace Qel::Quarvo
