/*
 * Turns drags of the handle into a size for its parent, the chat. ChangeSize fits a wanted size
 * into the room there is; _chosen keeps what the player dragged it to, and CheckBanner starts from
 * it when the area or the device changes, so a chat that had to shrink grows back once there is
 * room. Input is taken from the game on Down and given back by EndDrag.
 */
#include "ui/chat/ResizeChatButton.h"

#include <algorithm>
#include <utility>

#include "engine/input/Input.h"
#include "engine/scene/SceneObject.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/PlayerHUDPanel.h"

namespace Qel::Quarvo {

using Engine::Vec2;

void ResizeChatButton::OnCreate() {
  const auto control = Object().Find<Engine::Control>();
  _chatRect = &Engine::RectNode::Of(*Object().Parent());
  _bannerContainer = &Engine::RectNode::Of(*UIManager::Instance().Area());
  _chosen = _chatRect->Size();
  _minimum = Engine::RectNode::Of(Object()).Size() * 2.0f;
  _down = control->Down.Subscribe([this](int, Vec2 pixel) {
    // Keeps the corner from jumping to the pointer: with a width of 300 and the pointer at 290 the
    // shift is 10, and a drag to 350 asks for 360.
    _shift = _chatRect->Size() - PointerInArea(pixel);
    _isDragged = true;
    if (_player && _player->InputController()) _player->InputController()->SetInGameplay(false);
  });
  _dragged = control->Dragged.Subscribe([this](int, Vec2 pixel, Vec2) {
    if (_isDragged) ChangeSize(PointerInArea(pixel) + _shift);
  });
  _up = control->Up.Subscribe([this](int, Vec2) { EndDrag(); });
  _area = UIManager::Instance().ParentSizeChanged.Subscribe([this](const Engine::ObjectRef&) { CheckBanner(); });
  _device = Engine::Input::DeviceChanged.Subscribe([this](Engine::InputDevice) { CheckBanner(); });
}

Vec2 ResizeChatButton::PointerInArea(Vec2 pixel) const {
  const Vec2 place = _bannerContainer->ToLocal(pixel);
  return {place.x, -place.y};
}

void ResizeChatButton::EndDrag() {
  // Up and OnDisable may both come for one drag; only the first call counts.
  if (!std::exchange(_isDragged, false)) return;
  _chosen = _chatRect->Size();
  if (_player && _player->InputController()) _player->InputController()->SetInGameplay(true);
}

void ResizeChatButton::ChangeSize(Vec2 size) {
  constexpr float WIDEST = 2.0f / 3, BELOW = 200, GAP = 8;  // share of the screen; units that stay free
  const Engine::Rect area = _bannerContainer->LocalRect();
  float room = area.Height - BELOW;
  // On a touched screen it ends above the controls that move the player.
  if (const auto* hud = dynamic_cast<PlayerHUDPanel*>(UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel));
      hud && Engine::Input::ActiveDevice() == Engine::InputDevice::Touch)
    room = std::min(room, hud->Controls().HeightAtLeft() - GAP);
  const Vec2 most(area.Width * WIDEST, room + _chatRect->AnchoredPosition().y);
  // The smallest size wins where the room is smaller still, a case in which std::clamp is
  // undefined.
  const auto within = [](float wanted, float least, float top) { return std::max(least, std::min(wanted, top)); };
  _chatRect->SetSize({within(size.x, _minimum.x, most.x), within(size.y, _minimum.y, most.y)});
  SizeChanged.Raise();
}

}  // namespace Qel::Quarvo
