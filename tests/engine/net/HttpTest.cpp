/*
 * Sends real requests to servers inside the test's own process and checks how each of them ends.
 * Send returns at once; two frames later the result is there, either through the callback or on
 * the returned call. The fixture starts with HTTP switched off, so a test that wants an answer
 * enables it first, and Service.Fail sets up the trouble that the coming request meets. A small
 * socket server of its own counts how often a request really arrives.
 */
#include "engine/net/Http.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <stdexcept>
#include <string_view>
#include <thread>
#include <vector>

#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "tools/standin/OnlineService.h"

namespace Qel::Engine {
namespace {

struct HttpCalls : testing::Test {
  static ApplicationOptions Options() {
    ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "http";
    // Files of an earlier run would satisfy the checks on sizes even if nothing was downloaded.
    std::filesystem::remove_all(options.DataFolder);
    options.VirtualStep = 0.05f;
    return options;
  }
  HttpResult Get(const std::string& path, float timeout = 5) {
    HttpResult result;
    // True while Send is still running. The callback must not come from inside it, not even for a
    // request that is refused at once, since callers may not have stored the call yet.
    bool isInside = true;
    Http::Send({.Url = Service.Address() + path, .TimeoutSeconds = timeout}, [&](const HttpResult& answer) {
      EXPECT_FALSE(isInside);
      result = answer;
    });
    isInside = false;
    // The callback writes into locals of this method, so the request has to be over within these
    // two frames.
    App.RunFrame();
    App.RunFrame();
    return result;
  }

