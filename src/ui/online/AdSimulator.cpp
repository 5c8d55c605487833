#include "ui/online/AdSimulator.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

namespace {

constexpr float BANNER_HEIGHT = 112;  // units, as in the template

const char* NameOf(Engine::IAds::Kind kind) {
  constexpr const char* NAMES[] = {"Interstitial", "Interstitial", "Video", "Banner"};
  return NAMES[size_t(kind)];
}

}  // namespace

AdSimulator::~AdSimulator() {
  if (_root) Engine::DestroyNow(_root);
}

void AdSimulator::Start(const Account& account) {
  for (const auto& [kind, id] : account.Places)
    if (kind == Kind::Banner) Cache(kind);
}

void AdSimulator::Build() {
  const auto source = Engine::Resources::Load<Engine::Template>("UI/AdSimulator");
  if (_root || !source) return;
  _root = Engine::Instantiate(*source, {}, {.Name = "AdSimulator"});
  _root->KeepAcrossScenes();
  auto listen = [this](const char* path, auto run) {
    Engine::Ref<Engine::Button> button;
    Engine::Bind(_root, path, button);
    if (button) _clicks.push_back(button->Clicked.Subscribe(run));
  };
  listen("Interstitial/Close", [this] { Close(Kind::Interstitial, Sign::Closed); });
  listen("Video/Close", [this] { Close(Kind::Rewarded, Sign::ClosedEarly); });
  listen("Video/Watch", [this] {
    Happened.Raise(Kind::Rewarded, Sign::Watched);
    Close(Kind::Rewarded, Sign::Closed);
  });
}

bool AdSimulator::Show(Kind kind) {
  Build();
  if (!_root) return false;
  _root->Child(NameOf(kind))->SetActive(true);
  Happened.Raise(kind, Sign::Shown);
  return true;
}

void AdSimulator::Hide(Kind kind) {
  if (_root) _root->Child(NameOf(kind))->SetActive(false);
}
void AdSimulator::Close(Kind kind, Sign end) {
  Hide(kind);
  Happened.Raise(kind, end);
}

int AdSimulator::BannerHeight() const { return int(BANNER_HEIGHT * Engine::Ui::ScaleFactor()); }

}  // namespace Qel::Quarvo
