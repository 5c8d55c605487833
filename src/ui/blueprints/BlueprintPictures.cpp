/*
 * Finds a picture for a plan by trying one source after another. Load asks the catalogue for a
 * plan of others, or else looks for a screenshot file; failing that, the blocks are drawn, read
 * from the device first if the plan came without them. Drawings are kept in the Album by plan id,
 * and DrawInTurn spreads the waiting requests over different frames.
 */
#include "ui/blueprints/BlueprintPictures.h"

#include <unordered_map>

#include "blueprints/camera/BlueprintPreviewController.h"
#include "blueprints/files/BlueprintHelper.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/scene/SceneObject.h"
#include "helpers/paths/PathHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/PregeneratedBlueprintsController.h"
#include "ui/widgets/CardPictures.h"

namespace Qel::Quarvo::BlueprintPictures {

namespace {

using Done = std::function<void(Engine::TexturePtr)>;

// A width of 200 gives int(150.27), a height of 150.
constexpr float SHAPE = 278.0f / 370;  // height to width, as on the banners

// Pictures that were drawn, by the ids of their plans. The album goes with the scene.
struct Album : Engine::Component {
  std::unordered_map<std::string, Engine::TexturePtr> Pictures;

  static Album& Get() {
    // The reference is null again once the album is destroyed, and the next call makes a new one
    // with its own stage.
    static Engine::Ref<Album> album;
    if (!album) album = BlueprintPreviewController::Make()->Object().Add<Album>();
    return *album;
  }
  BlueprintPreviewController& Stage() const { return *Object().Find<BlueprintPreviewController>(); }
};

Engine::Routine DrawInTurn(BlueprintPtr plan, int width, Done done) {
  // Shared by all the routines waiting here. Of three asked for in frame 10, with nothing drawn in
  // it yet, one goes on in 10, one in 11 and one in 12.
  static uint64_t lastFrame = 0;
  while (lastFrame == Engine::Time::Frame()) co_await Engine::NextFrame();
  lastFrame = Engine::Time::Frame();
  Album& album = Album::Get();
  Engine::TexturePtr& picture = album.Pictures[plan->Uid()];
  // Looked at again, since an earlier routine may have drawn the same plan while this one waited.
  if (!picture) picture = album.Stage().Draw(*plan, width, int(float(width) * SHAPE))->Picture();
  done(picture);
}

void Draw(const BlueprintPtr& plan, int width, Done done) {
  const auto& known = Album::Get().Pictures;
  if (const auto picture = known.find(plan->Uid()); picture != known.end()) return done(picture->second);
  Engine::Application::Current().Routines().Start(DrawInTurn(plan, width, std::move(done)));
}

std::vector<std::filesystem::path> FilesOf(const Blueprint& plan) {
  std::vector<std::filesystem::path> files;
  for (const std::string_view name : PathHelper::IconsNames)
    files.push_back(PathHelper::BlueprintExtraFilePath(name, plan.Uid(), PathHelper::PathType::Screenshot));
  return files;
}

}  // namespace

Core::JobRef Load(IServiceLocator& container, const BlueprintPtr& plan, int width, Done done) {
  PregeneratedBlueprintsController* catalogue = container.Network()->PregeneratedBlueprints();
  // With a catalogue at hand its answer is final: neither files nor a drawing are tried.
  if (!plan->IsUser() && catalogue) return catalogue->GetIconTexture(*plan, width, std::move(done));
  return LoadPicture(FilesOf(*plan), width, [plan, width, done = std::move(done)](const Engine::TexturePtr& picture) {
    if (picture) return done(picture);
    if (!plan->Items.empty()) return Draw(plan, width, done);
    // Reading the file is left to a job; if that finds no plan either, the answer is null.
    Core::ThreadProcessor::Instance().Compute(
        Core::WorkClass::Near, [id = plan->Uid()] { return BlueprintHelper::GetLocalBlueprintById(id); },
        [width, done](const BlueprintPtr& whole) { whole ? Draw(whole, width, done) : done(nullptr); });
  });
}

}  // namespace Qel::Quarvo::BlueprintPictures
