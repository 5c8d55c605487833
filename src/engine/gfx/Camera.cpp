/*
 * Draws the scene once for each enabled camera and converts between points of the picture and of
 * the world. DrawAll sorts the cameras and calls Render, which lets listeners and followers move
 * first, then sets up the target, paints the scene and lastly lays the overlay on it. The view
 * matrix only turns: the eye's position is kept apart in doubles, so that precision holds far from
 * the world's origin. Drawing and conversions share PixelRect, so both agree on the viewport's
 * shape.
 */
#include "engine/gfx/Camera.h"

#include <algorithm>
#include <glm/ext/matrix_clip_space.hpp>
#include <glm/gtc/quaternion.hpp>
#include <vector>

#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/DrawQueue.h"
#include "engine/gfx/Fog.h"
#include "engine/gfx/Internal.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/Painter.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"

namespace Qel::Engine {
namespace {

std::vector<Camera*> cameras;  // enabled ones
std::vector<Camera*> drawing;  // by order; a global only to reuse its memory

const PropertyId DEPTH = Property("_Depth"), LENS = Property("_Lens");

}  // namespace

void Camera::OnEnable() { cameras.push_back(this); }
void Camera::OnDisable() { std::erase(cameras, this); }

void Camera::DrawAll() {
  // Sorting and drawing a copy leaves the list of enabled cameras in its own order, and a camera
  // that is enabled or disabled meanwhile doesn't disturb the loop. Cameras of equal order draw in
  // the order they were enabled.
  drawing = cameras;
  for (size_t i = 1; i < drawing.size(); ++i)  // insertion sort: cameras are few, and mostly in order
    for (size_t j = i; j > 0 && drawing[j]->Order < drawing[j - 1]->Order; --j) std::swap(drawing[j], drawing[j - 1]);
  for (Camera* camera : drawing)
    if (DrawsToScreen || camera->Target) camera->Render();
}

Ref<Camera> Camera::Main() {
  Camera* main = nullptr;
  // Of several with the lowest order, the one enabled first wins; main stays null if none draws to
  // the screen.
  for (Camera* camera : cameras)
    if (!camera->Target && (!main || camera->Order < main->Order)) main = camera;
  return Ref<Camera>(main);
}

Rect Camera::PixelRect() const {
  PixelSize size = Target ? PixelSize{Target->Width(), Target->Height()} : Screen::Size();
  // Edges are rounded, not sizes, so neighbours meet without gap or overlap: on 1001 pixels,
  // halves split at 500.5 both use 501 and are 501 and 500 wide. The minimum of 1 keeps the aspect
  // from dividing by zero.
  float left = std::round(Viewport.X * size.Width), bottom = std::round(Viewport.Y * size.Height);
  float right = std::round(Viewport.Max().x * size.Width), top = std::round(Viewport.Max().y * size.Height);
  return {left, bottom, std::max(right - left, 1.0f), std::max(top - bottom, 1.0f)};
}

Mat4 Camera::Projection() const {
  Rect pixels = PixelRect();
  float aspect = pixels.Width / pixels.Height;
  if (!Orthographic) return glm::perspectiveLH_NO(FieldOfView * DEGREES_TO_RADIANS, aspect, Near, Far);
  float high = OrthographicSize, wide = high * aspect;
  return glm::orthoLH_NO(-wide, wide, -high, high, Near, Far);
}

// For a unit quaternion the conjugate is the inverse: it turns world axes into those of the
// camera.
Mat4 Camera::View() const { return glm::mat4_cast(glm::conjugate(Pose().Rotation())); }

void Camera::Render() {
  // Must come before the poses are read, so that whatever listeners move is drawn where they put
  // it.
  Drawing.Raise(*this);
  BodyRenderer::FollowAll();  // bodies first: what they hold in their hands moves with them
  MeshRenderer::FollowAll();
  Rect pixels = PixelRect();
  Gl::BindTarget(Target ? TargetAccess::Framebuffer(*Target) : 0);
  Gl::SetViewport(int(pixels.X), int(pixels.Y), int(pixels.Width), int(pixels.Height));
  if (Clear != ClearMode::Nothing) Gl::Clear(Clear == ClearMode::Color, true, Background);
  Mat4 viewProjection = Projection() * View();
  ViewVolume view = ViewVolume::Of(viewProjection, Pose().WorldOrigin(), LayerMask);
  if (const std::optional<Fog::Range> fog = Fog::Current()) view.FogEnd = fog->End;
  view.FogHeightShare = sceneFog.HeightShare;
  PaintScene(view, viewProjection, pixels.Size());
  if (Target && Overlay) PaintOverlay(pixels.Size());
  if (Target) TargetAccess::Finish(*Target);
}

void Camera::PaintOverlay(Vec2 pixels) {
  const uint32_t framebuffer = TargetAccess::Framebuffer(*Target);
  const float pixel = 2 * std::tan(FieldOfView * DEGREES_TO_RADIANS / 2) / pixels.y;
  Overlay->Set(DEPTH, Target->Depth());
  // With these a shader can turn a perspective depth d of 0 to 1 into nearness: 1/distance = x - d
  // * y, which gives 1/Near at 0 and 1/Far at 1. The third value is the height of one pixel at
  // distance 1: about 0.00107 for 60 degrees and 1080 pixels.
  Overlay->Set(LENS, Vec4(1 / Near, 1 / Near - 1 / Far, pixel, 0));
  const ScreenBatch whole = WholePicture(pixels, Overlay, nullptr);
  // OpenGL leaves the result undefined when a shader samples a texture that is attached to the
  // framebuffer it draws to, so the depth is detached for this one pass and attached again after
  // it.
  Gl::SetTargetDepth(framebuffer, 0);
  PaintScreen(std::span(&whole, 1), pixels);
  Gl::SetTargetDepth(framebuffer, TextureAccess::Name(*Target->Depth()));
  Overlay->Set(DEPTH, TexturePtr());  // releases the depth texture: the camera may get another target
}

Ray Camera::ViewportRay(Vec2 point) const {
  // Two points one block apart in depth give the direction for both projections; in an
  // orthographic one they differ in depth only, so all rays are parallel. The ray starts on the
  // near plane, not at the eye.
  Vec3 near = ViewportToWorld(Vec3(point, Near)), far = ViewportToWorld(Vec3(point, Near + 1));
  return {near, Normalize(far - near)};
}

Ray Camera::ScreenRay(Vec2 pixel) const {
  Rect pixels = PixelRect();
  return ViewportRay((pixel - pixels.Min()) / pixels.Size());
}

Vec3 Camera::ViewportToWorld(Vec3 point) const {
  Rect pixels = PixelRect();
  // Half the height of the picture at that distance: 60 degrees at distance 10 give 0.577 * 10 =
  // 5.77, so y = 1 lies 5.77 above the centre.
  float high = Orthographic ? OrthographicSize : std::tan(FieldOfView * DEGREES_TO_RADIANS / 2) * point.z;
  Vec3 local((point.x * 2 - 1) * high * pixels.Width / pixels.Height, (point.y * 2 - 1) * high, point.z);
  return Vec3(Pose().WorldOrigin() + glm::dvec3(Pose().Rotation() * local));
}

Vec3 Camera::WorldToScreen(Vec3 world) const {
  Rect pixels = PixelRect();
  // Subtracted in doubles and narrowed afterwards, when the numbers are small.
  Vec3 local = glm::conjugate(Pose().Rotation()) * Vec3(glm::dvec3(world) - Pose().WorldOrigin());
  // The absolute distance keeps points behind the camera on their own side instead of mirroring
  // them; callers tell them by the negative z. The lower limit below avoids a division by zero for
  // points level with the eye.
  float high = Orthographic ? OrthographicSize : std::tan(FieldOfView * DEGREES_TO_RADIANS / 2) * std::fabs(local.z);
  high = std::max(high, 1e-6f);
  Vec2 point(local.x / (high * pixels.Width / pixels.Height), local.y / high);
  return Vec3(pixels.Min() + (point * 0.5f + 0.5f) * pixels.Size(), local.z);
}

bool Camera::Sees(const Bounds& bounds) const {
  // Builds the volume anew at each call, so for many bounds it pays to keep one. Render adds the
  // scene's fog to its volume; here none is added.
  return ViewVolume::Of(Projection() * View(), Pose().WorldOrigin(), LayerMask).Sees(bounds);
}

bool Camera::SetField(std::string_view name, std::string_view value) {
  // Giving an orthographic size also switches the projection, and no other field switches it back.
  // An unknown word for "clear" means Color.
  if (name == "order")
    Order = Fields::Whole(value);
  else if (name == "fieldOfView")
    FieldOfView = Fields::Number(value);
  else if (name == "near")
    Near = Fields::Number(value);
  else if (name == "far")
    Far = Fields::Number(value);
  else if (name == "orthographicSize")
    Orthographic = true, OrthographicSize = Fields::Number(value);
  else if (name == "clear")
    Clear = value == "depth" ? ClearMode::DepthOnly : value == "nothing" ? ClearMode::Nothing : ClearMode::Color;
  else
    return Component::SetField(name, value);
  return true;
}

}  // namespace Qel::Engine
