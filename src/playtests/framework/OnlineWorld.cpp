#include "playtests/framework/OnlineWorld.h"

#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/platform/ports/SystemPorts.h"
#include "playtests/framework/PlaySession.h"
#include "ui/online/AdSimulator.h"

namespace Qel::Quarvo::PlayTests {

OnlineWorld::OnlineWorld() {
  PlaySession::Current().Prepare = [address = Service.Address()](GameOptions&) {
    const std::string page = "\"" + address + "/pages/";
    Engine::Files::WriteText(Engine::Paths::Data() / "online.json",
                             "{\"Servers\": {\"Release\": \"" + address + "\"}, \"StorePage\": " + page +
                                 "shop\", \"FeedbackPage\": " + page + "feedback\"}");
    PlaySession::Current().App().Ports().Ads = std::make_shared<AdSimulator>();
  };
}

OnlineWorld::~OnlineWorld() { PlaySession::Current().Prepare = {}; }

}  // namespace Qel::Quarvo::PlayTests
