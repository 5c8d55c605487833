// Where the text of a sign is typed that has just been set. It cannot be written on a second time, so the words are
// kept however the player leaves. Main thread.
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
  void Write() const;
  void OnSignDisposed();
  Engine::Routine Leave();

  Engine::Ref<Engine::InputField> _input;
  bool _isSignGone = false;
};

}  // namespace Qel::Quarvo
