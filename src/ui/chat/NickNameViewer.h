// A name over a player, in the colour of his team. Main thread.
#pragma once

#include "engine/fx/FacingText.h"
#include "input/body/AboveHead.h"

namespace Qel::Quarvo {

class NickNameViewer final : public INickNameViewer {
 public:
  void Init(const std::string& nickName, KitloCore::Team team) override;
  void SetIsVisible(bool value) override;
  bool IsVisible() const { return _text->IsEnabled(); }

 protected:
  void OnCreate() override;

 private:
  Engine::Ref<Engine::FacingText> _text;
};

}  // namespace Qel::Quarvo
