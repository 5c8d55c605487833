/*
 * Checks which error reports reach the service, how equal ones are joined and when nothing goes
 * out. The fixture is itself the locator and the net root that the reporter works with, and names
 * the local service as the target. Reports leave while frames run, so Sent runs frames first and
 * then collects the bodies that were posted.
 */
#include "services/errors/ErrorReporter.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "tests/services/rest/OnlineFixture.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

using Engine::Log::Level;

struct ErrorReports : Online, INetRoot, IServiceLocator {
  ErrorReports() {
    _services.NetRoot = this;
    Online::Settings.ErrorReports = Service.Address();
  }
  bool HasService() const override { return false; }
  bool HasInternetConnection() const override { return false; }
  // This method hides the fixture's member of the same name, hence Online::Settings.
  const OnlineSettings& Settings() const override { return Online::Settings; }

  std::vector<std::string> Sent(int frames) {
    Frames(frames);
    std::vector<std::string> bodies;
    for (const auto& call : Service.TakeCalls())
      if (call.Line == "POST /api/errors") bodies.push_back(call.Body);
    return bodies;
  }
};

TEST_F(ErrorReports, EqualOnesAreSentAsOneAndAgainAfterAFailure) {
  ErrorReporter reporter(*this);
  {
    const Testing::ExpectedLog expected("A fault");
    Engine::Log::Error("A fault");  // of the main thread: counts twice
  }
  Engine::Log::Warning("A warning");
  reporter.OnError(Level::Error, "A fault", "");
  reporter.OnError(Level::Exception, std::string(1500, 'x'), std::string(2000, 'y'));
  // The warning is left out, so three bodies come: the empty one that leads, the fault with a
  // count of 2 + 1 = 3, and the exception.
  std::vector<std::string> sent = Sent(20);
  ASSERT_EQ(sent.size(), 3u);
  EXPECT_EQ(sent[0], "Data=Empty");
  EXPECT_TRUE(sent[1].starts_with("Data=<LL>Error</LL><M>A%20fault</M><ST></ST><Ts>")) << sent[1];
  EXPECT_TRUE(sent[1].ends_with("<Pr>Google</Pr><V>5.1.3</V><UI></UI><C>3</C>")) << sent[1];
  // The message is cut from 1500 to 1000 characters and the stack from 2000 to 625.
  EXPECT_TRUE(sent[2].starts_with("Data=<LL>Exception</LL><M>" + std::string(1000, 'x') + "</M><ST>" +
                                  std::string(625, 'y') + "</ST>"));

  Service.Fail({.Kind = Trouble::Status, .Status = 500});
  reporter.OnError(Level::Error, "Another", "");
  EXPECT_EQ(Sent(190).size(), 1u);  // 9.5 s
  reporter.OnError(Level::Error, "Another", "");
  // 20 frames are 1 s, so the report comes by 10.5 s. The failed one and the new one are joined to
  // a count of 1 + 1 = 2.
  sent = Sent(20);
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_TRUE(sent[0].ends_with("<C>2</C>")) << sent[0];
}

TEST_F(ErrorReports, AFloodOfDifferentOnesIsCutOff) {
  ErrorReporter reporter(*this);
  for (int i = 0; i < 1000; ++i) reporter.OnError(Level::Error, std::to_string(i), "");
  EXPECT_EQ(Sent(1000).size(), 257u);  // 256 reports and the empty one
}

TEST_F(ErrorReports, NothingIsSentUnencryptedToAnotherMachine) {
  std::string& address = Online::Settings.ErrorReports;
  address.replace(address.find("127.0.0.1"), 9, "0.0.0.0");  // another address that also reaches this machine
  ErrorReporter reporter(*this);
  // Not even the empty report may leave.
  EXPECT_TRUE(Sent(20).empty());
}

}  // namespace
}  // namespace Qel::Quarvo
