// Leads the mark for keys and pads to a control, always the way that it lies, as a player does. Main thread.
#pragma once

#include <cmath>

#include "engine/scene/Scenes.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Slider.h"

namespace Qel::Quarvo::PlayTests {

// `step` moves the mark by one in a direction, and runs the frames that this takes. False: it does not get there.
template <class Step>
bool LeadMarkTo(const Engine::ObjectRef& control, const Step& step) {
  using Engine::Vec2;
  constexpr int MOST_STEPS = 60;
  const auto middle = [](const Engine::ObjectRef& part) { return Engine::RectNode::Of(*part).PixelRect().Center(); };
  // Whether the control lies straight above or below, although the middle of a wide tab is further to the side.
  const auto isAboveOrBelow = [&](const Engine::ObjectRef& part) {
    const Engine::Rect from = Engine::RectNode::Of(*part).PixelRect(), to = Engine::RectNode::Of(*control).PixelRect();
    const auto meet = [&](int axis) { return from.Min()[axis] < to.Max()[axis] && to.Min()[axis] < from.Max()[axis]; };
    return meet(0) && !meet(1);
  };
  for (int i = 0; i < MOST_STEPS; ++i) {
    const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
    const Engine::ObjectRef now = mark ? mark->Parent() : nullptr;
    if (now == control) return true;
    const auto list = now ? now->FindAbove<Engine::RecyclingGrid>() : nullptr;
    const bool isLong = list && list->LastVisible() + 1 < list->Count();
    if (isLong && !control->IsInside(list->Object()) && middle(control).y < middle(now).y) {
      step({1, 0});  // leaves the list by its side
      continue;
    }
    const Vec2 way = now ? middle(control) - middle(now) : Vec2(0, -1);
    const bool isSlider = now && now->Find<Engine::Slider>();  // to the left and right it changes its value
    const bool isAcross = !isSlider && std::abs(way.x) > std::abs(way.y) && !(now && isAboveOrBelow(now));
    step(isAcross ? Vec2(std::copysign(1.0f, way.x), 0) : Vec2(0, std::copysign(1.0f, way.y)));
    if (now && !isSlider && mark->Parent() == now)
      step(isAcross ? Vec2(0, std::copysign(1.0f, way.y)) : Vec2(std::copysign(1.0f, way.x), 0));
  }
  return false;
}

}  // namespace Qel::Quarvo::PlayTests
