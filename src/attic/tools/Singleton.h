// The one component of its type that the game reaches: found in the scene, else made at first use. Main thread.
//
//   class PermissionsManager : public Engine::Component, public Singleton<PermissionsManager> {
//    public:
//     static constexpr const char* NAME = "PermissionsManager";
#pragma once

#include <string>
#include <utility>

#include "engine/assets/Resources.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"

namespace Qel::Quarvo {

template <class T>
class Singleton {
 public:
  static T& Instance() {
    if (!_instance) _instance = Engine::FindInScene<T>();
    if (!_instance) _instance = Make();
    return *_instance;
  }

 private:
  // Makes the component, from a template of its name where there is one. It survives changes of the scene.
  static Engine::Ref<T> Make() {
    Engine::Ref<T> made;
    if (Engine::TemplatePtr from = Engine::Resources::Find<Engine::Template>(T::NAME))
      made = Engine::Instantiate(*from)->template Find<T>(true);
    if (!made) made = Engine::SceneObject::Create(std::string(T::NAME) + " (Singleton)")->template Add<T>();
    made->Object().KeepAcrossScenes();
    return made;
  }

  static inline Engine::Ref<T> _instance;  // reads as missing once the component is destroyed
};

}  // namespace Qel::Quarvo
