// A name over a player, in the colour of his team, with a heart behind it for a mate: some people see two of the
// colours alike. Main thread.
#pragma once

#include "engine/fx/FacingText.h"
#include "input/body/AboveHead.h"

namespace Qel::Quarvo {

class NickNameViewer final : public INickNameViewer {
 public:
  void Init(const std::string& nickName, KitloCore::Team team, bool isMate) override;
  void SetIsVisible(bool value) override;
  bool IsVisible() const { return _text->IsEnabled(); }
  const std::string& Text() const { return _text->Text(); }

 protected:
  void OnCreate() override;

 private:
  Engine::Ref<Engine::FacingText> _text;
};

}  // namespace Qel::Quarvo
