// A screen, or a part of one. Made when it is first shown, from the template UI/<its type>, and destroyed with its
// scene; in between it opens and closes. It gets everything it shows through its options. Main thread.
//
//   class InfoPanel final : public Panel {
//    public:
//     PanelType Type() const override { return PanelType::InfoPanel; }
//    protected:
//     void OnCreate() override { Bind("Title", _title); OnClick("Shop", [] { ... }); }
//   };
#pragma once

#include <cmath>
#include <functional>
#include <initializer_list>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/Event.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Control.h"
#include "engine/ui/Ui.h"
#include "shell/ports/PanelOptions.h"
#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

class Panel;

enum class BackgroundType {
  None,        // an overlay keeps what lies below
  Clip,        // the backdrop, slowly drifting
  Image,       // the backdrop, still and dimmed
  Empty,       // nothing, and touches beside the controls reach the world
  Transparent  // a dark, translucent layer
};
enum class BackgroundEffectType { None, Blur };

// Above the screens lie questions, and above those short notices.
enum class PanelLayer { Screens, Dialogs, Notices };

struct InnerPanelContainer {
  Quarvo::Panel* Panel = nullptr;
  bool Show = false, ParentalPermission = true;
};

// Open() throws this when what the screen is about has gone since it was last open. The history then skips the screen.
struct SubjectGone : std::runtime_error {
  using std::runtime_error::runtime_error;
};

class Panel {
 public:
  Panel() = default;
  virtual ~Panel();
  Panel(const Panel&) = delete;

  virtual PanelType Type() const = 0;
  virtual Quarvo::BackgroundType BackgroundType() const { return Quarvo::BackgroundType::None; }
  virtual Quarvo::BackgroundEffectType BackgroundEffectType() const { return Quarvo::BackgroundEffectType::None; }
  virtual bool CanOverlay() const { return false; }  // the screen below stays open
  virtual bool AddToOpeningHistory() const { return true; }
  virtual bool PlayerCanMoveWhileOpen() const { return false; }
  virtual bool SystemBackButtonEnabled() const { return true; }
  // The game shows it, and not the player, who still presses what he meant for the world. So it answers only when he
  // has pressed nothing for 1.5 s, and looks like it.
  virtual bool ComesByItself() const { return false; }
  virtual float LongestRest() const { return INFINITY; }  // s, after which it answers also to whoever presses on
  virtual bool IsInnerPanel() const { return false; }     // lies in another, and never is the active one
  virtual bool IsDestroyable() const { return true; }     // true: destroyed when its scene is left
  virtual PanelLayer Layer() const { return PanelLayer::Screens; }
  virtual std::string TextForSocialSharing() const { return {}; }

  // Makes the screen's controls below `parent`. Once, before the first opening.
  void Create(const Engine::ObjectRef& parent);

  // Overrides call these, before or after their own steps. Open is called also when it is open already: what it binds
  // it lets go of first. Close does nothing when it is closed.
  virtual void Open(PanelParams options);
  virtual void Close(bool bySystemButton);
  void CloseAnyway(bool bySystemButton = false);  // also when its own steps fail: that is only logged
  virtual void AdjustForScreen();  // stretches it over its parent, also when the screen's size has changed
  virtual Engine::ObjectRef AdjustForSafeArea() const { return _root; }  // what no notch may cover; null: nothing
  virtual void OpenInnerPanels();                                        // with the options of this screen
  virtual bool OnSystemBack() { return false; }                  // true: it has done something else than to go back
  virtual std::string_view OpeningAction() const { return {}; }  // action of the HUD that opens and closes this screen

  bool IsOpen() const { return _isOpen; }
  bool Answers() const { return !_awaitsRest; }
  const PanelParams& Options() const { return _options; }
  const Engine::ObjectRef& Root() const { return _root; }

  // The control on which the mark for keys stands. The mark returns to it when the screen is uncovered.
  Engine::Ref<Engine::Control> Marked;

  // Screens that may lie in this one, each in the child of its name or else directly in it; in the order of adding.
  std::vector<std::pair<PanelType, InnerPanelContainer>> InnerPanels;
  InnerPanelContainer* FindInner(PanelType type);

  // The way out in the head of its window: an arrow leads back, a cross back into the game.
  void ShowWayOut(bool leadsIntoGame) const;

 protected:
  void AddInnerPanels(std::initializer_list<PanelType> types);  // those of them that are registered
  virtual void OnCreate() {}                                    // finds the parts and listens to them
  virtual void OnDestroy() {}                                   // called while the screen's parts still exist

  template <class T>
  void Bind(std::string_view path, T& member) const {
    Engine::Bind(_root, path, member);
  }
  void OnClick(std::string_view path, std::function<void()> run);  // of that control, for as long as the screen lives
  // A press of that button shows another screen. While nobody has registered it, the button is hidden.
  void OnClickShow(std::string_view path, PanelType screen, std::function<PanelParams()> options = {});
  void PressPart(std::string_view path) const;  // that button, unless it is hidden
  void SetShown(std::string_view path, bool on) const;
  void SetText(std::string_view path, const std::string& text) const;       // of that label
  void SetPlainText(std::string_view path, const std::string& text) const;  // markup in the text is only shown
  void SetInteractable(std::string_view path, bool on) const;               // that control
  Engine::RunRef StartRoutine(Engine::Routine routine);                     // ends with Close

  void WhileOpen(Engine::Subscription token) { _whileOpen.push_back(std::move(token)); }  // Close ends these
  void WhileThere(Engine::Subscription token) { _whileThere.push_back(std::move(token)); }

 private:
  void Destroy();
  Engine::Routine AwaitRest();
  void WakeControls();  // which AwaitRest has put to sleep
  friend class UIManager;

  Engine::ObjectRef _root;
  Engine::Ref<Engine::Component> _runner;
  PanelParams _options, _seen;  // _seen: those with which it has answered
  std::vector<Engine::Subscription> _whileOpen, _whileThere;
  std::vector<Engine::Ref<Engine::Control>> _asleep;  // controls that answer after the player's rest
  bool _isOpen = false, _awaitsRest = false;
};

}  // namespace Qel::Quarvo
