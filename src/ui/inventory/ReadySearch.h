// A search that has the keyboard as soon as its page opens, so that the player can type at once. He has not asked for
// that: Escape closes the inventory then, as it closes the chat. Once he has clicked the search himself, Escape only
// ends his writing. Main thread.
#pragma once

#include "engine/base/Event.h"

namespace Qel::Engine {
class InputField;
}

namespace Qel::Quarvo {

class ReadySearch {
 public:
  void Focus(Engine::InputField& search);

 private:
  bool _isUnasked = false;  // the keyboard came by itself
  Engine::Subscription _presses, _ends;
};

}  // namespace Qel::Quarvo
