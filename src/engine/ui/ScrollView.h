// Shows a part of its first child, moved by drags and the wheel, and cuts off the rest.
#pragma once
#include "engine/ui/Control.h"

namespace Qel::Engine {

class RectNode;

class ScrollView : public Control {
 public:
  Event<Vec2> Moved;  // the new position
  bool IsHorizontal = false, IsVertical = true, HasInertia = true;

  Ref<RectNode> Content() const;
  Vec2 Position() const;  // 0..1; 1 = top; what needs no scrolling stands at (0, 1)
  void SetPosition(Vec2 position);
  void ShowBottom();                           // also of what has only just been added
  void Reveal(const RectNode& node);           // moves as little as needed until that part of the content is seen
  Vec2 Velocity() const { return _velocity; }  // units a second
  void SetVelocity(Vec2 velocity) { _velocity = velocity; }

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnLateUpdate() override;
  bool TakesDrags(Vec2 way) const override;
  void OnDragBegin(int finger, Vec2 pixel) override;
  void OnDrag(int finger, Vec2 pixel, Vec2 delta) override;
  void OnDragEnd(int finger, Vec2 pixel) override;
  bool OnScroll(Vec2 notches) override;

 private:
  void Move(Vec2 by);  // in units
  void FollowDrag();   // once a frame
  Vec2 Room() const;   // how much larger the content is

  Vec2 _velocity{0}, _dragged{0};  // units since the last frame
  bool _isDragged = false;
};

}  // namespace Qel::Engine
