/*
 * Writes a player's name in the colour of his team and puts a heart behind it for a mate. OnCreate
 * adds the text that Init fills and SetIsVisible switches, so it has to run before them.
 */
#include "ui/chat/NickNameViewer.h"

#include <string_view>
#include <utility>

#include "engine/scene/SceneObject.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo {

namespace {

constexpr std::string_view HEARTS[] = {"♥", "♡", "❤"};

// A foe who writes a heart into his name would pass for a mate.
std::string WithoutHearts(std::string name) {
  for (const std::string_view heart : HEARTS)
    for (size_t at; (at = name.find(heart)) != name.npos;) name.erase(at, heart.size());
  return name;
}

}  // namespace

void NickNameViewer::OnCreate() { _text = Object().Add<Engine::FacingText>(); }

void NickNameViewer::Init(const std::string& nickName, KitloCore::Team team, bool isMate) {
  constexpr Engine::Color DARK{0.05f, 0.06f, 0.1f, 0.6f}, LIGHT{0.93f, 0.95f, 1, 0.8f};
  const bool isDark = team == KitloCore::Team::Team_1;  // blue
  // Hearts leave the name before the mate's own is added, so that one stays. A name without a team
  // keeps its hearts.
  std::string text = ToColorText(team == KitloCore::Team::None ? nickName : WithoutHearts(nickName), team);
  if (isMate) text += " " + ToColorText(HEARTS[0], team);
  _text->SetText(std::move(text), {.Outline = isDark ? LIGHT : DARK});
}

void NickNameViewer::SetIsVisible(bool value) { _text->SetEnabled(value); }

}  // namespace Qel::Quarvo
