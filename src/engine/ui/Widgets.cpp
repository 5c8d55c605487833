// The elements of screen templates.
//
// Every element takes: anchor="centre|top|bottomLeft|...|stretch|stretchTop|stretchBottom|stretchLeft|stretchRight",
// size="width height", position="x y" (from the anchor), pivot="x y", inset="all" or "left right top bottom" (stretched
// ones), minimum, preferred, flexible (for layouts), and the fields of its components.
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
                          {"stretchLeft", {0, 0}, {0, 1}},        {"stretchRight", {1, 0}, {1, 1}}};

template <class C, class... A>
C& Put(SceneObject& object, A&&... arguments) {
  return static_cast<C&>(PutComponent(object, std::make_unique<C>(std::forward<A>(arguments)...)));
}

// The rectangle, from the attributes that all elements share. Puts its own names into `taken`.
RectNode& PutRect(SceneObject& object, const TemplateNode& source, std::vector<std::string_view>& taken) {
  Ref<RectNode> existing = object.Find<RectNode>();  // an included template has one
  RectNode& node = existing ? *existing : Put<RectNode>(object);
  auto find = [&](std::string_view name) {
    const std::string* value = source.Find(name);
    if (value) taken.push_back(name);
    return value;
  };
  auto point = [](const std::string& text) {
    auto n = Fields::Numbers(text, 2, 2);
    return Vec2(n[0], n[1]);
  };
  if (const std::string* name = find("anchor")) {
    auto known = std::find_if(std::begin(ANCHORS), std::end(ANCHORS), [&](const Anchor& a) { return *name == a.Name; });
    if (known == std::end(ANCHORS)) throw std::runtime_error("unknown anchor \"" + *name + "\"");
    node.SetAnchors(known->Min, known->Max);
    node.SetPivot((known->Min + known->Max) * 0.5f);
    // No more than the part between the anchors, unless a size says so.
    Vec2 size = node.Size();
    node.SetSize({known->Min.x != known->Max.x ? 0 : size.x, known->Min.y != known->Max.y ? 0 : size.y});
  }
  if (const std::string* text = find("pivot")) node.SetPivot(point(*text));
  if (const std::string* text = find("size")) node.SetSize(point(*text));
  if (const std::string* text = find("position")) node.SetAnchoredPosition(point(*text));
  if (const std::string* text = find("inset")) {
    auto n = Fields::Numbers(*text, 1, 4);
    if (n.size() == 4)
      node.SetOffsets({n[0], n[3]}, {-n[1], -n[2]});
    else
      node.SetOffsets(Vec2(n[0]), Vec2(-n[0]));
  }
  if (find("minimum") || find("preferred") || find("flexible") || find("ignored")) {
    LayoutElement& element = Put<LayoutElement>(object);
    for (const char* field : {"minimum", "preferred", "flexible", "ignored"})
      if (const std::string* value = find(field)) element.SetField(field, *value);
  }
  return node;
}

constexpr std::string_view COMMON[] = {"name", "template", "active", "layer", "rotation", "scale"};

// Gives each remaining attribute to the first component that knows it.
void SetFields(const TemplateNode& source, const std::vector<std::string_view>& taken,
               std::initializer_list<Component*> components) {
  for (auto& [name, value] : source.Attributes) {
    if (std::find(std::begin(COMMON), std::end(COMMON), name) != std::end(COMMON)) continue;
    if (std::find(taken.begin(), taken.end(), name) != taken.end()) continue;
    bool isKnown = std::any_of(components.begin(), components.end(),
                               [&](Component* component) { return component->SetField(name, value); });
    if (!isKnown) throw std::runtime_error("<" + source.Element + "> has no attribute \"" + name + "\"");
  }
}

template <class C>
void MakePlain(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  SetFields(source, taken, {&Put<C>(object)});
}

void MakeNode(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  SetFields(source, taken, {});
}

void MakeScreen(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  RectNode& node = PutRect(object, source, taken);
  if (!source.Find("anchor")) node.Stretch();
  SetFields(source, taken, {&Put<Canvas>(object)});
}

void MakeButton(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  Image& image = Put<Image>(object);
  Button& button = Put<Button>(object);
  if (!source.Find("sprite")) {
    image.SetPicture(SkinSprite("Button"));
    image.PixelSize = SKIN_PIXEL;
    button.SetPressedPicture(SkinSprite("ButtonPressed"));
  }
  if (!source.Find("text")) return SetFields(source, taken, {&image, &button});
  ObjectRef child = SceneObject::Create("Text", ObjectRef(&object));
  RectNode& node = Put<RectNode>(*child);
  node.Stretch(12);
  Label& label = Put<Label>(*child);
  label.SetAlign(TextAlign::Center);
  label.SetBold(true);
  if (const std::string* color = source.Find("textColor")) {
    taken.push_back("textColor");
    label.SetField("color", *color);
  }
  SetFields(source, taken, {&image, &button, &label});
}

