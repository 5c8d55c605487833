#include "playtests/framework/OnlineWorld.h"

#include "engine/base/Files.h"
#include "engine/base/Paths.h"
#include "engine/frame/Application.h"
#include "engine/platform/ports/SystemPorts.h"
#include "playtests/framework/PlaySession.h"
#include "ui/online/AdSimulator.h"

namespace Qel::Quarvo::PlayTests {

OnlineWorld::OnlineWorld() : _otherAds(PlaySession::Current().App().Ports().Ads) {
  PlaySession::Current().App().Ports().Ads = std::make_shared<AdSimulator>();
  PlaySession::Current().Prepare = [address = Service.Address()](GameOptions&) {
    const std::string page = "\"" + address + "/pages/";
    Engine::Files::Write(Engine::Paths::Data() / "online.json",
                         "{\"Servers\": {\"Release\": \"" + address + "\"}, \"StorePage\": " + page +
                             "shop\", \"FeedbackPage\": " + page + "feedback\"}");
  };
}

OnlineWorld::~OnlineWorld() {
  PlaySession::Current().Prepare = {};
  PlaySession::Current().App().Ports().Ads = _otherAds;
}

}  // namespace Qel::Quarvo::PlayTests
