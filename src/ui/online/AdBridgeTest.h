// A screen on which a developer works the bridge to the adverts by hand: <Component type="AdBridgeTest"/>, with the
// labels "BannerText" and "InterstitialText" and a button for each operation. `./bench adverts` shows it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

class AdBridge;

class AdBridgeTest : public Engine::Component {
 public:
  AdBridgeTest();
  ~AdBridgeTest() override;

 protected:
  void OnStart() override;

 private:
  void Tell(const char* label, const std::string& text);

  std::unique_ptr<AdBridge> _bridge;
  std::vector<Engine::Subscription> _subscriptions;
};

}  // namespace Qel::Quarvo
