/*
 * Runs downloads against a local service and checks how each one ends: with a page, a refused
 * status, a time limit, a stop signal or an address of the wrong kind. A download returns its
 * record at once and fills it in while Frames runs the application, so the checks come after
 * frames have passed. The other tests cover raising a signal and a mock that answers by events.
 */
#include "services/downloads/DownloadHelper.h"

#include "services/downloads/WebClients.h"
#include "tests/services/rest/OnlineFixture.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

TEST_F(Online, DownloadsEndInEveryWay) {
  constexpr auto &QUICK = DownloadHelper::VantorWebRequest, &QUIET = DownloadHelper::WebClient;
  const std::string page = Service.Address() + "/pages/home";
  const auto stopped = std::make_shared<SignalHandler>();
  stopped->Raise();
  struct Case {
    const char* Name;
    WebClientHelper Client;
    std::string Address;
    Trouble Kind;
    StopSignal Stop;
    std::string Text, Error;
    bool IsCancelled, IsTooLate;
  };
  // The clients differ when the service stays silent: VantorWebRequest leaves Error empty while
  // WebClient writes Timeout, so TimeOutReached is what tells a timeout for both.
  const Case cases[] = {
      {"a page", QUICK, page, Trouble::None, {}, "A page of the stand-in service", "", false, false},
      {"a page again", QUIET, page, Trouble::None, {}, "A page of the stand-in service", "", false, false},
      {"refused", QUIET, page, Trouble::Status, {}, "", "HTTP status 500", false, false},
      {"silent", QUICK, page, Trouble::Never, {}, "", "", false, true},
      {"silent again", QUIET, page, Trouble::Never, {}, "", "Timeout", false, true},
      {"stopped", QUIET, page, Trouble::Never, stopped, "", "", true, false},
  };
  for (const Case& c : cases) {
    Service.Fail({.Kind = c.Kind, .Status = 500});
    // 0.2 s is four frames of 0.05 s. The other cases get 60 s so that the limit does not end them
    // first.
    const auto record = DownloadHelper::DownloadStringAsync(c.Client, c.Address, c.IsTooLate ? 0.2f : 60, c.Stop);
    for (int i = 0; i < 10'000 && !record->Completed; ++i) Frames(1);
    ASSERT_TRUE(record->Completed) << c.Name;
    EXPECT_EQ(record->Result.value_or(""), c.Text) << c.Name;
    EXPECT_EQ(record->Error, c.Error) << c.Name;
    EXPECT_EQ(record->Cancelled, c.IsCancelled) << c.Name;
    EXPECT_EQ(record->TimeOutReached, c.IsTooLate) << c.Name;
  }

  const auto wrong = DownloadHelper::DownloadDataAsync(QUICK, "file:///etc/hostname", 1, {});
  Frames(3);
  EXPECT_TRUE(wrong->Completed && !wrong->Result && !wrong->Error.empty()) << wrong->ToString();

  {
    const Testing::ExpectedLog failure("is not implemented");
    WebClientHelper::IsMock = true;
    const auto broken = DownloadHelper::DownloadDataAsync(QUICK, page, 1, {});
    Frames(3);
    // The flag is static and would reach later downloads if it were left on.
    WebClientHelper::IsMock = false;
    EXPECT_TRUE(broken->Completed && !broken->Result && !broken->Error.empty()) << broken->ToString();
  }

  const Testing::ExpectedLog reuse("Reusing is forbidden");
  WebClientWrapper once;
  // The enumerator is dropped without a step, yet the call alone uses the wrapper up: the second
  // one logs, ends at its first step and leaves its record as it was made.
  once.DownloadStringEnumerator(page, 1, {}, {});
  const auto untouched = std::make_shared<DownloadHelper::DownloadResult<std::string>>();
  EXPECT_FALSE(once.DownloadStringEnumerator(page, 1, {}, untouched).Step());
  EXPECT_EQ(untouched->ToString(),
            "Completed: False, Cancelled: False, Error: , TimeOutReached: False, Result is null: True");
}

TEST(SignalHandler, IsRaisedOnce) {
  SignalHandler signal;
  int heard = 0;
  // Handlers run before Raised turns true. The nested Raise must neither call this handler again
  // nor replace the source, so heard stays 1 and Src stays &signal.
  const auto handler = signal.SignalEvent.Subscribe([&](const void*) {
    EXPECT_FALSE(signal.Raised);
    ++heard;
    signal.Raise(&heard);
  });
  signal.Raise(&signal);
  signal.Raise();
  EXPECT_TRUE(signal.Raised);
  EXPECT_EQ(signal.Src, &signal);
  EXPECT_EQ(heard, 1);
}

TEST_F(Online, TheMockOfDownloadsTellsByEvents) {
  WebClientWrapperMock client;
  std::string heard;
  const auto page = client.DownloadStringCompleted.Subscribe(
      [&](const QelDownloadStringCompletedEventArgs& end) { heard += end.Result.value_or("none: " + end.Error); });
  client.DownloadStringAsync(Service.Address() + "/pages/home", 0, {});
  Frames(20);
  EXPECT_EQ(heard, "A page of the stand-in service");
}

}  // namespace
}  // namespace Qel::Quarvo
