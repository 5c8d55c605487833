// What the sources of this folder share. Nobody else includes it.
#pragma once
#include <cmath>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/gfx/Painter.h"
#include "engine/input/PressMoment.h"
#include "engine/text/TextLayout.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "engine/ui/UiSystem.h"
#include "engine/ui/Visual.h"

namespace Qel::Engine {

class BlurredPicture;
class InputField;
class Mask;
class RecyclingGrid;

// Whether a mouse that went down has moved so little that it clicks: slow hands slip. More is a drag.
bool IsStillClick(Vec2 way);

struct UiSystem::State {
  enum class Means : uint8_t { Tap, Aside, Key };  // Tap: also a click; Aside: with the right button
  static constexpr int KEY = -1, ASIDE = -2;       // in place of the number of a finger

  void LayOut();
  int Prepare();  // fills the batches, and tells how many there are
  void Paint();

  // --- Presses.cpp
  void Listen();
  void Point();  // finds what the pointer rests on
  bool HasOtherCome(Vec2 pixel, const Ref<Control>& control) const;
  bool IsTooEarly(Vec2 pixel, const Ref<Control>& control) const;
  void NotePress(Means by, std::optional<int> finger, Vec2 pixel, const Ref<Control>& control);
  void PutOff(int finger, const Ref<Control>& control);
  void OnDown(int finger, Vec2 pixel);
  void OnUp(int finger, Vec2 pixel, float seconds);
  void OnDragBegin(int finger, Vec2 pixel, Vec2 start);
  void OnDragMove(int finger, Vec2 pixel, Vec2 delta);
  void OnDragEnd(int finger, Vec2 pixel);
  void OfferDrag(int finger, Vec2 pixel);
  void OnScroll(Vec2 pixel, Vec2 notches, bool& isTaken);
  void OnPressedAside(Vec2 pixel);
  void OnReleasedAside() { EndTap(ASIDE); }
  void PressAside(std::optional<int> finger, const Ref<Control>& control, Vec2 pixel);
  void EndTap(int finger);

  struct Press {
    Ref<Control> Pressed, Dragger;
    Vec2 Start{0}, Waiting{0};  // Waiting: how far it was dragged before anybody took the drag
    bool HasLeft = false, IsDragTaken = false, IsUp = false;
    bool IsStill = true;  // it has not been farther from its start than a click may slip

    Ref<Control> Below(Vec2 pixel) const;  // the control that the finger presses there
  };

  struct Tap {
    Means By = Means::Tap;
    std::optional<int> Finger;  // that is still down, or one that has followed too early
    Vec2 Place{0};
    PressMoment At;
    ObjectRef Front;          // then
    bool IsOnScreen = false;  // and not in the world
    bool IsWayOut = false;
    Ref<Control> Pressed;
    Ref<RecyclingGrid> List;  // that it is a cell of
    int Count = 0;            // of the quick presses that end with it
  };

  std::vector<Canvas*> Canvases;  // active ones, the newest last
  bool IsLayingOut = false;       // true only in the layout of a frame, not in RebuildNow
  std::map<int, Press> Presses;   // by finger
  ObjectRef Front;
  bool IsPlaying = false;  // on the front screen
  Tap LastTap;
  std::optional<int> EarlyFinger;  // that has come down last, and too early
  Ref<InputField> Focused;
  Ref<Control> Pointed;
  ITextSource* Texts = nullptr;
  uint32_t TextVersion = 1;
  std::map<std::string, std::string> Missing;  // missing names by template
  std::vector<Canvas*> Layers;                 // a member only to reuse its memory
  std::vector<ScreenBatch> Batches;
  MaterialPtr Look;
  Subscription Frames;
};

// Turns rectangles of screen objects into triangles; neighbours of one texture go together.
class UiPainter {
 public:
  static constexpr float SHIMMER = 2;  // added to the vertical texture coordinate: tells the shader to draw the glint

  explicit UiPainter(UiSystem::State& state) : _state(state), _look(state.Look), _unit(Ui::ScaleFactor()) {}

  void Begin(const RectNode& node, float alpha, const std::optional<Rect>& clip);
  MaterialPtr SetLook(MaterialPtr look);  // instead of the usual one of screens; gives back the one before
  void Blur(const std::shared_ptr<BlurredPicture>& picture);  // takes what has been painted so far

