/*
 * Starts the graphics layers, hooks drawing and sweeping into the frame loop, and takes everything
 * down again at the end. Draw renders the cameras and then raises Overlay on top of them; Sweep
 * removes the entries that were meant for one frame.
 */
#include "engine/gfx/Graphics.h"

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/frame/FrameLoop.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DrawQueue.h"
#include "engine/gfx/Internal.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/Painter.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"

namespace Qel::Engine {

Event<> Graphics::Overlay;

Graphics::Graphics(FrameLoop& frames, IGraphicsContext* context) {
  if (context) {
    Gl::Start();
    Gl::StartPages();
    StartPainter();
    Log::Info("Graphics: " + Gl::Describe());
  }
  RegisterGraphicsAssets();
  _hooks = {frames.AddHook(Step::Draw, Delegate<>::Bind<&Graphics::Draw>(this)),
            frames.AddHook(Step::Sweep, Delegate<>::Bind<&Graphics::Sweep>(this))};
}

Graphics::~Graphics() {
  // Static, so its subscribers would otherwise outlast this object.
  Overlay.Clear();
  Sweep();
  // The queue itself is not destroyed, so its entries must let go of their meshes and materials
  // here, while the context still exists.
  drawQueue.Clear();
  Resources::Clear();  // textures and meshes go before the graphics context does
  ClearGlobals();
  sceneFog = {};
  StopPainter();
  Gl::StopPages();
  Gl::Stop();
}

Gl::DrawFigures Graphics::LastFrame() { return Gl::LastFrame(); }

void Graphics::Draw() {
  Camera::DrawAll();
  // Cameras may have left another target bound; 0 is the window's own framebuffer.
  Gl::BindTarget(0);
  PixelSize size = Screen::Size();
  Gl::SetViewport(0, 0, size.Width, size.Height);
  Overlay.Raise();
  Gl::ReportErrors("drawing a frame");
}

void Graphics::Sweep() {
  for (DrawRef entry : drawnOnce) drawQueue.Remove(entry);
  drawnOnce.clear();
  Gl::NextPageFrame();  // also in frames that draw nothing: meshes come and go in them, too
}

}  // namespace Qel::Engine
