#include "ui/chat/NickNameViewer.h"

#include "engine/scene/SceneObject.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo {

void NickNameViewer::OnCreate() { _text = Object().Add<Engine::FacingText>(); }

void NickNameViewer::Init(const std::string& nickName, KitloCore::Team team) {
  constexpr Engine::Color DARK{0.05f, 0.06f, 0.1f, 0.6f}, LIGHT{0.93f, 0.95f, 1, 0.8f};
  const bool isDark = team == KitloCore::Team::Team_1;  // blue
  _text->SetText(ToColorText(nickName, team), {.Outline = isDark ? LIGHT : DARK});
}

void NickNameViewer::SetIsVisible(bool value) { _text->SetEnabled(value); }

}  // namespace Qel::Quarvo
