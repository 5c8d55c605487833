/*
 * Checks the multicast classes and two small containers that stand beside them. A GroupListener
 * receives worlds and changes of the connection from the network code and hands them to the test,
 * which waits for them with a time limit. The serializer, HashKey and TwoWayDictionary are tested
 * directly, without a network.
 */
#include <gmock/gmock.h>

#include <condition_variable>
#include <mutex>

#include "attic/network/HashKey.h"
#include "attic/network/MulticastUdpStateManager.h"
#include "attic/network/TwoWayDictionary.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"

namespace Qel::Quarvo {
namespace {

using namespace std::chrono_literals;

// Hear may run on another thread than Wait, hence the lock. There is room for one text: a newer
// one replaces one that was not yet taken.
struct GroupListener : ILanMessageSubscriber<LanWorldData>, IUdpStateListener {
  void UpdateMessage(const LanWorldData& message, const std::string& id) override {
    Hear(id + " " + message.WorldName);
  }
  void OnUdpStateChanged(bool connected) override { Hear(connected ? "connected" : "silence"); }
  void Hear(std::string text) {
    std::lock_guard lock(_lock);
    _heard = std::move(text);
    _changed.notify_all();
  }
  std::string Wait(std::chrono::milliseconds patience = 10s) {
    std::unique_lock lock(_lock);
    // The condition is checked before sleeping, so a text that came earlier is not missed. After
    // the time limit the result is empty.
    _changed.wait_for(lock, patience, [this] { return !_heard.empty(); });
    return std::exchange(_heard, "");
  }

 private:
  std::mutex _lock;
  std::condition_variable _changed;
  std::string _heard;
};

// The system picks a port for a socket that is closed again before this returns, so the number is
// free at that moment but not reserved.
int FreeGroupPort() { return KitloCore::UdpSocket().Port(); }

TEST(Multicast, CarriesWorldsToWhoeverListens) {
  GroupListener ear;
  EditorBroadcast sender, reader;
  const int port = FreeGroupPort();
  sender.Init(MulticastMode::Send, "127.0.0.1").Init(port, 0, ear);
  reader.Init(MulticastMode::Read, "127.0.0.1").Init(port, 0, ear);
  reader.StartListening();
  sender.StartServer({.WorldId = "7", .WorldName = "Zürich", .Owner = {"Ada", "ada"}});
  EXPECT_EQ(ear.Wait(), "7 Zürich");
  reader.StopListening();
}

TEST(Multicast, SilenceIsTold) {
  Engine::Application app({.VirtualStep = 0.02f});
  Core::ThreadProcessor jobs(app.Frames(), app.Routines());
  jobs.StarPool();
  GroupListener ear;
  // A word every 5 ms lies far below the silence of 2 s, so no change is told in the 100 ms of
  // waiting.
  MulticastUdpStateManager heard(jobs, FreeGroupPort(), ear, false, {.Word = 5ms, .Silence = 2s});
  heard.Init("127.0.0.1");
  heard.Start();
  EXPECT_EQ(ear.Wait(100ms), "") << "it hears itself";
  heard.Stop();

  // The next word would come after an hour, so the 100 ms of silence run out first.
  MulticastUdpStateManager mute(jobs, FreeGroupPort(), ear, false, {.Word = 1h, .Silence = 100ms});
  mute.Init("127.0.0.1");
  mute.Start();
  EXPECT_EQ(ear.Wait(), "silence");
  mute.Stop();
  jobs.StopPool();
}

TEST(Multicast, MessagesAreUtf16) {
  const LanWorldData world{.WorldName = "Ж😀", .Owner = {"Ada", "ada"}};
  UdpMulticastMessageSerializer<LanWorldData> serializer;
  const std::vector<uint8_t> bytes = serializer.Serialize(world);
  // The low byte comes first and no byte order mark precedes it.
  EXPECT_EQ(bytes[0], '{');
  EXPECT_EQ(bytes[1], 0);
  EXPECT_EQ(serializer.Deserialize(bytes).WorldName, "Ж😀");
}

TEST(HashKey, TellsBytesApart) {
  EXPECT_EQ(HashKey({1, 2}), HashKey({1, 2}));
  EXPECT_NE(HashKey({1, 2}), HashKey({2, 1}));
  // A key without bytes is not the same as a key of zero bytes.
  EXPECT_NE(HashKey(), HashKey(std::vector<uint8_t>()));
  EXPECT_EQ(HashKey().GetHashCode(), 0);
  EXPECT_NE(HashKey({1, 2}).GetHashCode(), HashKey({2, 1}).GetHashCode());
}

TEST(TwoWayDictionary, FindsPairsByEitherSide) {
  TwoWayDictionary<int, std::string> pairs;
  pairs.Update(1, "one");
  // Repeating the same pair is allowed, but a value that belongs to another key is refused, and
  // key 1 keeps "one".
  pairs.Update(1, "one");
  pairs.Update(2, "two");
  EXPECT_THROW(pairs.Update(1, "two"), std::invalid_argument);
  EXPECT_EQ(*pairs.TryGetValue(1), "one");
  pairs.RemoveValue("one");
  EXPECT_FALSE(pairs.TryGetValue(1));
  pairs.RemoveKey(2);
  // Removing key 2 has freed its value too, so "two" can go to key 3.
  pairs.Update(3, "two");
  EXPECT_EQ(*pairs.TryGetValue(3), "two");
}

}  // namespace
}  // namespace Qel::Quarvo