  // The order matters: the service is built first and destroyed last, so it outlives the requests,
  // and System is built from App.
  Tools::OnlineService Service;
  Application App{Options()};
  HttpSystem System{App};
};

TEST_F(HttpCalls, OffUntilAnAddressIsConfigured) {
  // Being switched off looks to the caller like having no connection, and the service confirms
  // that nothing was sent.
  EXPECT_EQ(Get("/").Outcome, HttpResult::End::NoConnection);
  EXPECT_TRUE(Service.TakeCalls().empty());
  Http::SetEnabled(true);
  EXPECT_EQ(Get("/").Status, 200);
}

TEST_F(HttpCalls, EndsTellWhatHappened) {
  Http::SetEnabled(true);
  using Trouble = Tools::OnlineService::Trouble;
  // A refusal by the server is still an answer: it has a status, whereas the troubles below show
  // in Outcome.
  EXPECT_EQ(Get("/api/Coins").Status, 401);
  Service.Fail({.Kind = Trouble::Never});
  EXPECT_EQ(Get("/", 0.2f).Outcome, HttpResult::End::TimedOut);
  Service.Fail({.Kind = Trouble::CutOff});
  EXPECT_EQ(Get("/").Outcome, HttpResult::End::NoConnection);

  // Keeps an answer from arriving before the abort. The callback is still called afterwards, so
  // whoever waits for an end gets one.
  Service.Fail({.Kind = Trouble::Never});
  HttpResult result;
  auto call = Http::Send({.Url = Service.Address()}, [&](const HttpResult& answer) { result = answer; });
  call->Abort();
  App.RunFrame();
  App.RunFrame();
  EXPECT_EQ(result.Outcome, HttpResult::End::Aborted);
  EXPECT_TRUE(call->IsDone());
}

TEST_F(HttpCalls, AnswersHaveALargestSize) {
  Http::SetEnabled(true);
  using Trouble = Tools::OnlineService::Trouble;
  const std::filesystem::path file = Paths::Data() / "page.html";
  for (const Trouble kind : {Trouble::Endless, Trouble::Swollen})
    for (const bool isFile : {false, true}) {
      // Set anew for each round, so that every request meets its trouble, both when the answer
      // goes to memory and when it goes to a file.
      Service.Fail({.Kind = kind});
      HttpRequest request{.Url = Service.Address(), .LargestSize = 100'000};
      if (isFile) request.ToFile = file;
      const auto call = Http::Send(std::move(request));
      App.RunFrame();
      App.RunFrame();
      EXPECT_EQ(call->Result().Outcome, HttpResult::End::TooLarge);
      EXPECT_TRUE(call->Result().Body.empty());
      // "none" does not exist, so equal sizes mean that no file was left behind either.
      EXPECT_EQ(Files::Size(file), Files::Size(Paths::Data() / "none"));
    }
}

TEST_F(HttpCalls, WhatFailsOnAnAnswerIsTold) {
  Http::SetEnabled(true);
  const auto call = Http::Send(
      {.Url = Service.Address(), .Prepare = [](const HttpResult&) { throw std::runtime_error("no sense"); }});
  App.RunFrame();
  App.RunFrame();
  EXPECT_EQ(call->Result().Error, "no sense");
}

TEST_F(HttpCalls, FilesAppearWhole) {
  Http::SetEnabled(true);
  const std::filesystem::path file = Paths::Data() / "news.png";
  Http::Send({.Url = Service.Address() + "/pictures/news.png", .ToFile = file});
  App.RunFrame();
  App.RunFrame();
  EXPECT_GT(Files::Size(file), 500);
  // The second download breaks off. The picture from the first must survive it, so the file is
  // replaced only by a complete answer, and the partial one is removed.
  Service.Fail({.Kind = Tools::OnlineService::Trouble::CutOff});
  Http::Send({.Url = Service.Address() + "/pictures/news.png", .ToFile = file});
  App.RunFrame();
  App.RunFrame();
  EXPECT_GT(Files::Size(file), 500);
  EXPECT_EQ(Files::List(file.parent_path(), "*.part").size(), 0u);
  // The folder "none" does not exist. That the file cannot be written is told in the result and
  // not thrown.
  const auto nowhere = Http::Send({.Url = Service.Address(), .ToFile = Paths::Data() / "none" / "page.html"});
  App.RunFrame();
  App.RunFrame();
  EXPECT_FALSE(nowhere->Result().IsOk());
}

TEST_F(HttpCalls, WhatMayTakeAnyTimeEndsWhenNothingComes) {
  Http::SetEnabled(true);
  Service.Fail({.Kind = Tools::OnlineService::Trouble::Never});
  // The service stays silent, and the request ends with the same outcome as after a plain timeout.
  const auto call = Http::Send({.Url = Service.Address(), .TimeoutSeconds = 0.001f, .SilenceSeconds = 1});
  App.RunFrame();
  App.RunFrame();
  EXPECT_EQ(call->Result().Outcome, HttpResult::End::TimedOut);
}

// Answers each GET and keeps the connection; takes each POST and hangs up.
struct SilentShop {
  SilentShop() {
    // Port 0 lets the system pick a free one, so runs side by side do not collide. getsockname
    // below reads back which it was.
    sockaddr_in here{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof here;
    if (bind(_door, reinterpret_cast<sockaddr*>(&here), size) || listen(_door, 8) ||
        getsockname(_door, reinterpret_cast<sockaddr*>(&here), &size))
      throw std::runtime_error("There is no free port");
    Address = "http://127.0.0.1:" + std::to_string(ntohs(here.sin_port));
    // Started last, when Address is set and the socket already listens, so a client may connect
    // before the thread first gets to run.
    _thread = std::thread([this] { Serve(); });
  }
  ~SilentShop() {
    // Wakes the thread from its endless poll; accept then fails and Serve returns. The socket is
    // closed only after the join, as its number could otherwise be given to something else while
    // still in use.
    shutdown(_door, SHUT_RDWR);
    _thread.join();
    close(_door);
  }

  std::string Address;
  // Written by the serving thread and read by the test.
  std::atomic<int> Gets = 0, Posts = 0;

 private:
  void Serve() {
    // The length tells the client where the answer ends, so the connection can stay open for
    // another request.
    constexpr std::string_view OK = "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok";
    // The first entry is the listening socket, and the connections follow it.
    std::vector<pollfd> lines{{_door, POLLIN, 0}};
    while (poll(lines.data(), lines.size(), -1) > 0) {
      // Goes backwards so that erasing an entry does not move one that is still to be looked at,
      // and stops before entry 0.
      for (size_t i = lines.size(); i-- > 1;) {
        if (!lines[i].revents) continue;
        char text[4096];
        const ssize_t size = read(lines[i].fd, text, sizeof text);
        // The first byte tells GET from POST. A read of 0 bytes or an error counts as neither, and
        // the line is closed.
        const bool isGet = size > 0 && text[0] == 'G';
        if (size > 0) ++(isGet ? Gets : Posts);
        if (isGet && write(lines[i].fd, OK.data(), OK.size()) > 0) continue;
        close(lines[i].fd);
        lines.erase(lines.begin() + long(i));
      }
      if (!lines[0].revents) continue;
      const int line = accept(_door, nullptr, nullptr);
      if (line < 0) break;
      lines.push_back({line, POLLIN, 0});
    }
    for (size_t i = 1; i < lines.size(); ++i) close(lines[i].fd);
  }

  const int _door = socket(AF_INET, SOCK_STREAM, 0);
  std::thread _thread;
};

TEST_F(HttpCalls, WhatIsPostedIsSentOnceAlsoWithoutAnAnswer) {
  Http::SetEnabled(true);
  SilentShop shop;
  // GET goes first because it leaves an open connection that the POST can use. A client that finds
  // such a connection closed without an answer may be tempted to send again, which could carry out
  // an order twice. The POST has to fail instead and arrive once.
  for (const char* method : {"GET", "POST"}) {
    const auto call = Http::Send({.Method = method, .Url = shop.Address, .Body = "{}"});
    App.RunFrame();
    App.RunFrame();
    EXPECT_EQ(call->Result().IsOk(), std::string_view(method) == "GET");
  }
  EXPECT_EQ(shop.Gets, 1);
  EXPECT_EQ(shop.Posts, 1);
}

TEST(HttpAddresses, SecretsGoOnlyWhereNobodyListens) {
  struct Case {
    const char* Address;
    bool IsWeb, IsTrustworthy;
  };
  constexpr Case CASES[] = {{"https://example.org/a", true, true},
                            {"http://example.org", true, false},
                            {"http://127.0.0.1:80", true, true},
                            {"http://localhost/x", true, true},
                            {"http://localhost.example.org", true, false},
                            {"http://localhost@example.org", true, false},
                            {"file:///etc/passwd", false, false},
                            {"https://", false, false},
                            {"https://a b", false, false},
                            {"", false, false}};
  for (const Case& c : CASES) {
    EXPECT_EQ(Http::IsWebAddress(c.Address), c.IsWeb) << c.Address;
    EXPECT_EQ(Http::IsTrustworthy(c.Address), c.IsTrustworthy) << c.Address;
  }
  // A space becomes %20 and not a plus. The ü is two bytes in UTF-8, so it gives two escapes.
  EXPECT_EQ(Http::Escape("a&b #ü"), "a%26b%20%23%C3%BC");
}

}  // namespace
}  // namespace Qel::Engine
