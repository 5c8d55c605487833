/*
 * Feeds a chat manager with messages as they would arrive and compares the marked-up lines it
 * keeps. The fixture starts the chat of a test play and enters two speakers directly into its
 * player table. HandleMessage turns ids into names through that table, and GetMessages gives back
 * the newest lines as one text. Later tests listen to ToFriends and the player events, which show
 * what the chat passes on and when.
 */
#include "network/chat/ChatManager.h"

#include <gtest/gtest.h>

#include "helpers/game/PlayerCodes.h"
#include "shell/GameData.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestWorld.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

constexpr int64_t ANNA = 11, BEN = 12;

// Nickname returns a reference to Name, so a test renames the guest by assigning Name and then
// raising NicknameChanged.
struct Guest : TestPlayer {
  const std::string& Nickname() const override { return Name; }
  std::string Name;
};

class ChatManagerTest : public testing::Test {
 protected:
  ChatManagerTest() {
    Play.Services().Network()->StartChat();
    Chat().Players[ANNA] = {.NickName = "Anna"};
    Chat().Players[BEN] = {.NickName = "Ben"};
  }
  ChatManager& Chat() { return *Play.Services().Network()->ChatManager(); }
  int64_t Me() { return *CodePlayerId(Play.Player().PlayerId()); }
  std::string LastLine() { return Chat().GetMessages(1); }

  TestPlay Play;
};

TEST_F(ChatManagerTest, SaysWhoSpeaksToWhom) {
  Chat().HandleMessage(ANNA, 0, false, "hi :) :)");
  EXPECT_EQ(LastLine(), "<color=yellow>Anna:</color> hi <sprite=14> <sprite=14>\n");
  // A private line addressed to this player gets "->" before the speaker's name; one addressed to
  // BEN does not.
  Chat().HandleMessage(ANNA, Me(), true, "hi");
  EXPECT_EQ(LastLine(), "<color=#FF00FF>->Anna:</color> hi\n");
  Chat().HandleMessage(ANNA, BEN, true, "hi");
  EXPECT_EQ(LastLine(), "<color=#FF00FF>Anna:</color> hi\n");
  // A typed "<" becomes "<<>", so that a player's text cannot open a tag of its own. The ":D"
  // behind it still becomes a sprite.
  Chat().HandleMessage("Carl", "<b>:D");
  EXPECT_EQ(LastLine(), "<color=yellow>Carl:</color> <<>b><sprite=4>\n");
  // With the text alone the server speaks, and its ":)" stays as it is.
  Chat().HandleMessage("Ben connected :)");
  EXPECT_EQ(LastLine(), "<color=red>Server chat:</color> Ben connected :)\n");
  // Id 99 is not in Players, so no line is added and the five from above remain.
  Chat().HandleMessage(99, 0, false, "who am I?");
  EXPECT_EQ(Chat().Lines().size(), 5u);
}

TEST_F(ChatManagerTest, ShortcutsAreReplacedInOnePass) {
  // The leftmost match wins and its output is not read again. In ":<3" the shortcut ":<" is taken
  // first, which leaves a bare "3" where "<3" might have matched.
  const std::pair<const char*, const char*> CASES[] = {
      {"::D", ":<sprite=4>"}, {":<3", "<sprite=10>3"}, {":xD", "<sprite=2>D"}, {"<sprite=3>", "<<>sprite=3>"}};
  for (const auto& [typed, shown] : CASES) EXPECT_EQ(Chat().ReplaceEmoji(typed), shown) << typed;
}

TEST_F(ChatManagerTest, RemembersAHundredLines) {
  for (int i = 1; i <= 150; ++i) Chat().HandleMessage(ANNA, 0, false, std::to_string(i));
  const std::string all = Chat().GetMessages(1000);
  // Of 150 lines the last 100 are kept, 51 to 150; the last ten begin with 141.
  EXPECT_TRUE(all.starts_with("<color=yellow>Anna:</color> 51\n")) << all.substr(0, 60);
  EXPECT_EQ(std::ranges::count(all, '\n'), 100);
  EXPECT_TRUE(Chat().GetMessages(10).starts_with("<color=yellow>Anna:</color> 141\n"));
  EXPECT_EQ(Chat().GetMessages(0), "");
}

