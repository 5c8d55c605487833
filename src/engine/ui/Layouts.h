// Objects that place their children, and what children say about themselves.
#pragma once
#include <cmath>

#include "engine/base/Geometry.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class RectNode;

struct Padding {
  float Left = 0, Right = 0, Top = 0, Bottom = 0;
};

// Wishes of one child, instead of what its picture or text would like. -1 = no wish.
class LayoutElement : public Component {
 public:
  Vec2 Minimum{-1}, Preferred{-1};
  Vec2 Flexible{0};  // its share of the room that is left over
  bool IsIgnored = false;

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnDestroy() override;
};

class LayoutGroup : public Component {
 public:
  Padding Around;
  Vec2 Spacing{0};
  Vec2 Alignment{0, 1};  // where the children stand in a larger rectangle: 0 = left and bottom, 1 = right and top
  bool FitsWidth = false, FitsHeight = false;  // takes the size that the children need
  float MostHeight = INFINITY;                 // limit for FitsHeight; flexible children shrink to fit
  // A layout that fits its height never shrinks while it is shown, and grows downwards: its content stays in place.
  bool KeepsHeight = false;

  virtual void Arrange(RectNode& node) = 0;
  virtual Vec2 PreferredSize(RectNode& node, float width) = 0;
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnEnable() override { _firstHeight = _keptHeight = 0; }
  void OnDestroy() override;

 private:
  friend struct UiAccess;
  float _firstHeight = 0, _keptHeight = 0;  // heights since it is shown; 0: not laid out yet
};

// Places children one below the other, from the top, or one beside the other, from the left.
class LinearLayout : public LayoutGroup {
 public:
  explicit LinearLayout(bool isVertical) : _isVertical(isVertical) {}
  bool StretchesChildren = true;  // across; else each keeps its size

  void Arrange(RectNode& node) override;
  Vec2 PreferredSize(RectNode& node, float width) override;
  bool SetField(std::string_view name, std::string_view value) override;

 private:
  bool _isVertical;
};
class VerticalLayout : public LinearLayout {
 public:
  VerticalLayout() : LinearLayout(true) {}
};
class HorizontalLayout : public LinearLayout {
 public:
  HorizontalLayout() : LinearLayout(false) {}
};

class GridLayout : public LayoutGroup {
 public:
  Vec2 CellSize{100};
  int FixedColumns = 0;  // 0 = as many as fit

  int Columns(float width) const;
  void Arrange(RectNode& node) override;
  Vec2 PreferredSize(RectNode& node, float width) override;
  bool SetField(std::string_view name, std::string_view value) override;
};

}  // namespace Qel::Engine
