/*
 * Starts the service on this machine and talks to it through plain sockets, to check its port, its
 * accounts, the files it keeps, the calls it records and how many links it takes at once. The port
 * is read from the service's address, a socket is opened to it, and a request is sent whole and
 * its answer read as JSON. Tests that look at stored files use a folder named after the process,
 * so that runs side by side do not meet.
 */
#include "tools/standin/OnlineService.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/platform/Files.h"
#include "kitlo/net/Socket.h"

namespace Qel::Tools {
namespace {

int PortOf(const OnlineService& service) {
  const std::string address = service.Address();
  return std::stoi(address.substr(address.rfind(':') + 1));
}

KitloCore::Socket Connect(const OnlineService& service, int flags = 0) {
  // With SOCK_NONBLOCK, connect returns before the link stands, and the caller has to ask poll
  // whether it does.
  sockaddr_in place{};
  place.sin_family = AF_INET;
  place.sin_port = htons(uint16_t(PortOf(service)));
  inet_pton(AF_INET, "127.0.0.1", &place.sin_addr);
  KitloCore::Socket socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | flags, 0));
  connect(socket.Handle(), reinterpret_cast<const sockaddr*>(&place), sizeof place);
  return socket;
}

nlohmann::json Post(const OnlineService& service, const std::string& path, const std::string& body = "") {
  const KitloCore::Socket socket = Connect(service);
  // "Connection: close" makes the service hang up after its answer. The loop below reads until
  // then, and would wait on if the link stayed open.
  const std::string call = "POST " + path + " HTTP/1.1\r\nHost: here\r\nConnection: close\r\nContent-Length: " +
                           std::to_string(body.size()) + "\r\n\r\n" + body;
  send(socket.Handle(), call.data(), call.size(), MSG_NOSIGNAL);
  std::string answer;
  char bytes[4096];
  for (ssize_t count; (count = recv(socket.Handle(), bytes, sizeof bytes, 0)) > 0;) answer.append(bytes, size_t(count));
  return nlohmann::json::parse(answer.substr(answer.find("\r\n\r\n") + 4));
}

TEST(OnlineService, NoOtherServiceGetsItsPort) {
  const OnlineService service;
  EXPECT_THROW(OnlineService(PortOf(service)), std::runtime_error);
}

// Programs of other users reach the service, too. The first account moderates.
TEST(OnlineService, NobodyGuessesOrReadsTheSecretsOfNewAccountsAndOldOnesStayValid) {
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("quarvo-accounts-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  Engine::Files::WriteText(folder / "accounts.json",
                           R"({"Made": 3, "Accounts": {"player1": {"Password": "secret1", "Number": 1}}})");
  {
    // The service has a block of its own, so it is gone before the rights of its file are read.
    const OnlineService service(0, folder);
    const auto login = Post(service, "/api/Login/Token", R"({"Login": "player1", "Password": "secret1"})");
    EXPECT_TRUE(login.contains("Token"));
    const auto one = Post(service, "/api/Login/Register"), other = Post(service, "/api/Login/Register");
    EXPECT_NE(one.at("Login"), other.at("Login"));
    for (const char* secret : {"Password", "Token"}) {
      EXPECT_GE(one.at(secret).get<std::string>().size(), 32u);
      EXPECT_NE(one.at(secret), other.at(secret));
    }
  }
  using std::filesystem::perms;
  const perms rights = std::filesystem::status(folder / "accounts.json").permissions();
  EXPECT_EQ(rights & (perms::group_all | perms::others_all), perms::none);
  std::filesystem::remove_all(folder);
}

