/*
 * Tests WorldDownloader in two ways: its static helpers get plain strings, and whole downloads run
 * against an HTTP server on this machine. The server answers on its own threads, while the test
 * runs frames of an Application until the downloader reports something through Tell.
 */
#include "content/transfer/WorldDownloader.h"

#include <gtest/gtest.h>
#include <httplib.h>
#include <sys/resource.h>

#include <thread>

#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"

namespace Qel::Quarvo {
namespace {

TEST(WorldDownloaderTest, LinksAreThoseWithACapitalA) {
  const auto links = WorldDownloader::Find(
      "<A HREF=\"/\">up</A> <a href=\"small\">small</a>\n<A href=\"x/level\">\n <b> level </b>\n</A><A>bare</A><A "
      "href=\"cut");
  // The link with a lower-case a is left out, and so is the last tag, which is cut off before its
  // end.
  ASSERT_EQ(links.size(), 3u);
  EXPECT_EQ(links[1].ToString(), "x/level\n\tlevel");
  EXPECT_EQ(links[2].Text + links[2].Href, "bare");
}

TEST(WorldDownloaderTest, TheLastNumberOfTheAddressIsTyped) {
  EXPECT_EQ(WorldDownloader::ShareAddress("192.168.1.10", ""), "http://192.168.1.10/WebShare/");
  // Only the last number changes, from 9 to 1, and the port stays. An empty second argument leaves
  // the address as it is.
  EXPECT_EQ(WorldDownloader::ShareAddress("127.0.0.9:4711", "1"), "http://127.0.0.1:4711/WebShare/");
}

TEST(WorldDownloaderTest, WhatHasArrivedIsCounted) {
  httplib::Server share;
  share.new_task_queue = [] { return new httplib::ThreadPool(16); };
  std::string columns;  // more than the program may open at once
  for (int i = 0; i < 100; ++i) columns += "<A>c." + std::to_string(i) + ".0.scs</A>";
  bool hasColumn = false;
  share.Get("/WebShare/My World/(.*)", [&](const httplib::Request& request, httplib::Response& answer) {
    const std::string file = request.matches[1];
    if (file.empty())
      answer.set_content(
          "<A href=\"/\">..</A><A>furniture/</A><A href=\"pak/\">pak</A><A href=\"x\">level</A>" + columns,
          "text/html");
    else if (file != "c.0.0.scs" || hasColumn)
      answer.set_content("bytes of " + file, "text/plain");
    else
      answer.status = 404;
  });
  const int port = share.bind_to_any_port("127.0.0.1");
  std::thread server([&share] { share.listen_after_bind(); });

  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  // Only the soft limit goes down. With the hard limit kept, the process may raise the soft one
  // again at the end.
  const rlimit few{100, files.rlim_max};
  setrlimit(RLIMIT_NOFILE, &few);
  Engine::ApplicationOptions options;
  options.DataFolder = testing::TempDir() + "webshare";
  options.VirtualStep = 0.05f;
  {
    Engine::Application app(options);
    Engine::HttpSystem calls(app);
    Engine::Http::SetEnabled(true);
    std::string state;
    WorldDownloader downloader;
    downloader.Tell = [&state](const std::string& text) { state = text; };
    for (const char* expected : {"1 files are missing", "World downloaded"}) {
      downloader.Load("127.0.0.1:" + std::to_string(port), "", "My World");
      // Frames run only while state is empty, and the second pass starts with the first answer
      // still in it, so Load has to tell an empty text first.
      for (int i = 0; i < 1000 && state.empty(); ++i) app.RunFrame();
      EXPECT_EQ(state, expected);
      hasColumn = true;
    }
    EXPECT_EQ(Engine::Files::ReadText(Engine::Paths::Data() / "My World" / "c.0.0.scs"), "bytes of c.0.0.scs");
    // The refusal is told within Load itself, since no frame runs before the check.
    downloader.Load("127.0.0.1:" + std::to_string(port), "", "..");
    EXPECT_EQ(state, "That is no name of a folder");
  }
  setrlimit(RLIMIT_NOFILE, &files);
  share.stop();
  server.join();
}

}  // namespace
}  // namespace Qel::Quarvo
