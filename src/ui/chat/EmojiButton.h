// An emoji that a press adds to the message. On a Button. Main thread.
#pragma once

#include <string>

#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class EmojiButton final : public Engine::Component {
 public:
  std::string Shortcut;
  Engine::Event<const std::string&> EmojiButtonPressed;

  void Init(std::string shortcut, Engine::SpritePtr sprite);

 private:
  Engine::Subscription _clicked;
};

}  // namespace Qel::Quarvo