// It would delete or replace what it cannot read.
TEST(OnlineService, AFolderWithADamagedOrMissingFileIsLeftAsItIs) {
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("quarvo-service-" + std::to_string(getpid()));
  const std::filesystem::path world = folder / "files/f1/world.bin";
  struct Case {
    const char* Name;
    std::string Text;  // empty: it is not there
    bool IsSound = false;
  };
  const std::string list = R"({"LastId": 1000, "Archive": null, "Entries": [{"Kind": 0, "Id": 1000, "Folder": "f1"}]})",
                    accounts = R"({"Made": 1, "Accounts": {"player1": {"Password": "secret1", "Number": 1}}})";
  // Each case changes one of the two files and leaves the other whole. Damage is a missing file, a
  // text cut at its start or end, a blank line, or JSON that parses but has none of the entries.
  const Case cases[] = {{"catalogue.json", list, true},
                        {"catalogue.json", ""},
                        {"catalogue.json", list.substr(50)},
                        {"catalogue.json", "{}"},
                        {"accounts.json", accounts, true},
                        {"accounts.json", ""},
                        {"accounts.json", "\n"},
                        {"accounts.json", accounts.substr(0, 60)}};
  for (const Case& each : cases) {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(world.parent_path());
    // Both whole files are written first; the last pair then overwrites one of them with the text
    // of the case.
    for (const auto& [name, text] :
         {std::pair("catalogue.json", list), {"accounts.json", accounts}, {each.Name, each.Text}})
      Engine::Files::WriteText(folder / name, text);
    if (each.Text.empty()) std::filesystem::remove(folder / each.Name);
    Engine::Files::WriteText(world, "a castle");
    std::string failure;
    try {
      const OnlineService service(0, folder);
    } catch (const std::runtime_error& thrown) {
      failure = thrown.what();
    }
    // A refusal must name the path of the damaged file. For a whole one nothing is thrown,
    // `failure` stays empty, and the path is not found in it, which is what IsSound expects.
    EXPECT_EQ(failure.find(folder / each.Name) == failure.npos, each.IsSound) << failure;
    EXPECT_EQ(Engine::Files::ReadText(world), "a castle") << each.Name << ": " << each.Text;
    EXPECT_EQ(Engine::Files::ReadText(folder / each.Name).value_or(""), each.Text);
  }
  std::filesystem::remove_all(folder);
  // With no folder at all the service may start and makes its list. The second start must accept
  // what the first has left.
  for (int start = 0; start < 2; ++start) {
    const OnlineService service(0, folder);
    EXPECT_TRUE(Engine::Files::Exists(folder / "catalogue.json")) << "what is shared later cannot be without a list";
  }
  std::filesystem::remove_all(folder);
}

TEST(OnlineService, WhatItPrintsItDoesNotKeep) {
  OnlineService service;
  Post(service, "/api/Login/Register");
  EXPECT_EQ(service.TakeCalls().size(), 1u);
  // From here on each call goes to the listener, so none gathers for TakeCalls.
  service.OnCall([](const OnlineService::Call&) {});
  Post(service, "/api/Login/Register");
  EXPECT_TRUE(service.TakeCalls().empty());
  EXPECT_EQ(service.Count("POST"), 1);
}

// The system drops whoever finds no place in the queue. He tries again after a second, and a download opens many.
TEST(OnlineService, ManyConnectionsAtOnceFindAPlace) {
  const OnlineService service;
  for (int round = 0; round < 10; ++round) {
    std::vector<KitloCore::Socket> sockets;
    for (int i = 0; i < 100; ++i) sockets.push_back(Connect(service, SOCK_NONBLOCK));
    int late = 0;
    for (const KitloCore::Socket& socket : sockets) {
      // A link that stands can be written to, so poll without waiting returns 0 only for one that
      // found no place. All 100 are opened before the first is asked, to have them in the queue
      // together.
      pollfd wait{socket.Handle(), POLLOUT, 0};
      late += poll(&wait, 1, 0) == 0;
    }
    EXPECT_EQ(late, 0) << round;
    sockets.clear();
    Post(service, "/api/Login/Register");  // it is answered when the queue is empty
  }
}

}  // namespace
}  // namespace Qel::Tools
