// Shows over the game what a telephone would cover: its frame, the area that is safe, and where fingers meet the edge.
// For whoever arranges screens; no scene of the game has it. Main thread.
//
//   <Node> <Component type="SafeAreaOverlay" showFrame="false" safeColor="#00FF0080"/>
//     <Node> <Canvas/> <Component type="SafeAreaOverlayLandscape"/>
//       <Image> <Component type="SafeAreaOverlaySafe"/> </Image> ...
#pragma once

#include "engine/base/Color.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

void RegisterSafeAreaOverlay();  // for templates

class SafeAreaOverlay : public Engine::Component {
 public:
  bool LandscapeOverlay = true, PortraitOverlay = false;
  bool ShowFrame = true, ShowSafeArea = true, ShowDangerArea = true;
  Engine::Color FrameColor{0.5f, 0.5f, 0.5f, 1}, SafeColor{0, 1, 0, 1}, DangerColor{1, 0, 0, 1};

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override { Object().KeepAcrossScenes(); }
};

// A component that follows an overlay: the one that it was given, else the one above it. The first two kinds switch the
// canvas beside them, the others show and tint the picture beside them.
class SafeAreaOverlayPart : public Engine::Component {
 public:
  Engine::Ref<SafeAreaOverlay> OverlayManager;

 protected:
  void OnStart() override;
  void SwitchCanvas(bool on);
  void ShowImage(bool on, Engine::Color color);
};
class SafeAreaOverlayLandscape : public SafeAreaOverlayPart {
  void OnLateUpdate() override { SwitchCanvas(OverlayManager->LandscapeOverlay); }
};
class SafeAreaOverlayPortrait : public SafeAreaOverlayPart {
  void OnLateUpdate() override { SwitchCanvas(OverlayManager->PortraitOverlay); }
};
class SafeAreaOverlayFrame : public SafeAreaOverlayPart {
  void OnLateUpdate() override { ShowImage(OverlayManager->ShowFrame, OverlayManager->FrameColor); }
};
class SafeAreaOverlaySafe : public SafeAreaOverlayPart {
  void OnLateUpdate() override { ShowImage(OverlayManager->ShowSafeArea, OverlayManager->SafeColor); }
};
class SafeAreaOverlayDanger : public SafeAreaOverlayPart {
  void OnLateUpdate() override { ShowImage(OverlayManager->ShowDangerArea, OverlayManager->DangerColor); }
};

}  // namespace Qel::Quarvo
