/*
 * Shows the chosen entry and builds the list to choose from anew each time it opens. The list is
 * an object of its own with a canvas, not a child of the control. One list can be open at a time,
 * for all controls together: openList and openOwner tell which, and Open() closes the one before.
 * Choices by the player, by keys and by code all go through SetSelected().
 */
#include "engine/ui/DropDown.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Ui.h"

namespace Qel::Engine {
namespace {

constexpr int ON_TOP = 30000;  // order of the list's canvas
constexpr float MARGIN = 16;   // units that the list keeps from the edge of the screen

// The open list, and whose it is. Screens ask in every frame.
ObjectRef openList;
Ref<DropDown> openOwner;

}  // namespace

void DropDown::SetEntries(std::vector<std::string> entries) {
  _entries = std::move(entries);
  // The choice is kept by its index, not by its text: index 4 is dropped when four entries are
  // left.
  if (_selected >= int(_entries.size())) _selected = -1;
  Close();
  Show();
}

void DropDown::SetSelected(int index) {
  // Without entries both limits are -1, so any index becomes "none".
  index = std::clamp(index, -1, int(_entries.size()) - 1);
  if (index == _selected) return;
  SetSilently(index);
  Changed.Raise(index);
}

void DropDown::SetSilently(int index) {
  _selected = std::clamp(index, -1, int(_entries.size()) - 1);
  Show();
}

void DropDown::Show() {
  // Entries may be set before there is an object to look in; OnCreate() shows them later.
  if (Life() == LifeId()) return;
  const ObjectRef child = Object().Child("Text");
  if (const Ref<Label> text = child ? child->Find<Label>() : Ref<Label>())
    text->SetText(_selected < 0 ? std::string() : _entries[size_t(_selected)]);
}

void DropDown::OnClick() {
  // A handler may destroy the control on the way, so it is asked for again before the event.
  const Ref<DropDown> self(this);
  IsOpen() ? Close() : Open();
  if (self) Clicked.Raise();
}

void DropDown::Open() {
  CloseOpen();
  const TemplatePtr listSource = Resources::Load<Template>(_listPath);
  const TemplatePtr entrySource = Resources::Load<Template>(_entryPath);
  if (_entries.empty() || !listSource || !entrySource) return;

  _list = SceneObject::Create("DropDown");
  _list->Add<Canvas>()->SortOrder = ON_TOP;
  openList = _list;
  openOwner = this;
  // Fills the screen and takes the presses beside the list. It is created before the frame, since
  // in a canvas newer objects lie on top.
  const ObjectRef behind = SceneObject::Create("Behind", _list);
  RectNode::Of(*behind).Stretch();
  // The subscriptions of the last list end here and not in Close(), which itself runs inside one
  // of them.
  _choices.clear();
  _choices.push_back(behind->Add<Control>()->Clicked.Subscribe([this] { Close(); }));

  const ObjectRef frame = Instantiate(*listSource, _list, {.Name = "List"});
  const Ref<ScrollView> view = frame->Find<ScrollView>(true);
  const ObjectRef content = view && view->Content() ? ObjectRef(&view->Content()->Object()) : frame;
  for (int i = 0; i < int(_entries.size()); ++i) {
    const ObjectRef entry = Instantiate(*entrySource, content, {.Name = std::to_string(i)});
    const ObjectRef label = entry->Child("Text");
    if (const Ref<Label> text = label ? label->Find<Label>() : Ref<Label>()) text->SetText(_entries[size_t(i)]);
    if (const Ref<Control> button = entry->Find<Control>())
      _choices.push_back(button->Clicked.Subscribe([this, i] {
        // IsOpen() is false already when Changed is raised.
        Close();
        SetSelected(i);
      }));
  }

  // The list opens below the control, or above it where there is more room.
  const float unit = Ui::ScaleFactor();
  const Rect own = Object().Find<RectNode>()->PixelRect(), screen = Ui::SafeArea();
  const Vec2 low = own.Min() / unit, high = own.Max() / unit;
  RectNode& node = RectNode::Of(*frame);
  // The width comes first, and then the rebuild, so that the heights below are those at the final
  // width.
  node.SetSize({high.x - low.x, node.Size().y});
  Ui::RebuildNow(node);
  // What the frame needs around its view: a frame of 220 with a view of 200 leaves 20, and with
  // entries of 300 in all, 320 are wanted.
  const float frameHeight = node.LocalRect().Height - (view ? RectNode::Of(view->Object()).LocalRect().Height : 0);
  const float wanted = RectNode::Of(*content).LocalRect().Height + frameHeight;
  const float below = low.y - screen.Y - MARGIN, above = screen.Max().y - high.y - MARGIN;
  // With 320 wanted, 200 below and 500 above, it opens above. With 400 below it stays below, even
  // if there is more room above.
  const bool isBelow = below >= wanted || below >= above;
  node.SetAnchors(Vec2(0), Vec2(0));
  // The pivot is the edge that touches the control, so the list grows away from it.
  node.SetPivot({0, isBelow ? 1.0f : 0.0f});
  node.SetSize({high.x - low.x, std::min(wanted, isBelow ? below : above)});
  node.SetAnchoredPosition({low.x, isBelow ? low.y : high.y});
}

void DropDown::Close() {
  if (!_list) return;
  Destroy(_list);
  _list = {};
}

ObjectRef DropDown::OpenList() { return openList; }

bool DropDown::CloseOpen() {
  if (!openList) return false;
  // Through its owner where there is one, so that the owner forgets the list too.
  if (openOwner)
    openOwner->Close();
  else
    Destroy(openList);
  return true;
}

bool DropDown::StepBy(int steps) {
  if (_entries.empty()) return false;
  // From "none" a step in either direction leads to the first entry. At the ends the choice stays,
  // but the key still counts as used.
  SetSelected(std::clamp(_selected + steps, 0, int(_entries.size()) - 1));
  return true;
}

bool DropDown::SetField(std::string_view name, std::string_view value) {
  if (name == "list")
    _listPath = value;
  else if (name == "entry")
    _entryPath = value;
  else
    return Button::SetField(name, value);
  return true;
}

}  // namespace Qel::Engine
