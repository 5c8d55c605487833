/*
 * Builds the engine's systems on top of an application and gives it cleanup functions for some of
 * them. The systems are members of one State, made in the order of their declaration and destroyed
 * in reverse. The constructor registers the cleanups once all members exist; the destructor clears
 * the objects, then takes the cleanups back while the members are still alive. State also handles
 * one input itself, the switch to full screen.
 */
#include "engine/Modules.h"

#include "engine/anim/Animator.h"
#include "engine/anim/Tween.h"
#include "engine/assets/AssetLoader.h"
#include "engine/audio/AudioSystem.h"
#include "engine/frame/Application.h"
#include "engine/fx/FacingText.h"
#include "engine/fx/ParticleStage.h"
#include "engine/fx/WorldText.h"
#include "engine/gfx/Graphics.h"
#include "engine/input/Input.h"
#include "engine/input/InputSystem.h"
#include "engine/net/Http.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/UiSystem.h"

namespace Qel::Engine {

struct Modules::State {
  explicit State(Application& application)
      : App(application),
        Loader(application.Frames()),
        Calls(application),
        Player(application.Frames(), application.Window()),
        Drawing(application.Frames(), application.Window()),
        Objects(application.Frames()),
        Sounds(application),
        Tweens(application.Frames()),
        Animations(application.Frames()),
        Particles(application.Frames()),
        Boards(application.Frames()),
        Texts(application.Frames()),
        Screens(application.Frames()) {
    App.AddCleanup(Application::Cleanup::Services, Delegate<>::Bind<&UiSystem::Reset>(&Screens));
    App.AddCleanup(Application::Cleanup::Services, Delegate<>::Bind<&InputSystem::Reset>(&Player));
    App.AddCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&SceneSystem::Clear>(&Objects));
    App.AddCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&TweenSystem::Clear>(&Tweens));
    App.AddCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&ParticleStage::Clear>(&Particles));
    App.AddCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&FacingTextStage::Clear>(&Texts));
  }
  ~State() {
    Objects.Clear();  // objects go before the systems that they use
    // These lines mirror the constructor: same cleanup phase, same method, same object. A cleanup
    // added there needs its removal here, or the application would keep a delegate to a destroyed
    // member.
    App.RemoveCleanup(Application::Cleanup::Services, Delegate<>::Bind<&UiSystem::Reset>(&Screens));
    App.RemoveCleanup(Application::Cleanup::Services, Delegate<>::Bind<&InputSystem::Reset>(&Player));
    App.RemoveCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&SceneSystem::Clear>(&Objects));
    App.RemoveCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&TweenSystem::Clear>(&Tweens));
    App.RemoveCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&ParticleStage::Clear>(&Particles));
    App.RemoveCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&FacingTextStage::Clear>(&Texts));
  }

  void SwitchFullScreen() {
    IWindow* window = App.Window();
    if (!window || !Input::WentDown(FullScreen)) return;
    window->SetFullScreen(!window->IsFullScreen());
    // Stores what the window reports after the switch, not what was asked for, so a switch that
    // did not happen is not saved as done.
    App.Settings().Set(Application::FULL_SCREEN, int(window->IsFullScreen()));
  }

  // Must stay before Keys, whose initializer uses it.
  Application& App;
  AssetLoader Loader;
  HttpSystem Calls;
  InputSystem Player;
  Graphics Drawing;
  SceneSystem Objects;
  AudioSystem Sounds;
  TweenSystem Tweens;
  AnimationSystem Animations;
  ParticleStage Particles;
  WorldTextStage Boards;
  FacingTextStage Texts;
  UiSystem Screens;
  ActionId FullScreen = Input::Action("FullScreen");
  // Declared last, so the hook is made after the other members and destroyed before them.
  Subscription Keys = App.Frames().AddHook(Step::Update, Delegate<>::Bind<&State::SwitchFullScreen>(this));
};

Modules::Modules(Application& application) : _state(std::make_unique<State>(application)) {}
Modules::~Modules() = default;

}  // namespace Qel::Engine
