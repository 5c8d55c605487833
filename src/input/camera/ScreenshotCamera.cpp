/*
 * Renders the world once more through a camera into a target of its own, reads the pixels back and
 * has a worker write them as JPEG. Automatic pictures are written at once; one taken by hand stays
 * in _kept, and from the request until Disable(true) _manual turns away the automatic calls. Every
 * picture goes through Grab, which borrows the camera and puts it back, and every file through
 * Write. An empty bitmap stands for failure all the way, and nothing is written for it.
 */
#include "input/camera/ScreenshotCamera.h"

#include <algorithm>
#include <cmath>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/frame/Application.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Fog.h"
#include "engine/gfx/Globals.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/scene/TextureScale.h"
#include "helpers/values/Constants.h"
#include "helpers/values/ShaderProperties.h"
#include "input/camera/CamType.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/environment/EnvironmentManager.h"

namespace Qel::Quarvo {

namespace {

constexpr int WIDEST = 640;
constexpr int TO_DAY = 4;  // frames until the light has followed
constexpr const char* ICON = "icon.jpg";
// LayerMask has one bit for each layer, at the number of its LayerType; Grab clears these.
constexpr uint32_t UNSEEN = 1u << int(LayerType::Player) | 1u << int(LayerType::Hand) | 1u << int(LayerType::Cursor) |
                            1u << int(LayerType::SignalSmokeCollider);

// Writes a picture whole or not at all; quitting waits for it. `done` is called in any case, on the main thread.
void Write(Engine::Bitmap picture, PathHelper::Path file, bool scales, const std::function<void()>& done = {}) {
  if (picture.IsEmpty()) {
    if (done) done();
    return;
  }
  // Shared by the copies of the task, so the application is held until the last of them is gone.
  auto hold = std::make_shared<Engine::Hold>(Engine::Application::Current().KeepAlive("a picture of the world"));
  // Captures by value, because the worker may start after Write has returned.
  auto work = [picture = std::move(picture), file = std::move(file), scales, hold, done] {
    // JPEG has no alpha channel.
    const Engine::Bitmap solid = picture.WithChannels(3);
    const Engine::Bitmap whole = scales ? TextureScale::Bilinear(solid, Constants::WorldScreenshotWidth,
                                                                 Constants::WorldScreenshotHeight, {}, true)
                                        : solid;
    // Without the folder no write is tried. Either failure is only logged, and `done` still
    // follows.
    if (!Engine::Files::CreateFolder(file.parent_path()) || !Engine::Files::Write(file, whole.EncodeJpeg(100)))
      Core::DebugQel::LogError("The picture " + file.string() + " cannot be written");
    if (done) Core::ScheduleToMainThread(done);
  };
  // With `done` somebody waits for the file, so it goes before the others.
  Core::ThreadProcessor::Instance().AddTask(std::move(work), done ? Core::Priority::High : Core::Priority::Low);
}

// Nearer fog while a picture is taken: that frame draws the world twice, and small pictures do not need far land.
class NearerFog {
 public:
  // Fog from 100 to 200 becomes 80 to 160. Without a player or without fog nothing is changed.
  explicit NearerFog(IServiceLocator& container) {
    constexpr float SHARE = 0.8f;
    if (IClientPlayerController* player = LocalPlayer(container)) _environment = player->EnvironmentManager();
    if (const std::optional<Engine::Fog::Range> fog = Engine::Fog::Current(); fog && _environment)
      Engine::Fog::Set(true, _environment->FogController.FogColor(), fog->Start * SHARE, fog->End * SHARE);
  }
  // The FogController sets the distance again; the old numbers are not stored here.
  ~NearerFog() {
    if (_environment) _environment->FogController.UpdateFogDistance();
  }
  NearerFog(const NearerFog&) = delete;

