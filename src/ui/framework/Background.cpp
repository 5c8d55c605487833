#include "ui/framework/Background.h"

#include <cmath>
#include <utility>

#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/Template.h"
#include "engine/ui/Backdrop.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

namespace {

constexpr float DRIFT = 40, ROUND = 60;  // units that the picture moves to each side; s for the whole way

}  // namespace

Background::Background(const Engine::ObjectRef& area) {
  if (const auto source = Engine::Resources::Load<Engine::Template>("UI/Ground")) {
    _ground = Engine::Instantiate(*source, area);
    _ground->IsListed = false;
    _ground->SetActive(false);
  }
  if (const auto source = Engine::Resources::Load<Engine::Template>("UI/Background")) {
    _root = Engine::Instantiate(*source, {}, {.Name = "Background"});
    _root->KeepAcrossScenes();
    _root->IsListed = false;
    Engine::Bind(_root, "Stop", _stop);
    Engine::Bind(_root, "Picture", _picture);
    Engine::Bind(_root, "Shade", _shade);
    Engine::Bind(_root, "Blur", _blur);
    _root->SetActive(false);
  }
}

Background::~Background() {
  Engine::Camera::DrawsToScreen = true;
  if (_root) Engine::DestroyNow(_root);
}

void Background::Follow(const Panel* active, bool hasWorld) {
  if (!_root) return;
  const BackgroundType type = active ? active->BackgroundType() : BackgroundType::Empty;
  const bool isPicture = type == BackgroundType::Clip || type == BackgroundType::Image;
  const bool isBlurred = active && type != BackgroundType::Empty &&
                         (hasWorld || active->BackgroundEffectType() == BackgroundEffectType::Blur);
  _isOpaque = isPicture && !hasWorld;  // only the menu shows the picture; in the game the world is the background
  _drifts = _isOpaque && type == BackgroundType::Clip;
  if (_ground) {
    _ground->SetActive(active && !_isOpaque && !hasWorld);
    _ground->SetSiblingIndex(0);
  }
  _root->SetActive(type != BackgroundType::Empty);
  if (type != BackgroundType::Empty) {
    _root->SetParent(active->Root()->Parent(), false);
    _root->SetSiblingIndex(0);
    _root->SetSiblingIndex(active->Root()->SiblingIndex() - 1);  // right below the screen, whose index counts _root
    Engine::RectNode::Of(*_root).Stretch();
  }
  // The blur is taken anew for each screen: below a question lies the screen that asks it.
  if (isBlurred && std::exchange(_blurredFor, active) != active) _blur->Take();
  if (!isBlurred) _blurredFor = nullptr;
  _blur->Object().SetActive(isBlurred);
  _picture->SetActive(_isOpaque);
  _shade->SetActive(type == BackgroundType::Transparent || type == BackgroundType::Image || isBlurred);
  Update();
}

void Background::TakeAgain() {
  if (!_root) return;
  _blur->Take();
  Update();  // the blur needs the world drawn
}

void Background::Update() {
  const bool isBlurShown = _root && _blur->IsActive() && _blur->IsTaken();
  Engine::Camera::DrawsToScreen = !_isOpaque && !isBlurShown;
  if (!_drifts) return;
  const float way = float(std::fmod(Engine::Time::Now(), double(ROUND))) / ROUND * 2 * Engine::PI;
  Engine::RectNode& node = Engine::RectNode::Of(*_picture);
  node.SetOffsets(Engine::Vec2(-DRIFT), Engine::Vec2(DRIFT));
  node.SetAnchoredPosition({DRIFT * std::sin(way), DRIFT * 0.5f * std::sin(2 * way)});
}

}  // namespace Qel::Quarvo
