/*
 * Shows how a round ended. Open sorts a copy of the results, fills a pooled banner for each
 * player, and hands the player's own entry and place to ShowOwn for the status, reward, cup and
 * strips. A place is the position in that sorted list, counted from 1. The world's multiplayer
 * type selects the title, the name in the shared text and the analytics source from one table.
 * ShowOwn also sends the reward event, so each opening that finds an own entry reports it once.
 */
#include "ui/rounds/MinigameResultsPanel.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/platform/Device.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/online/Requests.h"

namespace Qel::Quarvo {

using KitloCore::PlayerResultData;

namespace {

constexpr Engine::Rgba8 WINNER_BACKGROUND{53, 102, 58, 255}, LOSER_BACKGROUND{79, 83, 97, 255};
// GetCupColor indexes its table by place - 1 up to this limit, so the table needs this many
// colours.
constexpr int LAST_CUP = 3;

// What differs between the kinds of round: a new kind needs a row in SORTS, or it gets the values
// of OTHER.
struct RoundSort {
  MultiplayerType Type;
  UIElement Title;
  Analytics::RewardSource Source;
};
constexpr RoundSort SORTS[] = {
    {MultiplayerType::SnowballFight, UIElement::SnowballFightHeader, Analytics::RewardSource::SnowballFight},
    {MultiplayerType::EggWars, UIElement::EggWarsHeader, Analytics::RewardSource::EggWars},
    {MultiplayerType::BedWars, UIElement::BedWarsHeader, Analytics::RewardSource::BedWars},
    {MultiplayerType::SkyWars, UIElement::SkyWarsHeader, Analytics::RewardSource::SkyWars},
};
constexpr RoundSort OTHER{MultiplayerType::None, UIElement::SnowballFightHeader, Analytics::RewardSource::Undefined};

// An unknown type is logged and not thrown, so the panel still opens, with the snowball title and
// an undefined reward source. The reference is to a constant table and stays valid.
const RoundSort& SortOf(const IServiceLocator& container) {
  const MultiplayerType type = container.GameData()->WorldData.MultiplayerType;
  const auto* found = std::ranges::find(SORTS, type, &RoundSort::Type);
  if (found != std::end(SORTS)) return *found;
  Core::DebugQel::LogWarning("MultiplayerType " + KitloCore::ToString(type) + " is not handled!");
  return OTHER;
}

// Neither the part nor its component is checked, so the banner's template must have both under the
// name that is asked for.
template <class T>
T& Part(const Engine::Component& banner, std::string_view name) {
  return *Engine::FindPart(Engine::ObjectRef(&banner.Object()), name)->Find<T>();
}

}  // namespace

// Places outside 1 to 3, with 0 among them, give white.
Engine::Rgba8 MinigameResultsPanel::GetCupColor(int place) {
  constexpr Engine::Rgba8 CUPS[] = {{255, 200, 0, 255}, {204, 204, 204, 255}, {253, 122, 74, 255}};
  return place >= 1 && place <= LAST_CUP ? CUPS[place - 1] : Engine::Rgba8{255, 255, 255, 255};
}

// A loser's strip has the same colour at any place. A winner takes the cup's colour up to place 3
// and a red one from place 4 on.
Engine::Rgba8 MinigameResultsPanel::GetStripColor(int place, bool winner) {
  if (!winner) return {196, 0, 255, 255};
  return place <= LAST_CUP ? GetCupColor(place) : Engine::Rgba8{234, 0, 39, 255};
}

// --- The banner of a player

void MinigameResultsPlayerBanner::Show(const PlayerResultData& data, int position, bool isPlayer) {
  // Banners are reused for other players, so Show sets every part again, on or off, and leaves
  // nothing of the former one.
  const auto activate = [this](std::string_view name, bool on) {
    Engine::FindPart(Engine::ObjectRef(&Object()), name)->SetActive(on);
  };
  activate("Outline", isPlayer);
  Part<Engine::Image>(*this, "Outline")
      .SetPicture(Engine::Resources::Load<Engine::Sprite>(data.IsWinner ? "Ui/Selected" : "Ui/Focus"));
  activate("Cup", position <= LAST_CUP);
  Part<Engine::Image>(*this, "Cup").SetTint(MinigameResultsPanel::GetCupColor(position));
  Part<Engine::Label>(*this, "Place").SetText(std::to_string(position));
  // A nickname is a player's own text, so it goes in as plain text, unlike the numbers around it.
  Part<Engine::Label>(*this, "Nickname").SetPlainText(data.NickName);
  activate("Reward", data.Reward >= 1);
  Part<Engine::Label>(*this, "Count").SetText(std::to_string(data.Reward));
}

// --- The screen

void MinigameResultsPanel::OnCreate() {
  Bind("Grid", _grid);
  Bind("Background", _background);
  Bind("LeftStrip", _leftStrip);
  Bind("RightStrip", _rightStrip);
  Bind("Background/Cup", _cup);
  OnClick("Exit", [this] { _container.LeaveWorldRequest(); });
}

void MinigameResultsPanel::Open(PanelParams options) {
  const auto ended = As<MinigameResultsPanelOptions>(options);
  if (!ended) throw std::invalid_argument("There are no results");
  Panel::Open(std::move(options));
  SetText("Title", "@" + ToString(SortOf(_container).Title));
  // A copy, so that the options keep the order in which the results came.
  std::vector<PlayerResultData> results = ended->PlayerResultDatas;
  // Winners come before losers whatever they earned, then the higher reward wins: a winner with
  // 10, a loser with 50 and a winner with 30 end up as 30, 10, 50. Equal entries keep the order
  // they came in, yet get places of their own.
  std::ranges::stable_sort(results, [](const PlayerResultData& a, const PlayerResultData& b) {
    return a.IsWinner != b.IsWinner ? a.IsWinner : a.Reward > b.Reward;
  });

  const auto source = Engine::Resources::Load<Engine::Template>("UI/MinigameResultsPlayerBanner");
  while (_playerBanners.size() < results.size())
    _playerBanners.push_back(Engine::Instantiate(*source, _grid)->Add<MinigameResultsPlayerBanner>());
  // Runs over all pooled banners, not just the results, so that those left from a longer list are
  // hidden.
  for (size_t i = 0; i < _playerBanners.size(); ++i) {
    _playerBanners[i]->Object().SetActive(i < results.size());
    if (i < results.size()) _playerBanners[i]->Show(results[i], int(i) + 1, results[i].UserId == ended->PlayerId);
  }
  // Searched after sorting, because the index gives the place. If the player is not listed,
  // ShowOwn gets null and a place one past the end, which it neither writes out nor gives a cup.
  const auto own = std::ranges::find(results, ended->PlayerId, &PlayerResultData::UserId);
  ShowOwn(own == results.end() ? nullptr : &*own, int(own - results.begin()) + 1);
  SetPlainText("Reason", ended->ReasonOfDefeat);
  // The reason is for a listed loser only: a winner, or a player without an entry, doesn't see it
  // even when the text is there.
  SetShown("Reason", !ended->ReasonOfDefeat.empty() && own != results.end() && !own->IsWinner);

  RequestBalance(_container);
}

void MinigameResultsPanel::ShowOwn(const PlayerResultData* own, int place) {
  // No entry counts as a defeat, with an empty place and no reward line.
  const bool isWinner = own && own->IsWinner;
  _background->SetTint(isWinner ? WINNER_BACKGROUND : LOSER_BACKGROUND);
  SetText("Status", isWinner ? "@Victory" : "@Defeat");
  SetText("Background/Place", own ? std::to_string(place) : "");
  SetShown("RewardLine", own && own->Reward > 0);
  SetText("RewardLine/Reward", std::to_string(own ? own->Reward : 0));
  _cup->Object().SetActive(own && place <= LAST_CUP);
  _cup->SetTint(GetCupColor(place));
  // Winners have strips without a picture. The null is set as well, so that a ribbon from an
  // earlier defeat goes away.
  const auto ribbon = isWinner ? nullptr : Engine::Resources::Load<Engine::Sprite>("Ui/Ribbon");
  for (const auto& strip : {_leftStrip, _rightStrip}) {
    strip->SetPicture(ribbon);
    strip->SetTint(GetStripColor(place, isWinner));
  }
  // Sent for a reward of 0 too, though the reward line is hidden then.
  if (own) _container.AnalyticsReporter()->SendRewardCollect("Coins", SortOf(_container).Source, own->Reward);
}

// The sentence gets the title of the kind of round as its first value and the app's package id as
// its second.
std::string MinigameResultsPanel::TextForSocialSharing() const {
  const ILocalizationController& texts = *_container.LocalizationController();
  return FillText(texts.GetDescription(UIElement::ShareTextMinigameResultsPanel),
                  {texts.GetDescription(SortOf(_container).Title), Engine::Device::Info().PackageId});
}

}  // namespace Qel::Quarvo
