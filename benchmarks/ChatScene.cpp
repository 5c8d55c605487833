/*
 * Measures what names, speech bubbles and chat lines add to a frame. RunChat hands Chatter to
 * PlayWorld; Chatter starts the chat, builds a TalkingCrowd and fills the conversation before it
 * measures. It then times new lines in the small window and on the whole screen, prints the
 * medians, and lets the crowd talk on for a last picture. The crowd feeds both the chat and the
 * bubbles, so one call of Talk loads both.
 */
#include "benchmarks/ChatScene.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "app/CommandLine.h"
#include "benchmarks/Budget.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/ScreenCost.h"
#include "engine/frame/Application.h"
#include "engine/frame/Routine.h"
#include "engine/frame/Time.h"
#include "engine/fx/FacingText.h"
#include "engine/platform/Screen.h"
#include "entities/EntityPools.h"
#include "entities/spectators/Spectator.h"
#include "input/body/SpectatorGO.h"
#include "input/camera/CamType.h"
#include "network/chat/ChatManager.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "ui/chat/ChatLines.h"
#include "ui/framework/UIManager.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;
using Engine::Vec3;

// With a line every sixth frame, each measured stretch of 300 frames yields 50 samples.
constexpr int TALKERS = 30, TALK_FRAMES = 300, TALK_EVERY = 6;
constexpr const char* SAID[] = {"Who has a spare pickaxe? :D",
                                "Over here, behind the hill ;)",
                                "xD xD xD",
                                "There is a village with a well and seven houses beyond the river, come and see :)",
                                "8) nice hat",
                                "brb",
                                "وجدت قرية :3",
                                "มาทางนี้ :*",
                                "我们去挖钻石吧 =)"};
constexpr const char* CALLED[] = {"Anna", "Ben",   "Mustafa", "Wwwilhelmina", "小明",
                                  "عمر",  "สมชาย", "Ida",     "Leo",          "Zoë"};

class TalkingCrowd {
 public:
  // Takes the players straight from the pool, without any other machine taking part. Number i + 1
  // is used in the record, in the chat's list and later in Talk, and must stay the same in all
  // three.
  TalkingCrowd(IServiceLocator& services, Vec3 middle) : _middle(middle), _chat(*services.Network()->ChatManager()) {
    for (int i = 0; i < TALKERS; ++i) {
      const auto kind = i % 2 ? EntityId::SpectatorGirl : EntityId::SpectatorBoy;
      auto& player = dynamic_cast<Spectator&>(*services.EntityPools()->GetEntity(kind));
      EntityData record;
      record.Id = kind;
      record.CustomData = {int64_t(i + 1)};
      player.Init(nullptr, record, false, false);
      // The first ten have plain names; after that the index is appended to keep names apart, so
      // number 12 is Mustafa12.
      const std::string name = std::string(CALLED[i % 10]) + (i < 10 ? "" : std::to_string(i));
      player.UpdateViewData(name, KitloCore::Team(i % 5), 0, uint8_t(i % 2));
      player.SetCanBeVisible(true);
      _players.push_back(&player);
      _chat.Players[i + 1] = {.NickName = name, .Gender = uint8_t(i % 2)};
    }
  }

  // Five rows of six, each player circling his own spot with a radius of one block. Number 8 has
  // his spot at x -1 and z 7 from the middle. Adding i to the angle keeps them out of step.
  void Walk(int frame) {
    for (int i = 0; i < TALKERS; ++i) {
      const float turn = float(frame) * 0.01f + float(i);
      _players[size_t(i)]->UpdatePositionFromNetwork(
          _middle + Vec3(float(i % 6) * 2 - 5 + std::sin(turn), 0, float(i / 6) * 3 + 4 + std::cos(turn)));
      // Called by hand, after the new position has been set.
      _players[size_t(i)]->OnUpdate();
    }
  }
  void Talk(int line) {
    const int speaker = line * 7 % TALKERS;
    const char* text = SAID[line % int(std::size(SAID))];
    _chat.HandleMessage(speaker + 1, 0, false, text);
    _players[size_t(speaker)]->ShowMessage(text);
  }

 private:
  const Vec3 _middle;
  ChatManager& _chat;
  std::vector<Spectator*> _players;
};

// Sorts its own copy. Of an even number of values it takes the upper of the two in the middle, and
// of none it gives zero.
double MiddleOf(std::vector<double> values) {
  std::ranges::sort(values);
  return values.empty() ? 0 : values[values.size() / 2];
}

// How much longer a frame with a new line of chat takes than one without, in ms.
double CostOfLine(TalkingCrowd& crowd, PanelType screen, int number) {
  const auto lines = Engine::FindPart(UIManager::Instance().GetPanel(screen)->Root(), "Lines")->Find<ChatLines>();
  // This first pass also takes up whatever was waiting, so the second one pays for the new line
  // alone. The difference can fall below zero when timing wavers.
  const double before = MillisecondsOf([] { Engine::Ui::Prepare(); });
  return MillisecondsOf([&] {
           crowd.Talk(number);
           lines->Update();
           Engine::Ui::Prepare();
         }) -
         before;
}

Routine Chatter(ClientPlayerController& player) {
  IServiceLocator& services = *IServiceLocator::Instance;
  // Comes before the crowd, which enters its players into the chat.
  services.Network()->StartChat();
  player.SetNickname("Myself");
  TalkingCrowd crowd(services, player.TrPosition());
  player.PutLook(0, 8);
  // Fills the conversation to its limit, so that the measured lines meet a full list.
  for (int line = 0; line < int(ChatManager::MAX_MESSAGE_COUNT); ++line) crowd.Talk(line);
  co_await Engine::Frames(30);
  std::vector<double> names, small, whole;
  for (int frame = 0; frame < TALK_FRAMES; ++frame) {
    crowd.Walk(frame);
    if (frame % TALK_EVERY == 0) small.push_back(CostOfLine(crowd, PanelType::MiniChatPanel, frame));
    // Comes after a possible new line, so the bubble that Talk has just opened is part of this
    // time.
    names.push_back(MillisecondsOf([] { Engine::FacingTextStage::Prepare(); }));
    co_await Engine::NextFrame();
  }
  // The panel is opened and given ten frames, so that its opening is not counted as the cost of a
  // line.
  UIManager::Instance().Show(PanelType::ChatPanel);
  co_await Engine::Frames(10);
  for (int frame = 0; frame < TALK_FRAMES; ++frame) {
    crowd.Walk(frame);
    if (frame % TALK_EVERY == 0) whole.push_back(CostOfLine(crowd, PanelType::ChatPanel, frame));
    co_await Engine::NextFrame();
  }
  PrintBudgetHead();
  PrintBudget("names and bubbles, each frame", MiddleOf(names), 0.1, "ms");
  PrintBudget("a frame with a new line, small window: added", MiddleOf(small), 0.3, "ms");
  PrintBudget("the same, whole screen", MiddleOf(whole), 1, "ms");
  // Leaves the chat panel, so that the crowd can be seen again.
  UIManager::Instance().RaiseBackClicked();
  services.GameSettings()->SetCamType(int(CamType::TPC));  // he sees his own name, too
  for (int frame = 0; frame < 60; ++frame) {
    crowd.Walk(frame);
    if (frame % TALK_EVERY == 0) crowd.Talk(frame);
    co_await Engine::NextFrame();
  }
  Engine::Application::Current().Quit();  // the last picture shows all of them
}

}  // namespace

int RunChat(const CommandLine& line) {
  return PlayWorld(line, [](ClientPlayerController& player, FrameTimes&) { return Chatter(player); });
}

}  // namespace Qel::Quarvo
