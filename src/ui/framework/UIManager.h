// Which screens are shown, in what order, and the way back. Main thread.
//
// One normal screen is the active one. Another that is shown takes its place, or covers it when it can overlay it;
// inner panels lie in a screen and are never active. Background, blur and whether the player can move follow the active
// one.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "shell/ports/IUIManager.h"
#include "ui/framework/LoadingScreenPanel.h"
#include "ui/framework/Panel.h"
#include "ui/framework/SpinnerPanel.h"

namespace Qel::Quarvo {

class Background;
class IServiceLocator;
class PointedName;
class ScreenKeys;

class UIManager final : public IUIManager {
 public:
  using Factory = std::function<std::unique_ptr<Panel>()>;

  explicit UIManager(IServiceLocator& container);
  ~UIManager() override;
  static UIManager& Instance();  // std::logic_error when there is none

  void Register(PanelType type, Factory make);
  template <class P, class... A>
  void Register(A&... arguments) {  // kept as references
    Register(P::TYPE, [&arguments...] { return std::make_unique<P>(arguments...); });
  }
  bool Has(PanelType type) const override { return _factories.contains(type); }
  void ShowSpinner(RestRequest request) override { SpinnerPanel.Open({.Request = std::move(request)}); }

  using IUIManager::Show;
  void Show(PanelType type, PanelParams options = {}) override;
  void RaiseBackClicked(bool bySystemButton = false) override;
  bool CloseIfActive(PanelType type) override;
  void ReturnToMainPanel() override;
  void TakeAway(PanelType type = PanelType::None) override;
  bool DoKeysOpenScreens() const override;
  void SkipPreviousPanel();  // Back will not return to the screen below this one
  void SetHudVisible(bool on) override;
  bool PlayerCanMove() const override;
  // "Please wait" covers everything, or at least all below the header of the screen. A button there that is pressed all
  // the same was pressed twice in one frame: what costs something or takes long does not begin a second time.
  bool HasToWait() const { return LoadingScreenPanel.Pending() > 0 || SpinnerPanel.IsFullscreen(); }
  bool IsCovered() const { return LoadingScreenPanel.Pending() > 0 || SpinnerPanel.IsOpen(); }

  Panel* ActivePanel() const { return _active; }  // null: only the world is seen
  Panel* GetPanel(PanelType type, bool createNewIfNull = false);

  const Engine::ObjectRef& Area() const { return _area; }  // the part of the screen that all normal screens share
  float ScaleFactor() const;                               // pixels of a unit
  float BannerSizeInCanvasPixels() const { return _bannerHeight; }
  void SetBannerHeight(float units);                   // 0: there is none
  Engine::Event<Engine::ObjectRef> ParentSizeChanged;  // the area

  void SetInGameplay(bool on);  // whether input moves the player
  bool IsInGameplay() const;

  // For lessons: the mark for keys stands on that control of the active screen. Over the world the keys are lent to the
  // controls until LeaveHud(). What lies in the object of SetBeside() can be marked from every screen.
  void MarkControl(const Engine::Ref<Engine::Control>& control);
  void LeaveHud();
  void SetBeside(const Engine::ObjectRef& object);
  bool HasSeenMark() const;  // the player uses this screen with keys or a pad

  // What follows on entering the menu. Each says whether it has opened something, and may be empty.
  struct {
    std::function<bool()> ShowComicsIfDue, ShowRateUsIfDue;
    std::function<void()> SignIn;
  } MenuEntry;
  void GetComicsStatus();  // from the remote configuration, whether comics are shown at all; until then they are

  Quarvo::LoadingScreenPanel LoadingScreenPanel;
  Quarvo::SpinnerPanel SpinnerPanel;

 private:
  struct Shown {
    PanelType Type;
    PanelParams Options;
  };

  void ShowInner(Panel& panel, PanelParams options);
  void ShowNormal(Panel& panel, PanelParams options);
  void OpenActive(Panel& panel, PanelParams options);
  void CloseActive(bool bySystemButton);
  static void OpenBelow(Panel& panel, PanelParams options);  // without making it the active one
  void ShowHud();                                            // or hides it, as SetHudVisible said last
  void GoBack(bool bySystemButton);
  void Reopen();  // the top of the history, or the main screen
  bool HandleMainBack();
  PanelType MainType() const;
  void Follow();  // fits background, blur and gameplay to the active screen
  void LeaveContainers(const Panel& panel);
  Engine::ObjectRef LayerOf(const Panel& panel) const;

  void OnUpdate();
  void OnFrame();
  void OnInjectedMenu();
  void OnEjectedMenu();
  void OnEjected();

  IServiceLocator& _container;
  std::map<PanelType, Factory> _factories;
  std::map<PanelType, std::unique_ptr<Panel>> _panels;
  std::vector<std::unique_ptr<Panel>> _gone;  // destroyed screens, until the end of the frame
  std::vector<Shown> _history;                // below the active one
  std::vector<Shown> _menuHistory;            // the history when the menu was left
  PanelParams _hudOptions;
  Panel* _active = nullptr;
  uint32_t _changes = 0;     // counts changes of the active screen, so that a call notices another inside itself
  double _keysOpenFrom = 0;  // real time
  bool _isHudVisible = true, _hasComics = true;

  Engine::ObjectRef _root, _area, _dialogs, _notices;
  std::unique_ptr<Background> _background;
  std::unique_ptr<ScreenKeys> _keys;
  std::unique_ptr<PointedName> _pointed;
  Engine::Vec2 _screenSize{0};
  float _bannerHeight = 0;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
