#include "ui/menu/MenuWorlds.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Application.h"
#include "engine/frame/Calendar.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldEntry.h"
#include "render/objects/MaskMaterial.h"
#include "render/objects/WorldObjects.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo::MenuWorlds {

namespace {

// The blocker that went up for it must not stay.
void Try(IServiceLocator& container, UIElement fault, const std::function<void()>& run) {
  try {
    run();
  } catch (const std::exception& failure) {
    Core::DebugQel::LogException(failure);
    container.LoadingScreen()->DropSteps({LoadingScreenType::Blocker});
    UIManager::Instance().ShowNotice(fault);
  }
}

// One in a frame: a list that opens gets a dozen at the same time.
Engine::Routine ShowInTurn(Engine::Bitmap picture, std::function<void(Engine::TexturePtr)> done) {
  static uint64_t lastFrame = 0;
  while (lastFrame == Engine::Time::Frame()) co_await Engine::NextFrame();
  lastFrame = Engine::Time::Frame();
  done(Engine::Texture::Create(picture, {.Magnify = Engine::Filter::Linear}));
}

}  // namespace

void EnterSaved(IServiceLocator& container, const GameData& listed) {
  Try(container, UIElement::WorldNotOpened,
      [&] { WorldEntry::Enter(container, WorldEntry::ReadSaved(container, listed)); });
}

void EnterNew(IServiceLocator& container, WorldHelper::NewWorld wish, Analytics::CreateWorldSource source) {
  if (container.IsSwitching()) return;
  Try(container, UIElement::WorldNotSaved, [&] {
    const std::shared_ptr<GameData> world = WorldEntry::MakeNew(container, std::move(wish));
    WorldEntry::Enter(container, world);
    container.AnalyticsReporter()->SendWorldCreated(*world, source);
  });
}

void AskToDelete(IServiceLocator& container, const GameData& world, std::function<void()> run,
                 std::function<void()> stay) {
  const ILocalizationController& texts = *container.LocalizationController();
  std::string name = Engine::ToUpperCase(PureWorldNameHelper::GetPureWorldName(world.WorldData));
  std::erase(name, '<');  // the question is a text with markup
  TwoButtonPanelOptions question;
  for (const char letter : texts.GetDescription(UIElement::DeleteTextWorld))
    letter == '%' ? question.MessageText += name : question.MessageText += letter;
  question.OkButtonText = texts.GetDescription(UIElement::YesButton);
  question.OkButtonStyle = DialogButtonStyleType::Alert;
  question.OkButtonAction = [run = std::move(run)] {
    UIManager::Instance().CloseIfActive(PanelType::DialogPanel);
    run();
  };
  question.CancelButtonText = texts.GetDescription(UIElement::CancelButton);
  question.CancelButtonAction = std::move(stay);
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(question));
}

void Delete(IServiceLocator& container, const GameData& world, std::function<void()> done) {
  container.AnalyticsReporter()->SendWorldDeleted(world);  // while its size is known
  auto deleted = [&container, done = std::move(done)](bool isGone) {
    container.DataCache()->Invalidate();
    container.LoadingScreen()->DropSteps({LoadingScreenType::Blocker, LoadingScreenType::DeleteFile});
    if (!isGone) return UIManager::Instance().ShowNotice(UIElement::WorldNotDeleted);
    done();
  };
  WorldHelper::DeleteData(world.WorldData.WorldId, Core::ThreadProcessor::Instance(), container.LoadingScreen(),
                          container.LocalizationController()->GetDescription(UIElement::Deleting), std::move(deleted));
}

std::string WhenPlayed(int64_t localTicks) {
  using namespace std::chrono;
  const auto time = floor<minutes>(Engine::Time::FromTicks(localTicks));
  const sys_days day = floor<days>(time);
  const year_month_day date(day);
  const hh_mm_ss clock(time - day);
  return FillText("{0}-{1:D2}-{2:D2} {3:D2}:{4:D2}", {int(date.year()), unsigned(date.month()), unsigned(date.day()),
                                                      clock.hours().count(), clock.minutes().count()});
}

void ShapePictures(const Engine::ObjectRef& card) {
  const Engine::SpritePtr shape = Engine::Resources::Load<Engine::Sprite>("Ui/PictureShape");
  Engine::Ref<Engine::Image> placeholder;
  Engine::Ref<Engine::RawImage> picture;
  Engine::Bind(card, "Placeholder", placeholder);
  Engine::Bind(card, "Picture", picture);
  if (!shape) return;
  WorldObjects& objects = *IServiceLocator::Instance->WorldObjects();
  const Engine::Vec2 size = picture->Node().Size();
  placeholder->SetMaterial(CreateMaskMaterial(objects, *shape, size, placeholder->Picture().get()));
  picture->SetMaterial(CreateMaskMaterial(objects, *shape, size, nullptr, picture.Get()));
}

int PictureWidth(const Engine::ObjectRef& card) {
  const Engine::Ref<Engine::RectNode> node = Engine::FindPart(card, "Picture")->Find<Engine::RectNode>();
  return int(std::ceil(node->Size().x * Engine::Ui::ScaleFactor()));
}

Core::JobRef LoadPicture(int worldId, int width, std::function<void(Engine::TexturePtr)> done) {
  auto read = [worldId, wanted = width]() -> Engine::Bitmap {
    for (const std::string_view name : PathHelper::IconsNames) {
      const auto file = PathHelper::WorldExtraFilePath(name, worldId, PathHelper::PathType::Screenshot);
      const auto bytes = Engine::Files::Exists(file) ? Engine::Files::Read(file) : std::nullopt;
      const auto picture = bytes ? Engine::Bitmap::Decode(*bytes) : std::nullopt;
      if (!picture) continue;
      const int width = std::min(wanted, picture->Width());
      return picture->Resize(width, std::max(picture->Height() * width / picture->Width(), 1));
    }
    return {};
  };
  auto show = [done = std::move(done)](Engine::Bitmap picture) {
    if (picture.IsEmpty()) return done(nullptr);
    Engine::Application::Current().Routines().Start(ShowInTurn(std::move(picture), done));
  };
  return Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, std::move(read), std::move(show));
}

Core::JobRef LoadPicture(IServiceLocator& container, const GameData& world, SharedWorldSortType category, int width,
                         std::function<void(Engine::TexturePtr)> done) {
  const bool isHere = category == SharedWorldSortType::None || category == SharedWorldSortType::MyDownloads ||
                      category == SharedWorldSortType::Upload;
  PregeneratedWorldsController* catalogue = isHere ? nullptr : container.Network()->PregeneratedWorlds();
  return catalogue ? catalogue->GetIconTexture(world, width, std::move(done))
                   : LoadPicture(world.WorldData.WorldId, width, std::move(done));
}

}  // namespace Qel::Quarvo::MenuWorlds