  float Unit() const { return _unit; }  // pixels of one unit
  // `place` in units around the pivot. Without a texture: plain colour.
  void Quad(const Rect& place, const Rect& uv, Rgba8 tint, const TexturePtr& texture, const MaterialPtr& material = {});
  // Three by three, with common corners: those of `place` and of the picture at `uv` at the given shares of each.
  void NineParts(const Rect& place, const float (&x)[4], const float (&y)[4], const Rect& uv, const float (&u)[4],
                 const float (&v)[4], Rgba8 tint, const TexturePtr& texture, const MaterialPtr& material);
  void Text(const TextLayout& layout, const Rect& box);

  int Count() const { return _count; }

 private:
  Vec2 ToPixels(Vec2 local) const {  // rounded to whole pixels unless the object is turned
    const Vec2 pixel = _origin + _right * local.x + _up * local.y;
    return _isUpright ? Vec2(std::round(pixel.x), std::round(pixel.y)) : pixel;
  }
  Rgba8 Faded(Rgba8 tint) const { return {tint.R, tint.G, tint.B, static_cast<uint8_t>(tint.A * _alpha + 0.5f)}; }
  ScreenBatch& Batch(const TexturePtr& picture, const MaterialPtr& material, int& sheet);
  ScreenBatch& NewBatch();
  void Add(ScreenBatch& batch, const Vec2 (&corners)[4], const Rect& uv, Rgba8 tint, int sheet);

  UiSystem::State& _state;
  MaterialPtr _look;
  float _unit;
  Vec2 _origin{0}, _right{1, 0}, _up{0, 1};
  float _alpha = 1;
  bool _isUpright = true;
  std::optional<Rect> _clip;
  int _count = 0;
};

struct UiAccess {
  static UiSystem::State& State();

  static const std::vector<Canvas*>& Layers();  // in drawing order; until the next call
  static bool IsLayer(const Canvas& canvas);
  static void LayOutCanvas(Canvas& canvas);
  static void Place(RectNode& node, const Rect& parent);
  static float FitHeight(RectNode& node, const Rect& parent, Vec2 between);  // returns how far the node must move down
  static void PlaceInside(RectNode& node);
  static void PaintTree(UiPainter& painter, const SceneObject& object, float alpha, std::optional<Rect> clip,
                        bool isTop);
  static const RectNode* Hit(const SceneObject& object, Vec2 pixel, bool isTop);
  static const RectNode* Hit(Vec2 pixel);

  static std::vector<Visual*>& Visuals(RectNode& node) { return node._visuals; }
  static LayoutGroup*& Group(RectNode& node) { return node._group; }
  static LayoutElement*& Element(RectNode& node) { return node._element; }
  static void SetClips(RectNode& node, bool on) { node._clips = on; }
  static void SetMask(RectNode& node, Mask* mask) { node._mask = mask; }
  static void SetShift(RectNode& node, Vec2 shift) { node._shift = shift; }
  static Vec2 PreferredSize(RectNode& node, float width);

  static bool TakeSkip(Control& control) { return std::exchange(control._skipsClick, false); }
  static void SetRepeat(Control& control, int count) { control._repeat = count; }
  static void Press(Control& c, int finger, Vec2 pixel) { c.OnPress(finger, pixel), c.Down.Raise(finger, pixel); }
  static void Release(Control& c, int finger, Vec2 pixel) { c.OnRelease(finger, pixel), c.Up.Raise(finger, pixel); }
  static void Click(Control& c) {
    const Ref<Control> clicked(&c);
    Ui::Clicked.Raise(c);
    if (clicked) c.OnClick();
  }
  static void UpdateLate(Control& c) { c.OnLateUpdate(); }
  static bool TakesDrags(const Control& c, Vec2 way) { return c.TakesDrags(way); }
  static void Exit(const Ref<Control>& c) {
    c->OnExit();
    if (c) c->Exited.Raise();
  }
  static void DragBegin(Control& c, int finger, Vec2 pixel) { c.OnDragBegin(finger, pixel); }
  static void Drag(Control& c, int finger, Vec2 pixel, Vec2 delta) { c.OnDrag(finger, pixel, delta); }
  static void DragEnd(Control& c, int finger, Vec2 pixel) { c.OnDragEnd(finger, pixel); }
  static bool Scroll(Control& c, Vec2 notches) { return c.OnScroll(notches); }
};

void RegisterWidgets();

}  // namespace Qel::Engine
