// A tree of scene objects to be made again and again: from an XML file, or by a registered C++ function under the same
// kind of path. Main thread.
//
//   <Object name="Lamp" position="0 1 0" rotation="0 90 0" scale="1 1 1" layer="Ground" active="false">
//     <Component type="MeshRenderer" mesh="Models/Lamp" material="Materials/Lamp"/>
//     <Object name="Flame"/>
//     <Include name="Sign" template="Objects/Sign"/>
//   </Object>
//
// Other elements are known to other folders (the widgets of screens), which register them here.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

class Template;
using TemplatePtr = std::shared_ptr<Template>;

struct TemplateNode {
  std::string Element;
  std::vector<std::pair<std::string, std::string>> Attributes;
  std::vector<TemplateNode> Children;

  const std::string* Find(std::string_view attribute) const;
  std::string_view Get(std::string_view attribute, std::string_view otherwise = {}) const;
};

class Template {
 public:
  // Builds below `parent` and returns the top object. `Name` is the template's name.
  using Builder = std::function<ObjectRef(ObjectRef parent)>;

  static TemplatePtr FromXml(std::string name, std::string_view text);  // throws std::runtime_error with the place
  static TemplatePtr FromCode(std::string name, Builder builder);
  static void Register(std::string path, Builder builder);  // Resources::Load<Template>(path) finds it before files

  const std::string& Name() const { return _name; }
  const TemplateNode& Root() const { return _root; }  // as written
  bool IsCode() const { return _builder != nullptr; }

 private:
  friend struct TemplateAccess;
  std::string _name;
  TemplateNode _root;
  mutable std::optional<TemplateNode> _ready;  // with the styles and parts of screens filled in
  Builder _builder;
};

// Rewrites every template from a file before it is first used: how screens get their styles and parts.
void SetTemplateRewriter(TemplateNode (*rewrite)(const Template& source));

struct InstantiateOptions {
  bool IdentityPose = false;   // else the template's own local pose is kept
  bool KeepWorldPose = false;  // the template's pose is one in the world, whatever the parent's
  std::string Name;            // empty: the template's name + "(Clone)"
};

// Every component is live when this returns: all exist with their fields before the first OnCreate runs.
ObjectRef Instantiate(const Template& source, ObjectRef parent = {}, const InstantiateOptions& options = {});

// What an element of a template stands for. `apply` adds components to the object made for it and reads attributes.
using ElementBuilder = void (*)(SceneObject& object, const TemplateNode& node);
void RegisterElement(std::string name, ElementBuilder apply);

// Adds a component from within an ElementBuilder: it wakes up with all others of the template.
Component& PutComponent(SceneObject& object, std::unique_ptr<Component> component);

// Makes the components that `<Component type="...">` names.
using ComponentMaker = std::unique_ptr<Component> (*)();
void RegisterComponent(std::string name, ComponentMaker make);
template <class C>
void RegisterComponent(std::string name) {
  RegisterComponent(std::move(name), []() -> std::unique_ptr<Component> { return std::make_unique<C>(); });
}

// Reads values of attributes; throws std::runtime_error when they make no sense.
namespace Fields {
float Number(std::string_view text);
int Whole(std::string_view text);
bool Flag(std::string_view text);
std::vector<float> Numbers(std::string_view text, size_t atLeast, size_t atMost);  // separated by spaces
}  // namespace Fields

}  // namespace Qel::Engine
