/*
 * Adds figures for developers to the HUD from a template. FpsGraph shifts one value per update
 * through _fpsData, draws these as bars and writes a mean rate every RefreshTime seconds, while an
 * event of the settings switches it and the list of pools on and off together. PoolDebuger writes
 * that list anew every fiftieth update.
 */
#include "ui/developer/DeveloperFigures.h"

#include <algorithm>

#include "core/TypeName.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/scene/Template.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "shell/pools/IPoolManager.h"
#include "shell/settings/Developer.h"
#include "shell/settings/IGameSettings.h"
#include "ui/hud/DeviceProfiler.h"

namespace Qel::Quarvo {

void ShowDeveloperFigures(const Engine::ObjectRef& hud) {
  if (!Developer::IsOn) return;
  Engine::RegisterComponent<DeviceProfiler>("DeviceProfiler");
  Engine::RegisterComponent<FpsGraph>("FpsGraph");
  Engine::RegisterComponent<PoolDebuger>("PoolDebuger");
  Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("UI/DeveloperFigures"), hud);
}

// --- The graph

void FpsGraph::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Bind(self, "Max", _fpsMaxText);
  Engine::Bind(self, "Average", _fpsAverageText);
  const Engine::ObjectRef bars = Engine::FindPart(self, "Bars");
  for (int i = 0; i < LanesCount; ++i) {
    const Engine::ObjectRef bar = Engine::SceneObject::Create("Bar", bars);
    Engine::RectNode& place = Engine::RectNode::Of(*bar);
    // Each lane takes a thirtieth of the width by its anchors, so the graph follows the size of
    // Bars; the offset of -1 leaves a gap of one unit between bars.
    place.SetAnchors({float(i) / LanesCount, 0}, {float(i + 1) / LanesCount, 0});
    place.SetOffsets({0, 0}, {-1, 0});
    _lanes[size_t(i)] = bar->Add<Engine::Image>();
    _lanes[size_t(i)]->TakesTouches = false;
  }
  IGameSettings& settings = *IServiceLocator::Instance->GameSettings();
  _subscriptions.Add<&FpsGraph::OnFPS60EnabledChange>(settings.OnFPS60EnabledChange, this);
  _subscriptions.Add<&FpsGraph::OnDebugProfilerChanged>(settings.OnDebugProfilerChange, this);
  // The events tell only of later changes, so both handlers are called once by hand for the
  // present state.
  OnFPS60EnabledChange(true, Engine::Time::TargetRate());
  OnDebugProfilerChanged(settings.DebugProfiler());
  _timeStart = Engine::Time::Now();
}

void FpsGraph::OnFPS60EnabledChange(bool enabled, int maxFps) {
  _fpsMaxText->SetText(enabled && maxFps > 30 ? "60" : "30");
}

void FpsGraph::OnDebugProfilerChanged(bool active) {
  Object().SetActive(active);
  Engine::FindPart(Object().Parent(), "Pools")->SetActive(active);
}

void FpsGraph::OnUpdate() {
  // The lower bound keeps a delta of zero from dividing by zero.
  const float fps = 1 / std::max(Engine::Time::Delta(), 1e-4f);
  // The oldest value moves to the end, where the new one overwrites it. At a target of 60, a frame
  // at 30 fps gives 0.5, half the height.
  std::ranges::rotate(_fpsData, _fpsData.begin() + 1);
  _fpsData.back() = std::clamp(fps / float(Engine::Time::TargetRate()), 0.0f, 1.0f);
  const float height = Engine::RectNode::Of(*_lanes[0]->Object().Parent()).LocalRect().Height;
  for (size_t i = 0; i < _lanes.size(); ++i) {
    Engine::RectNode& bar = _lanes[i]->Node();
    bar.SetOffsets(bar.OffsetMin(), {bar.OffsetMax().x, _fpsData[i] * height});
  }
  if (Engine::Time::Now() - _timeStart < RefreshTime) {
    _averageFPSSum += fps;
    ++_averageFPSCounter;
    return;
  }
  // The frame that ends the span is not counted itself. If it alone outlasted the span, the
  // counter is 0 and the old text stays.
  if (_averageFPSCounter > 0) _fpsAverageText->SetText(std::to_string(int(_averageFPSSum / float(_averageFPSCounter))));
  _timeStart = Engine::Time::Now();
  _averageFPSSum = 0;
  _averageFPSCounter = 0;
}

// --- The pools

void PoolDebuger::OnUpdate() {
  if (_counter++ % 50 != 0) return;
  auto counts = IServiceLocator::Instance->PoolManager()->Counts();
  std::ranges::sort(counts, {}, &IPoolManager::PoolCount::Kind);
  std::string text;
  for (const auto& pool : counts)
    text += Core::ShortTypeName(pool.Kind) + " pool count " + std::to_string(pool.Free) + "\n";
  Object().Find<Engine::Label>()->SetPlainText(text);
}

}  // namespace Qel::Quarvo
