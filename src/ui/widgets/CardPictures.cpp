/*
 * Loads pictures for cards and cuts them to a rounded shape. LoadPicture decodes and shrinks on a
 * worker, then passes the bitmap to a coroutine that uploads it in a frame of its own. The shaping
 * functions give the placeholder and the picture mask materials for the size that SizeOf works out
 * from the anchors.
 */
#include "ui/widgets/CardPictures.h"

#include <algorithm>
#include <cmath>

#include "core/jobs/ThreadProcessor.h"
#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "render/objects/MaskMaterial.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

// Uploads one picture in a frame: a list that opens gets a dozen at the same time.
Engine::Routine ShowInTurn(Engine::Bitmap picture, std::function<void(Engine::TexturePtr)> done) {
  // All loads share this number: of three that wait, the first to resume takes the frame, and the
  // other two try again in the next.
  static uint64_t lastFrame = 0;
  while (lastFrame == Engine::Time::Frame()) co_await Engine::NextFrame();
  lastFrame = Engine::Time::Frame();
  done(Engine::Texture::Create(picture, {.Magnify = Engine::Filter::Linear}));
}

// Its size, also before it is laid out.
Engine::Vec2 SizeOf(const Engine::RectNode& node) {
  // Where the anchors lie apart, Size() is added to the share of the parent between them: a parent
  // 400 wide, anchors at 0 and 1 and a size of -20 give 380. Where they coincide, or there is no
  // parent, Size() is the whole answer.
  const Engine::Vec2 between = node.AnchorMax() - node.AnchorMin();
  const Engine::ObjectRef above = node.Object().Parent();
  if (between == Engine::Vec2(0) || !above) return node.Size();
  return node.Size() + between * SizeOf(Engine::RectNode::Of(*above));
}

}  // namespace

// `seen`: the share of the picture's width that is shown, from its middle.
static void Shape(const Engine::ObjectRef& card, float seen) {
  const Engine::SpritePtr shape = Engine::Resources::Load<Engine::Sprite>("Ui/PictureShape");
  Engine::Ref<Engine::Image> placeholder;
  Engine::Ref<Engine::RawImage> picture;
  Engine::Bind(card, "Placeholder", placeholder);
  Engine::Bind(card, "Picture", picture);
  if (!shape) return;
  WorldObjects& objects = *IServiceLocator::Instance->WorldObjects();
  const Engine::Vec2 size = SizeOf(picture->Node());
  placeholder->SetMaterial(CreateMaskMaterial(objects, *shape, size, placeholder->Picture().get()));
  const Engine::TexturePtr& any = shape->Picture();  // any texture will do: the mask uses only the sprite's rectangle
  const auto width = float(any->Width());
  // With `seen` at 5/6 and a texture 600 wide, the part starts at 50 and is 500 wide, so 50 are
  // cut off on either side.
  const Engine::Sprite part("Middle", any, {width * (1 - seen) / 2, 0, width * seen, float(any->Height())});
  picture->SetMaterial(CreateMaskMaterial(objects, *shape, size, &part, picture.Get()));
}

void ShapePictures(const Engine::ObjectRef& card) { Shape(card, 1); }
void ShapeWorldPictures(const Engine::ObjectRef& card) { Shape(card, (4 / 3.0f) / (8 / 5.0f)); }

int PictureWidth(const Engine::ObjectRef& card) {
  const Engine::Ref<Engine::RectNode> node = Engine::FindPart(card, "Picture")->Find<Engine::RectNode>();
  // Rounded up, so that the picture is not asked for narrower than its node: 100.2 becomes 101.
  return int(std::ceil(SizeOf(*node).x * Engine::Ui::ScaleFactor()));
}

Core::JobRef LoadPicture(std::vector<std::filesystem::path> files, int width,
                         std::function<void(Engine::TexturePtr)> done) {
  auto read = [files = std::move(files), wanted = width]() -> Engine::Bitmap {
    for (const std::filesystem::path& file : files) {
      const auto bytes = Engine::Files::Exists(file) ? Engine::Files::Read(file) : std::nullopt;
      const auto picture = bytes ? Engine::Bitmap::Decode(*bytes) : std::nullopt;
      if (!picture) continue;
      // A picture is made smaller but never wider: 400 by 300 becomes 200 by 150 when 200 are
      // wanted, and stays as it is when 1000 are. The lower bound of 1 keeps a flat one alive:
      // 1000 by 2 at a width of 100 would get the height 0.
      const int width = std::min(wanted, picture->Width());
      return picture->Resize(width, std::max(picture->Height() * width / picture->Width(), 1));
    }
    return {};
  };
  auto show = [done = std::move(done)](Engine::Bitmap picture) {
    if (picture.IsEmpty()) return done(nullptr);
    // `done` may run some frames after the job has delivered its result, so the receiver has to
    // check that it still wants the picture, as CardBanner does.
    Engine::Application::Current().Routines().Start(ShowInTurn(std::move(picture), done));
  };
  return Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, std::move(read), std::move(show));
}

}  // namespace Qel::Quarvo
