/*
 * Init gives the button its picture and turns its click into EmojiButtonPressed with the shortcut,
 * so that a listener learns from the event itself which emoji was chosen.
 */
#include "ui/chat/EmojiButton.h"

#include "engine/scene/SceneObject.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

void EmojiButton::Init(std::string shortcut, Engine::SpritePtr sprite) {
  Shortcut = std::move(shortcut);
  Engine::Ref<Engine::Image> face;
  Engine::Bind(Engine::ObjectRef(&Object()), "Face", face);
  face->SetPicture(std::move(sprite));
  _clicked = Object().Find<Engine::Button>()->Clicked.Subscribe([this] { EmojiButtonPressed.Raise(Shortcut); });
}

}  // namespace Qel::Quarvo
