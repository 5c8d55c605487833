// The corner of the small chat, by which it is made larger or smaller. On a Control in the window that it changes.
// Meanwhile the player stands still. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {

class IClientPlayerController;

class ResizeChatButton final : public Engine::Component {
 public:
  Engine::Event<> SizeChanged;

  void SetPlayer(IClientPlayerController* player) { _player = player; }
  void ChangeSize(Engine::Vec2 size);          // as far as the screen allows
  void CheckBanner() { ChangeSize(_chosen); }  // fits the chat again when an advert banner comes or goes
  void EndDrag();

 protected:
  void OnCreate() override;
  void OnDisable() override { EndDrag(); }

 private:
  Engine::Vec2 PointerInArea(Engine::Vec2 pixel) const;  // units, to the right and down

  Engine::RectNode *_chatRect = nullptr, *_bannerContainer = nullptr;
  Engine::Vec2 _minimum{0}, _chosen{0};  // smallest size; the player's own
  Engine::Vec2 _shift{0};                // from the pointer to the corner
  IClientPlayerController* _player = nullptr;
  bool _isDragged = false;
  Engine::Subscription _down, _dragged, _up, _area, _device;
};

}  // namespace Qel::Quarvo
