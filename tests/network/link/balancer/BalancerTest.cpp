/*
 * Runs a socket against a small server on the loopback address, and checks an error handler and
 * the text of records without any network. Both ends write what their callbacks are told into
 * lists of lines, and a test waits until enough lines are there before it compares them or goes
 * on. The server keeps the session of its latest connection, so a test sends through it only after
 * its line has heard something.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <stdexcept>

#include "attic/network/BalancerErrorHandler.h"
#include "attic/network/BalancerRecords.h"
#include "attic/network/TCPSocketBase.h"
#include "kitlo/EncryptionLib.h"
#include "kitlo/net/TcpServerAsync.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo::Balancer {
namespace {

using namespace std::chrono_literals;
using KitloCore::Error;
using KitloCore::ITcpSessionAsync;
using KitloCore::TcpHeader;
using testing::ElementsAre;

class Notes {  // lines that two threads write
 public:
  void Add(std::string line) {
    std::lock_guard lock(_lock);
    _lines.push_back(std::move(line));
  }
  // Looks at most 5000 times, a millisecond or more apart, and returns early once count lines are
  // there. It may return more than count. When time runs out it returns what it has, so a missing
  // line fails a comparison instead of hanging the test.
  std::vector<std::string> Wait(size_t count) {
    for (int left = 5000; left > 0; --left) {
      {
        std::lock_guard lock(_lock);
        if (_lines.size() >= count) return _lines;
      }
      std::this_thread::sleep_for(1ms);
    }
    return _lines;
  }

 private:
  std::mutex _lock;
  std::vector<std::string> _lines;
};

struct QuietServer : KitloCore::ITcpLogger {  // greets with a salt, then says what it is told
  QuietServer() : Server("127.0.0.1", 0) {
    // The logger is this very object, so the deleter does nothing. Without it the last shared
    // pointer would delete an object that is not its own.
    Server.RegisterLogger(std::shared_ptr<ITcpLogger>(this, [](auto*) {}));
    _connected = Server.OnConnect.Subscribe([this](const std::shared_ptr<ITcpSessionAsync>& session) {
      Session = session;
      _received = session->OnReceive.Subscribe([this](std::span<const uint8_t> bytes) {
        const TcpHeader head(bytes);
        // The text starts behind the first five bytes, and each call is taken for one whole frame.
        Heard.Add(head.IsHandShake ? "handshake" : std::string(bytes.begin() + 5, bytes.end()));
        if (head.IsHandShake) Session->Send(TcpHeader::WrapMessage("salt", false, ""));
      });
      session->StartListening();
    });
    Server.StartListening();
  }
  void LogError(const std::string&) override {}

  Notes Heard;
  std::shared_ptr<ITcpSessionAsync> Session;

 private:
  Engine::Subscription _connected, _received;

 public:
  // Declared last and so destroyed first, while the subscriptions and the list are still there for
  // its callbacks.
  KitloCore::TcpServerAsync Server;
};

struct Line {
  explicit Line(int port, std::string password = "") : Socket("127.0.0.1", port, std::move(password)) {
    _all.push_back(Socket.OnSocketOpen.Subscribe([this] { Heard.Add("open"); }));
    _all.push_back(Socket.OnSocketMessage.Subscribe([this](const ByteStringMessage& message) {
      Heard.Add((message.IsBinary ? "bytes " : "text ") + message.GetStringFromBytes());
    }));
    _all.push_back(Socket.OnSocketError.Subscribe([this](const std::string& error) { Heard.Add("error " + error); }));
    // Opened after all subscriptions, or the first events could pass unheard.
    Socket.OpenConnection();
  }

  Notes Heard;
  TCPSocketBase Socket;

 private:
  std::vector<Engine::Subscription> _all;
};

TEST(BalancerSocket, TalksAfterTheSaltAndReadsFramesInPieces) {
  QuietServer server;
  Line line(server.Server.Port(), "beginning");
  EXPECT_THAT(line.Heard.Wait(1), ElementsAre("open"));
  EXPECT_TRUE(line.Socket.IsAlive());
  line.Socket.SendMessage({"hello", {}, false});
  EXPECT_THAT(server.Heard.Wait(2), ElementsAre("handshake", "hello"));

  Bytes frames = TcpHeader::WrapMessage(Bytes{'a', 'b'}, true, false, "");
  // The key is the password of the line followed by the salt the server greets with.
  const Bytes sealed = TcpHeader::WrapMessage("secret", true, "beginningsalt"),
              empty = TcpHeader::WrapMessage("", false, "");
  frames.insert(frames.end(), sealed.begin(), sealed.end());
  frames.insert(frames.end(), empty.begin(), empty.end());
  // Sent byte by byte, so the socket may have to join even the head of a frame from pieces.
  for (uint8_t byte : frames) server.Session->Send({&byte, 1});
  EXPECT_THAT(line.Heard.Wait(4), ElementsAre("open", "bytes ab", "text secret", "text "));
}

TEST(BalancerSocket, RefusesSealedFramesWithoutAPasswordAndHugeOnes) {
  for (const Bytes& frame : {TcpHeader::WrapMessage("secret", true, "salt"), Bytes{0, 0xFF, 0xFF, 0xFF, 0x7F}}) {
    QuietServer server;
    Line line(server.Server.Port());
    line.Heard.Wait(1);
    server.Session->Send(frame);
    EXPECT_THAT(line.Heard.Wait(2), ElementsAre("open", testing::StartsWith("error ")));
    EXPECT_FALSE(line.Socket.IsConnected());
  }
}

TEST(BalancerErrorHandler, LogsWhatIsNotForThePlayer) {
  BalancerErrorHandler handler;
  int received = 0, refused = 0;
  const auto first = handler.ErrorReceived.Subscribe([&](const BaseData&) { ++received; });
  const auto second = handler.UploadRefused.Subscribe([&] { ++refused; });
  BaseData data(Actions::UploadSharedWorld);
  // Each of these three errors raises both events, so both counts end at 3. ServerFull below is
  // logged.
  for (Error error : {Error::InvalidName, Error::UnauthorizedException, Error::AlreadyExist}) {
    data.Error = error;
    handler.OnError(data);
  }
  EXPECT_EQ(received, 3);
  EXPECT_EQ(refused, 3);
  data.Error = Error::ServerFull;
  data.Description = "later";
  const Testing::ExpectedLog log("Error ServerFull, Description later, Action UploadSharedWorld");
  handler.OnError(data);
}

TEST(BalancerRecords, TellWhatTheyAreAbout) {
  EXPECT_EQ(BaseData(Actions::Ping, "7").ToString(),
            "BaseData (7), Action=Ping, Error=, Description=, PackVersion=0, PackData.Length=0");
  EXPECT_NE(BaseData::Create(Actions::Ping).RequestId, BaseData::Create(Actions::Ping).RequestId);
  CacheInfoData cache;
  cache.CacheUrl = "here";
  EXPECT_THAT(cache.ToString(), testing::HasSubstr("CacheInfoData ("));
  // A text that was not set shows as null, while a number that was not set shows as 0.
  EXPECT_THAT(cache.ToString(), testing::HasSubstr("CacheDigest=null CacheUrl=here"));
  AssetBundlesData bundles;
  bundles.Url = "there";
  bundles.CRC = 7;
  EXPECT_THAT(bundles.ToString(), testing::HasSubstr("Action=GetAssetBundleInfo"));
  EXPECT_THAT(bundles.ToString(), testing::EndsWith(" BundleUrl=there BundleHash=null BundleCRC=7 MaxCacheSize=0"));
  EXPECT_THROW(BanData(Actions::Ping, "5"), std::invalid_argument);
}

}  // namespace
}  // namespace Qel::Quarvo::Balancer