void MakeInputField(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  Image& image = Put<Image>(object);
  InputField& field = Put<InputField>(object);
  if (!source.Find("sprite")) {
    image.SetPicture(SkinSprite("Field"));
    image.PixelSize = SKIN_PIXEL;
  }
  SetFields(source, taken, {&image, &field});
}

void MakePanel(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  Image& image = Put<Image>(object);
  image.SetPicture(SkinSprite("Frame"));
  image.PixelSize = SKIN_PIXEL;
  SetFields(source, taken, {&image});
}

void MakeSlider(SceneObject& object, const TemplateNode& source) {
  std::vector<std::string_view> taken;
  PutRect(object, source, taken);
  Image& image = Put<Image>(object);
  Slider& slider = Put<Slider>(object);
  if (!source.Find("sprite")) {
    image.SetPicture(SkinSprite("Field"));
    image.PixelSize = SKIN_PIXEL;
  }
  ObjectRef handle = SceneObject::Create("Handle", ObjectRef(&object));
  RectNode& node = Put<RectNode>(*handle);
  node.SetAnchors({0, 0}, {0, 1});
  node.SetSize({48, 0});
  Image& knob = Put<Image>(*handle);
  knob.SetPicture(SkinSprite("Button"));
  knob.PixelSize = SKIN_PIXEL;
  knob.TakesTouches = false;
  SetFields(source, taken, {&image, &slider});
}

// A small bevelled plate: light from the top left.
SpritePtr Plate(Rgba8 rim, Rgba8 light, Rgba8 fill, Rgba8 dark) {
  constexpr int SIZE = 8;
  Bitmap picture(SIZE, SIZE, fill);
  for (int i = 0; i < SIZE; ++i) {
    picture.Set(1, i, light), picture.Set(i, SIZE - 2, light);
    picture.Set(SIZE - 2, i, dark), picture.Set(i, 1, dark);
  }
  picture.Set(1, 1, fill), picture.Set(SIZE - 2, SIZE - 2, fill);
  for (int i = 0; i < SIZE; ++i)
    picture.Set(0, i, rim), picture.Set(i, 0, rim), picture.Set(SIZE - 1, i, rim), picture.Set(i, SIZE - 1, rim);
  for (int corner : {0, SIZE - 1})
    picture.Set(corner, 0, CLEAR.ToRgba8()), picture.Set(corner, SIZE - 1, CLEAR.ToRgba8());
  return std::make_shared<Sprite>("", Texture::Create(picture), Rect{0, 0, SIZE, SIZE}, Vec2(0.5f), Border{3, 3, 3, 3});
}

}  // namespace

SpritePtr SkinSprite(const std::string& name) {
  std::string path = "Ui/" + name;
  if (SpritePtr sprite = Resources::Find<Sprite>(path)) return sprite;
  constexpr Rgba8 RIM{22, 24, 31, 255};
  SpritePtr plate = name == "Button" ? Plate(RIM, {183, 187, 192, 255}, {116, 121, 135, 255}, {86, 90, 104, 255})
                    : name == "ButtonPressed" ? Plate(RIM, {59, 61, 77, 255}, {86, 90, 104, 255}, {116, 121, 135, 255})
                    : name == "Field"         ? Plate(RIM, {22, 24, 31, 255}, {42, 46, 58, 255}, {67, 74, 92, 255})
                                              : Plate(RIM, {106, 116, 144, 255}, {67, 74, 92, 255}, {42, 46, 58, 255});
  Resources::Provide(path, plate);
  return plate;
}

void RegisterWidgets() {
  for (const char* name : {"Button", "ButtonPressed", "Field", "Frame"}) SkinSprite(name);  // templates may name them
  RegisterElement("Screen", MakeScreen);
  RegisterElement("Node", MakeNode);
  RegisterElement("Panel", MakePanel);
  RegisterElement("Image", MakePlain<Image>);
  RegisterElement("Label", MakePlain<Label>);
  RegisterElement("Button", MakeButton);
  RegisterElement("InputField", MakeInputField);
  RegisterElement("Slider", MakeSlider);
  RegisterElement("ScrollView", MakePlain<ScrollView>);
  RegisterElement("RecyclingGrid", MakePlain<RecyclingGrid>);
  RegisterElement("Scrollbar", MakePlain<Scrollbar>);
  RegisterElement("Toggle", MakePlain<Toggle>);
  RegisterElement("DropDown", MakePlain<DropDown>);
  RegisterElement("Backdrop", MakePlain<Backdrop>);
  RegisterComponent<ToggleGroup>("ToggleGroup");
  RegisterComponent<PressHold>("PressHold");
  RegisterComponent<Mask>("Mask");
  RegisterElement("VerticalLayout", MakePlain<VerticalLayout>);
  RegisterElement("HorizontalLayout", MakePlain<HorizontalLayout>);
  RegisterElement("GridLayout", MakePlain<GridLayout>);
  RegisterComponent<Canvas>("Canvas");
  RegisterComponent<RectMask>("RectMask");
  RegisterComponent<LayoutElement>("LayoutElement");
}

}  // namespace Qel::Engine
