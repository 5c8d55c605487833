// The client of the online service as the game has it, and a service to talk to.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "services/UserData.h"
#include "services/hosts/HostResolver.h"
#include "services/rest/RestApiClient.h"
#include "services/rest/RestConnection.h"
#include "shell/settings/PrefsManager.h"
#include "tools/standin/OnlineService.h"

namespace Qel::Quarvo {

struct Online : testing::Test {
  using Fault = Tools::OnlineService::Fault;
  using Trouble = Tools::OnlineService::Trouble;

  // Connection is taken as a plain pointer before the client gets ownership, so it is valid only
  // as long as Client holds the connection.
  Online() {
    Engine::Http::SetEnabled(true);
    auto connection = std::make_unique<RestConnection>(Hosts, User);
    Connection = connection.get();
    Client = MakeRestApiClient(std::move(connection));
  }

  // Static because it runs while App is still being built. The folder is removed so that nothing
  // stored by an earlier test is found.
  static Engine::ApplicationOptions Options() {
    Engine::ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "online";
    std::filesystem::remove_all(options.DataFolder);
    options.VirtualStep = 0.05f;
    return options;
  }
  // 12 frames are 0.6 s of game time at 0.05 s a frame.
  void Frames(int count = 12) {
    for (int i = 0; i < count; ++i) App.RunFrame();
  }
  std::vector<std::string> Heard() {  // of the calls since the last time
    std::vector<std::string> lines;
    for (const auto& call : Service.TakeCalls()) lines.push_back(call.Line);
    return lines;
  }

  // The order matters: Settings takes the address of Service, Hosts is built from Settings and
  // User, and Client, declared last, is destroyed first.
  Tools::OnlineService Service;
  Engine::Application App{Options()};
  Engine::HttpSystem Calls{App};
  PrefsManager Prefs;
  UserData User;
  OnlineSettings Settings{.Override = Service.Address()};
  HostResolver Hosts{Settings, User};
  RestConnection* Connection;
  std::unique_ptr<IRestApiClient> Client;
};

}  // namespace Qel::Quarvo
