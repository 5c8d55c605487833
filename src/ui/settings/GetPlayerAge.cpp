/*
 * Writes all ages into one long label and turns the vertical scroll position into a year and back,
 * with 1 at the top and 0 at the bottom. OnScroll settles the list on a year, and GetAge only
 * reads the position.
 */
#include "ui/settings/GetPlayerAge.h"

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

int GetPlayerAge::GetAge() const {
  // Position 1 gives 120 - 119 = 1 and position 0 gives 120.
  return int(std::nearbyint(float(AgeAmount) + float(1 - AgeAmount) * _scrollRect->Position().y));
}

void GetPlayerAge::OnScroll() {
  if (std::fabs(_scrollRect->Velocity().y) >= NEARLY_STILL) return;
  // Without this the remaining speed would carry the list off the year again.
  _scrollRect->SetVelocity({0, 0});
  const Engine::Vec2 place = _scrollRect->Position();
  // 120 ages have 119 gaps. At 0.5 the product 59.5 rounds to 60, so the list rests at 60/119,
  // which GetAge reads as 60.
  constexpr float STEPS = AgeAmount - 1;
  _scrollRect->SetPosition({place.x, std::nearbyint(place.y * STEPS) / STEPS});
}

}  // namespace Qel::Quarvo
