// Tells the story of the comics in any scene, on an object like the screen's: no screen opens, and nothing is kept
// about it. It destroys its object at the end. The menu has ComicsPanel instead. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "ui/menu/ComicsStory.h"

namespace Qel::Quarvo {

class ComicsController final : public Engine::Component {
 public:
  Engine::Event<> ComicsWatched, ComicsSkiped;  // one of them, once

 protected:
  void OnCreate() override;
  void OnStart() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  void End(Engine::Event<>& how);

  ComicsStory _story;
  std::vector<Engine::Subscription> _clicks;
  bool _isOver = false;
};

}  // namespace Qel::Quarvo
