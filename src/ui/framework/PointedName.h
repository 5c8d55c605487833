// Tells what the player points at: after a moment the name of that control or item stands above the quick slots, for as
// long as the pointer or the mark for keys rests there. Main thread.
#pragma once

#include <string>

#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
class Control;
}

namespace Qel::Quarvo {

class PointedName {
 public:
  void Update(const Engine::Ref<Engine::Control>& marked);  // every frame; none: no mark is seen

 private:
  void Forget();  // also takes its banner away

  Engine::Ref<Engine::Control> _control;
  double _since = 0, _shownAt = 0;  // s
  std::string _shown;
};

}  // namespace Qel::Quarvo