TEST_F(ChatManagerTest, WhoFloodsTheChatMustWait) {
  const auto said = [&](int64_t who, int times) {
    int count = 0;
    for (int i = 0; i < times; ++i) count += Chat().MayTalk(who);
    return count;
  };
  // Ten of a thousand calls in a row are granted. The count is kept by speaker, so Ben still gets
  // his three.
  EXPECT_EQ(said(ANNA, 1000), 10);
  EXPECT_EQ(said(BEN, 3), 3) << "others are heard";
}

TEST_F(ChatManagerTest, ALockedChatIsSilent) {
  Chat().HandleMessage(ANNA, 0, false, "before");
  std::vector<std::string> sent;
  Play.Services().GameData()->IsPeer2PeerServer = true;
  const auto out = Chat().ToFriends.Subscribe(
      [&](const std::string& text, bool, const std::string& receiver) { sent.push_back(receiver + ">" + text); });
  Play.Services().GameSettings()->SetChatStatus(false);
  Chat().HandleMessage(ANNA, 0, false, "now");
  Chat().HandleMessage("The host is here");
  // While the chat is locked, "before" is hidden but kept, and "now" is dropped for good. After
  // unlocking, "before" and the host's line make two.
  EXPECT_EQ(Chat().GetMessages(100), "<color=red>Server chat:</color> The host is here\n");
  EXPECT_FALSE(Chat().Say("hello"));
  Play.Services().GameSettings()->SetChatStatus(true);
  EXPECT_EQ(Chat().Lines().size(), 2u) << "what others have said meanwhile does not come later";
  EXPECT_TRUE(Chat().Say(" hello\n"));
  EXPECT_TRUE(Chat().SayTo(Me(), "secret"));
  EXPECT_FALSE(Chat().SayTo(ANNA, "secret")) << "nobody plays under that id any more";
  EXPECT_FALSE(Chat().Say(" \n "));
  // White space around a text is cut off, and a text of nothing else is refused. An empty receiver
  // means everyone.
  EXPECT_EQ(sent, (std::vector<std::string>{">hello", Play.Player().PlayerId() + ">secret"}));
}

TEST_F(ChatManagerTest, KnowsWhoIsThere) {
  std::string events;
  const auto added =
      Chat().PlayerAdded.Subscribe([&](int64_t, const SpectatorData& who) { events += "+" + who.NickName; });
  const auto gone = Chat().PlayerRemoved.Subscribe([&](int64_t) { events += "-"; });
  const auto renamed = Chat().PlayerRenamed.Subscribe([&](int64_t, const std::string& name) { events += "=" + name; });
  Play.Services().GameData()->IsPeer2PeerServer = true;
  const auto out = Chat().ToFriends.Subscribe(
      [&](const std::string& text, bool isOfHost, const std::string&) { events += isOfHost ? "(" + text + ")" : "?"; });
  EXPECT_TRUE(Chat().Players.contains(Me())) << "he was there before";
  Guest dora;
  dora.Data.PlayerId = "dora22", dora.Name = "Dora";
  IPlayerManager& players = Play.Services().Network()->PlayerManager();
  players.AddPlayer(dora);
  dora.Name = "Do<ra";
  dora.NicknameChanged.Raise(dora);
  players.RemovePlayer(dora);
  dora.NicknameChanged.Raise(dora);
  // The goodbye uses the latest name, and a rename raised after the removal adds nothing.
  EXPECT_EQ(events, "+Dora(Dora connected)=Do<ra-(Do<ra disconnected)");
  Play.Services().GameData()->IsPeer2PeerServer = false;
}

}  // namespace
}  // namespace Qel::Quarvo
