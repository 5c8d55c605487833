/*
 * Keeps the tree of scene objects and their on/off state. Parents hold raw pointers to their
 * children, and the State does so for the roots, while components belong to their object.
 * Creation, a change of parent and destruction go through Attach and Detach, and UpdateActive then
 * carries the active state down the tree. Destruction has two halves: Destroy unlinks a tree, ends
 * its lives and queues it, and SceneAccess::FreeDead later runs the destroy hooks and frees the
 * memory.
 */
#include "engine/scene/SceneObject.h"

#include <algorithm>

#include "engine/scene/Internal.h"

namespace Qel::Engine {

SceneObject::SceneObject(std::string name) : Name(std::move(name)), Pose(*this), _life(Detail::BeginLife()) {}

SceneObject::~SceneObject() { Detail::EndLife(_life); }

ObjectRef SceneObject::Create(std::string name, ObjectRef parent) {
  return ObjectRef(SceneAccess::NewObject(std::move(name), parent.Get()));
}

SceneObject* SceneAccess::NewObject(std::string name, SceneObject* parent) {
  auto* object = new SceneObject(std::move(name));
  Attach(*object, parent);
  return object;
}

// The object must be in no list yet, since this adds it at the end of the new one without looking
// for an old one.
void SceneAccess::Attach(SceneObject& object, SceneObject* parent) {
  object._parent = parent;
  (parent ? parent->_children : State().Roots).push_back(&object);
  object.UpdateActive();
}

void SceneAccess::Detach(SceneObject& object) {
  std::erase(object._parent ? object._parent->_children : State().Roots, &object);
  object._parent = nullptr;
}

void SceneObject::AddComponent(std::unique_ptr<Component> component) {
  Component& added = *component;
  SceneAccess::PutComponent(*this, std::move(component));
  // Waking comes last, when the component has its object, life and number.
  SceneAccess::Wake(added);
}

void SceneAccess::PutComponent(SceneObject& object, std::unique_ptr<Component> component) {
  component->_object = &object;
  component->_life = Detail::BeginLife();
  component->_number = ++State().LastComponent;
  object._components.push_back(std::move(component));
  // MarkDead has already gone through this object and won't return, so a component added
  // afterwards is marked here.
  if (object._isDead) MarkDead(*object._components.back());
}

void SceneAccess::WakeTree(SceneObject& object) {
  // Hooks may add and remove components and children.
  for (size_t i = 0; i < object._components.size(); ++i) Wake(*object._components[i]);
  for (size_t i = 0; i < object._children.size(); ++i) WakeTree(*object._children[i]);
}

void SceneObject::UpdateActive() {
  bool active = _isActive && !_isDead && (!_parent || _parent->_isActiveInTree);
  // Without a change the walk ends here, so children are visited only when their parent has really
  // switched.
  if (_isActiveInTree == active) return;
  _isActiveInTree = active;
  for (size_t i = 0; i < _components.size() && _isActiveInTree == active; ++i)
    SceneAccess::UpdateActive(*_components[i]);
  // A hook may switch the object back; that call has then seen to the children.
  std::vector<ObjectRef> children(_children.begin(), _children.end());
  // References, because a hook of one child may destroy the next.
  for (const ObjectRef& child : children)
    if (child && _isActiveInTree == active) child->UpdateActive();
}

void SceneObject::SetActive(bool active) {
  if (_isActive == active) return;
  _isActive = active;
  UpdateActive();
}

void SceneObject::SetParent(ObjectRef parent, bool keepWorldPose) {
  SceneObject* above = parent.Get();
  if (above == _parent || _isDead) return;
  if (above && above->IsInside(*this)) {
    Log::Error("\"" + Name + "\" can't be put below its own part \"" + above->Name + "\"");
    return;
  }
  // The world pose is read while the old parent still counts; after Attach it would follow from
  // the new one.
  glm::dvec3 origin = Pose.WorldOrigin();
  Quat rotation = Pose.Rotation();
  Vec3 scale = Pose.Scale();
  SceneAccess::Detach(*this);
  // The kept mark holds for roots only, so going below a parent clears it.
  _isKept = _isKept && !above;
  SceneAccess::Attach(*this, above);
  Pose.Change();
  if (!keepWorldPose) return;
  Pose.SetPosition(Vec3(origin));
  Pose.SetRotation(rotation);
  Vec3 around = above ? above->Pose.Scale() : Vec3(1);
  // World scale divided by the parent's gives the local one: 6 below a parent of 2 becomes 3. A
  // parent scale of 0 leaves the value undivided.
  auto share = [](float a, float b) { return b == 0 ? a : a / b; };
  Pose.SetLocalScale({share(scale.x, around.x), share(scale.y, around.y), share(scale.z, around.z)});
}

bool SceneObject::IsInside(const SceneObject& tree) const {
  for (const SceneObject* object = this; object; object = object->_parent)
    if (object == &tree) return true;
  return false;
}

int SceneObject::SiblingIndex() const {
  const auto& all = _parent ? _parent->_children : SceneAccess::State().Roots;
  return static_cast<int>(std::find(all.begin(), all.end(), this) - all.begin());
}

void SceneObject::SetSiblingIndex(int index) {
  // A destroyed object is out of its list, and the insert below would bring it back.
  if (_isDead) return;
  auto& all = _parent ? _parent->_children : SceneAccess::State().Roots;
  std::erase(all, this);
  // The size is taken after the erase: among three siblings, index 9 becomes 2, the last place.
  all.insert(all.begin() + std::clamp(index, 0, static_cast<int>(all.size())), this);
}

ObjectRef SceneObject::ChildAt(int index) const {
  return index >= 0 && index < ChildCount() ? ObjectRef(_children[index]) : ObjectRef();
}

// For "A/B/C" the name compared is "A" and "B/C" goes to the child. When that fails the loop tries
// the next child named "A".
ObjectRef SceneObject::Child(std::string_view path) const {
  size_t slash = std::min(path.find('/'), path.size());
  for (SceneObject* child : _children) {
    if (child->Name != path.substr(0, slash)) continue;
    if (slash == path.size()) return ObjectRef(child);
    if (ObjectRef found = child->Child(path.substr(slash + 1))) return found;
  }
  return {};
}

void SceneObject::KeepAcrossScenes() {
  SetParent({}, true);
  _isKept = true;
}

void SceneAccess::MarkDead(SceneObject& tree) {
  tree._isDead = true;
  for (size_t i = 0; i < tree._components.size(); ++i) MarkDead(*tree._components[i]);
  Detail::EndLife(tree._life);
  for (size_t i = 0; i < tree._children.size(); ++i) MarkDead(*tree._children[i]);
}

void SceneAccess::RunDestroy(SceneObject& tree) {
  for (size_t i = 0; i < tree._components.size(); ++i) RunDestroy(*tree._components[i]);
  for (size_t i = 0; i < tree._children.size(); ++i) RunDestroy(*tree._children[i]);
}

// Children are raw pointers that the destructor leaves alone, so they are deleted here, before the
// list that names them goes.
void SceneAccess::DeleteTree(SceneObject* tree) {
  for (SceneObject* child : tree->_children) DeleteTree(child);
  delete tree;
}

void Destroy(ObjectRef ref) {
  SceneObject* object = ref.Get();
  if (!object) return;
  object->SetActive(false);  // before references to it end: OnDisable may still use them
  if (!ref) return;          // a hook has destroyed it already
  // Moving to the top first recomputes the local pose, so that the world pose still holds for
  // OnDestroy when there is no parent.
  object->SetParent({}, true);
  SceneAccess::Detach(*object);
  SceneAccess::MarkDead(*object);
  SceneAccess::State().DeadObjects.push_back(object);
}

void DestroyNow(ObjectRef ref) {
  // The pointer is taken first, as the reference reads as missing after Destroy. The memory is
  // still there, because Destroy only queues it for FreeDead.
  SceneObject* object = ref.Get();
  Destroy(ref);
  if (object) SceneAccess::RunDestroy(*object);
}

void Destroy(Ref<Component> ref) {
  Component* component = ref.Get();
  if (!component) return;
  SceneAccess::MarkDead(*component);
  // The component stays in its object's list until FreeDead; Visit passes over it by its dead
  // mark.
  SceneAccess::State().DeadComponents.push_back(component);
}

// Without withInactive, an object that is itself switched off keeps its layer, and so does
// everything below it.
void SetLayer(ObjectRef tree, uint8_t layer, bool withInactive) {
  if (!tree || (!withInactive && !tree->IsActive())) return;
  tree->Layer = layer;
  for (int i = 0; i < tree->ChildCount(); ++i) SetLayer(tree->ChildAt(i), layer, withInactive);
}

}  // namespace Qel::Engine
