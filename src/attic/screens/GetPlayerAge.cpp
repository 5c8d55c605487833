/*
 * Shows the ages 1 to 120 as lines of one label and turns the scroll position into the chosen
 * year. Drags and movements of the list reach OnBeginDrag, OnEndDrag and OnScroll, which share
 * _dragging and _centering. Once the list is free and nearly still, one glide brings it to a whole
 * year, and the next drag ends that glide.
 */
#include "attic/screens/GetPlayerAge.h"

#include <cmath>

#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

namespace {

constexpr float NEARLY_STILL = 50;  // units a second

}  // namespace

void GetPlayerAge::OnCreate() {
  DialogWindow::OnCreate();
  Engine::Bind(Engine::ObjectRef(&Object()), "Ages", _scrollRect);
  if (!_scrollRect) return;
  _moves.push_back(_scrollRect->DragBegan.Subscribe([this](int, Engine::Vec2) { OnBeginDrag(); }));
  _moves.push_back(_scrollRect->DragEnded.Subscribe([this](int, Engine::Vec2) { OnEndDrag(); }));
  _moves.push_back(_scrollRect->Moved.Subscribe([this](Engine::Vec2) { OnScroll(); }));
}

void GetPlayerAge::Init(const std::string& message, const std::string& leftText, Action leftAction,
                        const std::string& middleText, Action middleAction, const std::string& rightText,
                        Action rightAction) {
  std::string ages = "\n";
  for (int age = 1; age <= AgeAmount; ++age) ages += std::to_string(age) + "\n";
  Engine::Ref<Engine::Label> list;
  Engine::Bind(Engine::ObjectRef(&Object()), "Age", list);
  if (list) list->SetText(ages + " ");
  DialogWindow::Init(message, leftText, std::move(leftAction), middleAction ? middleText : "", std::move(middleAction),
                     rightText, std::move(rightAction));
}

void GetPlayerAge::Hide() {
  Label(MIDDLE, "", {});
  DialogWindow::Hide();
}

int GetPlayerAge::GetAge() const {
  // The position runs from 1 at age 1 down to 0 at age 120: 0.75 gives 120 - 89.25 = 30.75, so 31.
  return int(std::nearbyint(float(AgeAmount) + float(1 - AgeAmount) * _scrollRect->Position().y));
}

void GetPlayerAge::OnBeginDrag() {
  if (_centering) _centering->Kill();
  _centering.reset();
  _dragging = true;
}

void GetPlayerAge::OnEndDrag() {
  _dragging = false;
  // A list released at rest may not move again, so the check must run here, too.
  OnScroll();
}

void GetPlayerAge::OnScroll() {
  constexpr float STEPS = AgeAmount - 1, GLIDE = 0.1f;  // s
  // A set _centering also keeps movements during the glide from starting another one.
  if (_dragging || _centering || std::fabs(_scrollRect->Velocity().y) >= NEARLY_STILL) return;
  _scrollRect->SetVelocity({0, 0});
  const Engine::Vec2 place = _scrollRect->Position();
  // 119 steps lie between 120 ages: 0.75 is step 89.25 and glides to 89 / 119, which is age 31.
  _centering = Engine::Follow(place.y, std::nearbyint(place.y * STEPS) / STEPS, GLIDE,
                              [list = _scrollRect, x = place.x](float y) {
                                if (list) list->SetPosition({x, y});
                              });
  _centering->SetEase(Engine::Ease::InOutSine).SetOwner(Engine::ObjectRef(&Object()));
}

}  // namespace Qel::Quarvo
