// Draws the scene as seen from its object: looking along Forward(), y up. Fields may be changed at any time.
#pragma once
#include <cstdint>

#include "engine/base/Color.h"
#include "engine/base/Event.h"
#include "engine/base/Geometry.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

enum class ClearMode : uint8_t { Color, DepthOnly, Nothing };  // Color clears depth too

class Camera : public Component {
 public:
  int Order = 0;  // cameras with a lower one draw first
  uint32_t LayerMask = 0xFFFFFFFF;
  ClearMode Clear = ClearMode::Color;
  Color Background{0.2f, 0.3f, 0.5f};
  float FieldOfView = 60;  // vertical, in degrees
  float Near = 0.05f, Far = 1000;
  bool Orthographic = false;
  float OrthographicSize = 5;  // half the height, in blocks
  Rect Viewport{0, 0, 1, 1};   // part of the picture, 0..1
  RenderTargetPtr Target;      // none = screen
  // Drawn over the whole Target when all else is. Its shader reads how near things are: see Edges.glsl.
  MaterialPtr Overlay;

  void Render();  // once, now, also when disabled

  // Screen points are pixels of the target from the bottom left, viewport points 0..1 within the viewport.
  Ray ScreenRay(Vec2 pixel) const;
  Ray ViewportRay(Vec2 point) const;
  Vec3 WorldToScreen(Vec3 world) const;    // z = distance in front, negative behind
  Vec3 ViewportToWorld(Vec3 point) const;  // z = distance in front
  bool Sees(const Bounds& bounds) const;

  // From camera-relative world axes (position subtracted) to clip space; up is up in either target.
  Mat4 Projection() const;
  Mat4 View() const;       // without the position
  Rect PixelRect() const;  // of the viewport

  static void DrawAll();                       // the enabled ones, by order
  static inline Event<const Camera&> Drawing;  // raised before each camera draws: the sky moves around its eye
  static inline bool DrawsToScreen = true;     // off: an opaque screen covers the scene; cameras with a target go on
  static Ref<Camera> Main();                   // the enabled one of the lowest order that draws to the screen

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  void PaintOverlay(Vec2 pixels);
};

}  // namespace Qel::Engine
