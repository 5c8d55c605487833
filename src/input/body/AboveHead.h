// What stands above the body of a player elsewhere: his name, and what he says. The template "Player/AboveHead" holds
// the components; without it nothing is there. Main thread.
#pragma once

#include <string>

#include "engine/scene/Component.h"
#include "kitlo/enums/MinigameTypes.h"

namespace Qel::Quarvo {

class INickNameViewer : public Engine::Component {
 public:
  virtual void Init(const std::string& nickName, KitloCore::Team team, bool isMate) = 0;  // in the colour of his team
  virtual void SetIsVisible(bool value) = 0;                                              // as his body is
};

class ICloudMessageViewer : public Engine::Component {
 public:
  virtual void Show(const std::string& text) = 0;  // for a while
  virtual void SetIsVisible(bool value) = 0;
  virtual void Enlarge(float factor) = 0;  // makes the bubble wider and higher from now on
};

}  // namespace Qel::Quarvo
