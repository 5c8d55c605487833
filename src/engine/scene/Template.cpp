/*
 * Turns templates, written in XML or given as code, into scene objects. XML is copied once into a
 * tree of TemplateNodes, and each Instantiate walks that tree, making objects and calling the
 * registered element builders and component makers. Components put in meanwhile are woken by
 * WakeTree when the whole tree stands, so their hooks find it complete. Mistakes in a template are
 * thrown as exceptions: each level destroys its half-built object on the way out, and Instantiate
 * adds the template's name.
 */
#include "engine/scene/Template.h"

#include <map>
#include <pugixml.hpp>
#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/scene/Internal.h"

namespace Qel::Engine {
namespace {

struct Registry {
  std::map<std::string, ElementBuilder, std::less<>> Elements;
  std::map<std::string, ComponentMaker, std::less<>> Components;
  std::map<std::string, Template::Builder, std::less<>> Builders;
  TemplateNode (*Rewrite)(const Template&) = nullptr;
};

Registry& Known() {  // other folders add their components and templates, in any order
  // Made at the first call, so it is there for initializers that run early, and not deleted, so it
  // also serves code that runs at exit.
  static Registry& registry = *new Registry;
  return registry;
}

// Keeps elements and attributes and drops text and comments. The strings are copied, so the XML
// document may go afterwards.
TemplateNode Copy(pugi::xml_node from) {
  TemplateNode node{from.name(), {}, {}};
  for (pugi::xml_attribute attribute : from.attributes())
    node.Attributes.emplace_back(attribute.name(), attribute.value());
  for (pugi::xml_node child : from.children())
    if (child.type() == pugi::node_element) node.Children.push_back(Copy(child));
  return node;
}

// One number fills all three axes: 2 gives (2, 2, 2). With two, z is 0: 1 and 2 give (1, 2, 0).
// Numbers throws for none or more than three, so n[0] exists.
Vec3 Point(std::string_view text) {
  std::vector<float> n = Fields::Numbers(text, 1, 3);
  return n.size() == 1 ? Vec3(n[0]) : Vec3(n[0], n.size() > 1 ? n[1] : 0, n.size() > 2 ? n[2] : 0);
}

void AddComponent(SceneObject& object, const TemplateNode& node) {
  std::string_view type = node.Get("type");
  auto found = Known().Components.find(type);
  if (found == Known().Components.end()) throw std::runtime_error("unknown component \"" + std::string(type) + "\"");
  std::unique_ptr<Component> component = found->second();
  Component& added = *component;
  // Put in before its fields are set, so that SetField and AddItem can already reach the object.
  // It is not woken here, as its fields and the children are still to come.
  SceneAccess::PutComponent(object, std::move(component));
  for (auto& [name, value] : node.Attributes)
    if (name != "type" && !added.SetField(name, value))
      throw std::runtime_error(std::string(type) + " has no field \"" + name + "\"");
  for (const TemplateNode& item : node.Children)
    if (!added.AddItem(item)) throw std::runtime_error(std::string(type) + " takes no <" + item.Element + ">");
}

}  // namespace

struct TemplateAccess {
  static SceneObject* Build(const Template& source, SceneObject* parent);
  static SceneObject* BuildNode(const TemplateNode& node, SceneObject* parent);
  static void BuildInside(SceneObject& object, const TemplateNode& node);
};

// The order matters: pose, active state and layer are set before the element's builder runs, and
// that runs before the children are made, so each step can rely on those before it.
void TemplateAccess::BuildInside(SceneObject& object, const TemplateNode& node) {
  if (auto* value = node.Find("position")) object.Pose.SetLocalPosition(Point(*value));
  if (auto* value = node.Find("rotation")) object.Pose.SetLocalEuler(Point(*value));
  if (auto* value = node.Find("scale")) object.Pose.SetLocalScale(Point(*value));
  if (auto* value = node.Find("active")) object.SetActive(Fields::Flag(*value));
  if (auto* value = node.Find("layer")) {
    int layer = Layers::Find(*value);
    // A layer's name goes before its number: "5" means layer 5 unless some layer is called "5".
    // Text that is neither throws in Whole.
    object.Layer = static_cast<uint8_t>(layer >= 0 ? layer : Fields::Whole(*value));
  }
  // These two have no builder: an Object is plain, and the content of an Include has been built by
  // then.
  if (node.Element != "Object" && node.Element != "Include") {
    auto element = Known().Elements.find(node.Element);
    if (element == Known().Elements.end()) throw std::runtime_error("unknown element <" + node.Element + ">");
    element->second(object, node);
  }
  for (const TemplateNode& child : node.Children) {
    if (child.Element == "Component")
      AddComponent(object, child);
    else
      BuildNode(child, &object);
  }
}

SceneObject* TemplateAccess::BuildNode(const TemplateNode& node, SceneObject* parent) {
  std::string name(node.Get("name", node.Element));
  SceneObject* object = nullptr;
  if (node.Element == "Include") {
    std::string_view path = node.Get("template");
    TemplatePtr part = Resources::Load<Template>(path);
    if (!part) throw std::runtime_error("there is no template " + std::string(path));
    // BuildInside then applies the attributes of the Include over those of the part's root, and
    // adds its children after the part's own.
    object = Build(*part, parent);
    object->Name = std::move(name);
  } else {
    object = SceneAccess::NewObject(std::move(name), parent);
  }
  try {
    BuildInside(*object, node);
  } catch (...) {
    // The object has been in the scene since it was made, so a failure has to take it out again.
    // The exception goes on to the parent's level, which does the same with its own object.
    Destroy(ObjectRef(object));
    throw;
  }
  return object;
}

// Code goes before XML. The rewriter runs at most once for each template, as its result stays in
// _ready; setting another one later doesn't change templates that already have theirs.
SceneObject* TemplateAccess::Build(const Template& source, SceneObject* parent) {
  if (!source._builder) {
    if (!source._ready && Known().Rewrite) source._ready = Known().Rewrite(source);
    return BuildNode(source._ready ? *source._ready : source._root, parent);
  }
  SceneObject* made = source._builder(ObjectRef(parent)).Get();
  // Also reached when the code made an object and destroyed it again, since the reference then
  // reads as missing.
  if (!made) throw std::runtime_error("its code made nothing");
  return made;
}

const std::string* TemplateNode::Find(std::string_view attribute) const {
  for (auto& [name, value] : Attributes)
    if (name == attribute) return &value;
  return nullptr;
}

// The result points into the node, or at what was passed as otherwise, and is valid no longer than
// that.
std::string_view TemplateNode::Get(std::string_view attribute, std::string_view otherwise) const {
  const std::string* found = Find(attribute);
  return found ? std::string_view(*found) : otherwise;
}

TemplatePtr Template::FromXml(std::string name, std::string_view text) {
  pugi::xml_document document;
  pugi::xml_parse_result result = document.load_buffer(text.data(), text.size());
  if (!result) throw std::runtime_error(result.description() + (" at byte " + std::to_string(result.offset)));
  auto made = std::make_shared<Template>();
  made->_root = Copy(document.document_element());
  // A name attribute on the root element goes before the name passed in.
  made->_name = made->_root.Get("name", name);
  return made;
}

TemplatePtr Template::FromCode(std::string name, Builder builder) {
  auto made = std::make_shared<Template>();
  made->_name = std::move(name);
  made->_builder = std::move(builder);
  return made;
}

void Template::Register(std::string path, Builder builder) {
  // A second registration of the same path replaces the first; elements and components below do
  // the same.
  Known().Builders.insert_or_assign(std::move(path), std::move(builder));
}

void SetTemplateRewriter(TemplateNode (*rewrite)(const Template&)) { Known().Rewrite = rewrite; }

ObjectRef Instantiate(const Template& source, ObjectRef parent, const InstantiateOptions& options) {
  SceneObject* made = nullptr;
  try {
    made = TemplateAccess::Build(source, parent.Get());
  } catch (const std::exception& e) {
    throw std::runtime_error("Template " + source.Name() + ": " + e.what());
  }
  made->Name = options.Name.empty() ? source.Name() + "(Clone)" : options.Name;
  // Takes the pose written in the template as a world pose: position (1, 0, 0) stays there even
  // below a parent at (5, 0, 0). Both values are read first, because setting the position rewrites
  // the local pose.
  if (options.KeepWorldPose && parent) {
    Vec3 position = made->Pose.LocalPosition();
    Quat rotation = made->Pose.LocalRotation();
    made->Pose.SetPosition(position);
    made->Pose.SetRotation(rotation);
  }
  // Comes after the world pose and so wins when both options are set.
  if (options.IdentityPose) made->Pose.SetLocal(Vec3(0), NO_ROTATION);
  // Taken before waking, since a hook may destroy the object; the caller then gets a reference
  // that reads as missing.
  ObjectRef ref(made);
  SceneAccess::WakeTree(*made);
  return ref;
}

void RegisterElement(std::string name, ElementBuilder apply) {
  Known().Elements.insert_or_assign(std::move(name), apply);
}

// Unlike SceneObject::AddComponent this doesn't wake the component. During a build WakeTree does
// so at the end.
Component& PutComponent(SceneObject& object, std::unique_ptr<Component> component) {
  Component& added = *component;
  SceneAccess::PutComponent(object, std::move(component));
  return added;
}

void RegisterComponent(std::string name, ComponentMaker make) {
  Known().Components.insert_or_assign(std::move(name), make);
}

void RegisterTemplateAssets() {
  Resources::Register<Template>({.Name = "template",
                                 .Extensions = {".xml"},
                                 .Read =
                                     [](const AssetSource& source) {
                                       std::string_view text(reinterpret_cast<const char*>(source.Content.data()),
                                                             source.Content.size());
                                       // The name is what follows the last slash: "ui/Menu.xml"
                                       // gives "Menu.xml". Without a slash, rfind returns npos,
                                       // adding 1 wraps to 0, and the whole path is the name.
                                       return Template::FromXml(source.Path.substr(source.Path.rfind('/') + 1), text);
                                     },
                                 .Make = [](const std::string& path) -> std::shared_ptr<void> {
                                   auto found = Known().Builders.find(path);
                                   // An empty pointer says that no code is registered under this
                                   // path.
                                   if (found == Known().Builders.end()) return {};
                                   return Template::FromCode(path.substr(path.rfind('/') + 1), found->second);
                                 }});
}

namespace Fields {

float Number(std::string_view text) {
  if (std::optional<float> value = ReadNumber<float>(text)) return *value;
  throw std::runtime_error("\"" + std::string(text) + "\" is not a number");
}

int Whole(std::string_view text) {
  if (std::optional<int> value = ReadNumber<int>(text)) return *value;
  throw std::runtime_error("\"" + std::string(text) + "\" is not a whole number");
}

// Strict on purpose of the four spellings: "True" or "yes" throws instead of counting as false.
bool Flag(std::string_view text) {
  if (text == "true" || text == "1") return true;
  if (text == "false" || text == "0") return false;
  throw std::runtime_error("\"" + std::string(text) + "\" is neither true nor false");
}

// Both limits are inclusive. With 1 to 3 allowed, four numbers throw, and so does a word that
// isn't a number, before the count is checked.
std::vector<float> Numbers(std::string_view text, size_t atLeast, size_t atMost) {
  std::vector<float> values;
  for (std::string_view word : Words(text)) values.push_back(Number(word));
  if (values.size() < atLeast || values.size() > atMost)
    throw std::runtime_error("\"" + std::string(text) + "\" has " + std::to_string(values.size()) + " numbers");
  return values;
}

}  // namespace Fields
}  // namespace Qel::Engine