 private:
  EnvironmentManager* _environment = nullptr;
};

}  // namespace

// A screen 500 wide gives 450 x 281; from about 711 on it stays at 640 x 400.
ScreenshotCamera::ScreenshotData ScreenshotCamera::GetResolution() {
  ScreenshotData data;
  data.Width = std::min(int(std::nearbyint(float(Engine::Screen::Size().Width) * 0.9f)), WIDEST);
  data.Height = int(std::nearbyint(float(data.Width) / 1.6f));
  return data;
}

Engine::Bitmap ScreenshotCamera::Grab(int width, int height, Engine::Camera* camera) {
  const Engine::Ref<Engine::Camera> own = Object().Find<Engine::Camera>();
  if (!camera) camera = own.Get();
  if (!camera || width <= 0 || height <= 0) return {};
  struct Restored {  // resets the camera at the end, also after an exception
    Engine::Camera& Camera;
    // Has to stay the first member: the two below are read through it, in order of declaration,
    // when `restored` is made.
    Engine::RenderTargetPtr Target = Camera.Target;
    uint32_t Layers = Camera.LayerMask;
    ~Restored() { Camera.Target = Target, Camera.LayerMask = Layers; }
  } restored{*camera};
  // Must live until Render is through. It goes before `restored` does, and the result has been
  // read by then, so the target may be dropped.
  const NearerFog fog(_container);
  try {
    Engine::Globals::Set(Constants::IlluminateBlockLightPropId, 0.0f);  // no light from the hand
    camera->Target = Engine::RenderTarget::Create(width, height);
    camera->LayerMask &= ~UNSEEN;
    camera->Render();
    return camera->Target->Read();
  } catch (const std::exception& failure) {
    Core::DebugQel::LogError(std::string("Screenshot grab failed:\n") + failure.what());
    return {};
  }
}

// The callback comes before the file is finished and gets the picture as grabbed, not scaled. It
// may be empty.
void ScreenshotCamera::TakeAutoScreenshot(const Done& onComplete) {
  if (_manual) return;
  ScreenshotData data = GetResolution();
  data.Texture = Grab(data.Width, data.Height);
  Write(data.Texture, PathHelper::WorldExtraFilePath(ICON, -1, PathHelper::PathType::Screenshot), true);
  if (onComplete) onComplete(data);
}

ScreenshotCamera::ScreeshotDataHandler ScreenshotCamera::TakeManualScreenshot(bool enableDay) {
  using Handler = Core::DataHandler<ScreenshotData>;
  _manual = true;
  if (_kept.HasTexture()) return std::make_shared<Handler>(std::make_shared<ScreenshotData>(_kept));
  const bool isDayOn = _kept.EnableDay;  // a picture that is being taken may need daylight
  _kept = GetResolution();
  // Daylight asked for once stays noted, or Disable would not switch it off after a second call
  // without it.
  _kept.EnableDay = enableDay || isDayOn;
  _kept.Manual = true;
  auto handler = std::make_shared<Handler>();
  StartRoutine(TakeManually(handler));
  return handler;
}

// Two calls in a row run two of these, each with its own handler; whichever comes later finds the
// texture and hands out the same picture. _kept is read again after the wait: if Disable came
// meanwhile, the sizes are 0 and Grab gives nothing.
Engine::Routine ScreenshotCamera::TakeManually(ScreeshotDataHandler handler) {
  DayNightTimeManager* clock = _container.DayNightTime();
  if (_kept.EnableDay && clock) {
    clock->ChangeAlwaysDayTmp(true);
    co_await Engine::Frames(TO_DAY);
  }
  if (!_kept.HasTexture()) _kept.Texture = Grab(_kept.Width, _kept.Height).WithChannels(3);
  handler->Start(std::make_shared<ScreenshotData>(_kept));
}

void ScreenshotCamera::SaveScreenshotWorld(bool manual) {
  if (_manual && !manual) return;
  // The kept picture has the size from GetResolution, so it has to be scaled.
  Write(_kept.HasTexture() ? _kept.Texture : Grab(Constants::WorldScreenshotWidth, Constants::WorldScreenshotHeight),
        PathHelper::WorldExtraFilePath(ICON, -1, PathHelper::PathType::Screenshot), true);
}

void ScreenshotCamera::SaveScreenshotBlueprint(const std::string& blueprint, Engine::Camera& camera,
                                               const std::function<void()>& done) {
  // Taken at its final size through the camera passed in, hence not scaled. If Grab fails, Write
  // still calls `done`.
  Write(Grab(Constants::WorldScreenshotWidth, Constants::WorldScreenshotHeight, &camera),
        PathHelper::BlueprintExtraFilePath(ICON, blueprint, PathHelper::PathType::Screenshot), false, done);
}

void ScreenshotCamera::Disable(bool manual) {
  if (_manual && !manual) return;
  // Before _kept is cleared, since only its EnableDay tells that the day was switched on.
  if (DayNightTimeManager* clock = _container.DayNightTime(); clock && _kept.EnableDay)
    clock->ChangeAlwaysDayTmp(false);
  _kept = {};
  _manual = false;
}

}  // namespace Qel::Quarvo
