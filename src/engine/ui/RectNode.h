// The rectangle of an object on a screen. Everything is in canvas units, x to the right, y up; the layout of each frame
// computes places from it, and Ui::RebuildNow at once.
//
// Anchors are points of the parent's rectangle, 0..1. Where both are equal, Size is the size of this rectangle; where
// they differ, it is what this rectangle has more than the part of the parent between them. AnchoredPosition leads from
// the anchors to the pivot.
#pragma once
#include <array>
#include <vector>

#include "engine/anim/Tween.h"
#include "engine/base/Geometry.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class LayoutElement;
class LayoutGroup;
class Mask;
class Visual;

class RectNode : public Component, public ITweenPlace {
 public:
  static RectNode& Of(SceneObject& object);  // adds one where there is none

  Vec2 AnchorMin() const { return _anchorMin; }
  Vec2 AnchorMax() const { return _anchorMax; }
  Vec2 Pivot() const { return _pivot; }
  Vec2 AnchoredPosition() const { return _position; }
  Vec2 Size() const { return _size; }
  Vec2 OffsetMin() const { return _position - _size * _pivot; }  // from the lower anchor to the lower left corner
  Vec2 OffsetMax() const { return _position + _size * (Vec2(1) - _pivot); }

  void SetAnchors(Vec2 min, Vec2 max);  // keeps position and size as numbers
  void SetPivot(Vec2 pivot);
  void SetAnchoredPosition(Vec2 position);
  void SetSize(Vec2 size);
  void SetOffsets(Vec2 min, Vec2 max);
  void Stretch(float inset = 0);  // over the whole parent

  Vec3 TweenPlace() const override { return Vec3(_position, 0); }
  void SetTweenPlace(Vec3 place) override { _position = Vec2(place); }

  Rect LocalRect() const;                    // around the pivot, as laid out last
  std::array<Vec3, 4> WorldCorners() const;  // pixels: bottom left, top left, top right, bottom right
  Rect PixelRect() const;                    // upright box around the corners
  bool Overlaps(const RectNode& other) const;
  Vec2 ToLocal(Vec2 screenPoint) const;

 private:
  friend struct UiAccess;
  Vec2 _anchorMin{0.5f}, _anchorMax{0.5f}, _pivot{0.5f}, _position{0}, _size{100};
  Vec2 _actualSize{100};
  Vec2 _shift{0};  // offset of its children, as in a pressed button
  // Other components of the object; each registers itself.
  std::vector<Visual*> _visuals;
  LayoutGroup* _group = nullptr;
  LayoutElement* _element = nullptr;
  Mask* _mask = nullptr;
  bool _clips = false;
};

}  // namespace Qel::Engine
