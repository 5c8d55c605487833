// The elements of screen templates.
//
// Every element takes: anchor="centre|top|bottomLeft|...|stretch|stretchTop|stretchBottom|stretchLeft|stretchRight" or
// "stretchMiddle" (from top to bottom), size="width height", position="x y" (from the anchor), pivot="x y", inset="all"
// or "left right top bottom" (stretched ones), minimum, preferred, flexible (for layouts), and the fields of its
// components. What it looks like by itself is said in UI/Styles.xml and UI/Parts.
#include <algorithm>
#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/Template.h"
#include "engine/ui/Backdrop.h"
#include "engine/ui/Button.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Internal.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/Mask.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Scrollbar.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"

namespace Qel::Engine {
namespace {

// Min and Max are fractions of the parent's rectangle, with y growing upwards. Where they are
// equal in a direction the element hangs on that point; where they differ it stretches along with
// the parent.
struct Anchor {
  const char* Name;
  Vec2 Min, Max;
};
const Anchor ANCHORS[] = {{"centre", {0.5f, 0.5f}, {0.5f, 0.5f}}, {"top", {0.5f, 1}, {0.5f, 1}},
                          {"bottom", {0.5f, 0}, {0.5f, 0}},       {"left", {0, 0.5f}, {0, 0.5f}},
                          {"right", {1, 0.5f}, {1, 0.5f}},        {"topLeft", {0, 1}, {0, 1}},
                          {"topRight", {1, 1}, {1, 1}},           {"bottomLeft", {0, 0}, {0, 0}},
                          {"bottomRight", {1, 0}, {1, 0}},        {"stretch", {0, 0}, {1, 1}},
                          {"stretchTop", {0, 1}, {1, 1}},         {"stretchBottom", {0, 0}, {1, 0}},
                          {"stretchLeft", {0, 0}, {0, 1}},        {"stretchRight", {1, 0}, {1, 1}},
                          {"stretchMiddle", {0.5f, 0}, {0.5f, 1}}};

// The object becomes the owner. The cast relies on PutComponent returning the very component it
// was given.
template <class C, class... A>
C& Put(SceneObject& object, A&&... arguments) {
  return static_cast<C&>(PutComponent(object, std::make_unique<C>(std::forward<A>(arguments)...)));
}

// The rectangle, from the attributes that all elements share. Puts its own names into `taken`.
RectNode& PutRect(SceneObject& object, const TemplateNode& source, std::vector<std::string_view>& taken) {
  Ref<RectNode> existing = object.Find<RectNode>();  // an included template has one
  RectNode& node = existing ? *existing : Put<RectNode>(object);
  // Each name found is noted in `taken`, so that SetFields doesn't offer it to the components and
  // fail. The views point at string literals here and so outlive the call.
  auto find = [&](std::string_view name) {
    const std::string* value = source.Find(name);
    if (value) taken.push_back(name);
    return value;
  };
  auto point = [](const std::string& text) {
    auto n = Fields::Numbers(text, 2, 2);
    return Vec2(n[0], n[1]);
  };
  // The anchor comes first because it also sets the pivot and perhaps the size. The attributes
  // after it can then override both: "topLeft" with pivot="0.5 1" ends with the pivot 0.5, 1.
  if (const std::string* name = find("anchor")) {
    auto known = std::find_if(std::begin(ANCHORS), std::end(ANCHORS), [&](const Anchor& a) { return *name == a.Name; });
    if (known == std::end(ANCHORS)) throw std::runtime_error("unknown anchor \"" + *name + "\"");
    node.SetAnchors(known->Min, known->Max);
    // The middle between the anchors: "top" gives 0.5, 1 and "stretchLeft" gives 0, 0.5.
    node.SetPivot((known->Min + known->Max) * 0.5f);
    // A stretched element covers no more than the part between the anchors, unless a size says so.
    Vec2 size = node.Size();
    // An element of 100 by 30 with "stretchTop" becomes 0 by 30: its width now comes from the
    // anchors, while its height is still its own.
    node.SetSize({known->Min.x != known->Max.x ? 0 : size.x, known->Min.y != known->Max.y ? 0 : size.y});
  }
  if (const std::string* text = find("pivot")) node.SetPivot(point(*text));
  if (const std::string* text = find("size")) node.SetSize(point(*text));
  if (const std::string* text = find("position")) node.SetAnchoredPosition(point(*text));
  // Comes after size and position, since the offsets fix the edges. Right and top are measured
  // inwards from the upper right anchor and so turn negative: "10 20 30 40" gives 10, 40 for the
  // lower left corner and -20, -30 for the upper right. A single number is used for all four
  // sides.
  if (const std::string* text = find("inset")) {
    auto n = Fields::Numbers(*text, 1, 4);
    if (n.size() == 4)
      node.SetOffsets({n[0], n[3]}, {-n[1], -n[2]});
    else
      node.SetOffsets(Vec2(n[0]), Vec2(-n[0]));
  }
  // The test stops at the first name it finds, so the loop asks for all four again; that is what
  // puts the others into `taken`. A name may end up there twice, which doesn't matter, as the list
  // is just searched. Elements without these attributes get no LayoutElement.
  if (find("minimum") || find("preferred") || find("flexible") || find("ignored")) {
    LayoutElement& element = Put<LayoutElement>(object);
    for (const char* field : {"minimum", "preferred", "flexible", "ignored"})
      if (const std::string* value = find(field)) element.SetField(field, *value);
  }
  return node;
}

// Names that SetFields passes over, because they are not fields of a component.
constexpr std::string_view COMMON[] = {"name", "template", "active", "layer", "rotation", "scale"};

// Gives each remaining attribute to the first component that knows it.
void SetFields(const TemplateNode& source, const std::vector<std::string_view>& taken,
               std::initializer_list<Component*> components) {
  for (auto& [name, value] : source.Attributes) {
    if (std::find(std::begin(COMMON), std::end(COMMON), name) != std::end(COMMON)) continue;
    if (std::find(taken.begin(), taken.end(), name) != taken.end()) continue;
    // The order of the components counts: any_of stops at the first one that returns true, and
    // those after it don't see the attribute. A name that nobody knows throws, so a misspelt
    // attribute shows up when the template is made.
    bool isKnown = std::any_of(components.begin(), components.end(),
                               [&](Component* component) { return component->SetField(name, value); });
    if (!isKnown) throw std::runtime_error("<" + source.Element + "> has no attribute \"" + name + "\"");
  }
}

// For elements with one component. The rectangle is put first, so the component finds it in place.
template <class C>
void MakePlain(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  SetFields(source, taken, {&Put<C>(object)});
}

// Has no component to ask, so an attribute that is neither common nor part of the rectangle
// throws.
void MakeNode(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  SetFields(source, taken, {});
}

void MakeScreen(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  RectNode& node = PutRect(object, source, taken);
  // Screens differ from other elements in that they stretch when no anchor is named.
  if (!source.Find("anchor")) node.Stretch();
  SetFields(source, taken, {&Put<Canvas>(object)});
}

// Adds a control and its picture.
template <class C>
void MakePictured(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  // The image is there before the control is made, and it is asked first: an attribute that both
  // know, such as a colour, reaches the image and not the control.
  Image& image = Put<Image>(object);
  SetFields(source, taken, {&image, &Put<C>(object)});
}

}  // namespace

// Has to run before the first screen template is made; the UiSystem constructor sees to that.
// Elements are bound to a function that also makes the rectangle, components to their bare type.
// Image is registered both ways, so it can be an element of its own or be added to another one.
void RegisterWidgets() {
  RegisterElement("Screen", MakeScreen);
  RegisterElement("Node", MakeNode);
  RegisterElement("Image", MakePlain<Image>);
  RegisterElement("RawImage", MakePlain<RawImage>);
  RegisterElement("Control", MakePlain<Control>);
  RegisterElement("Label", MakePlain<Label>);
  RegisterElement("Button", MakePictured<Button>);
  RegisterElement("InputField", MakePictured<InputField>);
  RegisterElement("Slider", MakePlain<Slider>);
  RegisterElement("ScrollView", MakePlain<ScrollView>);
  RegisterElement("RecyclingGrid", MakePlain<RecyclingGrid>);
  RegisterElement("Scrollbar", MakePlain<Scrollbar>);
  RegisterElement("Toggle", MakePictured<Toggle>);
  RegisterElement("DropDown", MakePictured<DropDown>);
  RegisterElement("Backdrop", MakePlain<Backdrop>);
  RegisterComponent<ToggleGroup>("ToggleGroup");
  RegisterComponent<PressHold>("PressHold");
  RegisterComponent<Mask>("Mask");
  RegisterElement("VerticalLayout", MakePlain<VerticalLayout>);
  RegisterElement("HorizontalLayout", MakePlain<HorizontalLayout>);
  RegisterElement("GridLayout", MakePlain<GridLayout>);
  RegisterComponent<Image>("Image");
  RegisterComponent<Canvas>("Canvas");
  RegisterComponent<RectMask>("RectMask");
  RegisterComponent<LayoutElement>("LayoutElement");
}

}  // namespace Qel::Engine
