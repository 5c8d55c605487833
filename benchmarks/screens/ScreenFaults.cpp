/*
 * Finds faults in the layout of an open screen and returns them as sentences that name each object
 * by its path. FaultsOf begins with the texts, adds pictures that stick out of their buttons, then
 * collects the pressable controls and checks their size, the window edges and each pair for
 * overlap. Last it follows the arrow keys from the entry control to see which controls they miss.
 * Rectangles are compared in pixels, so lengths in units are scaled first. An empty result means
 * that none of these checks found anything.
 */
#include "benchmarks/screens/ScreenFaults.h"

#include <algorithm>
#include <typeinfo>

#include "engine/gfx/Sprite.h"
#include "engine/platform/Screen.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Scrollbar.h"
#include "engine/ui/Ui.h"
#include "ui/framework/ScreenKeys.h"

namespace Qel::Quarvo {

using Engine::ObjectRef;
using Engine::Rect;
using Engine::Ref;
using Engine::Vec2;

namespace {

constexpr float FINGER = 96;   // units
constexpr float SLACK = 1.5f;  // pixels: edges are rounded

// The top itself is left out: a Text in a Row right under the screen gives "Row/Text".
std::string PathOf(const ObjectRef& object, const ObjectRef& top) {
  std::string path = object->Name;
  for (ObjectRef above = object->Parent(); above && above != top; above = above->Parent())
    path = above->Name + "/" + path;
  return path;
}

struct Place {
  ObjectRef Object;
  Rect Whole;
  bool IsCut;  // by a list that scrolls: part of it may lie outside
};

// Controls that can be pressed, as far as they are seen.
void Collect(const ObjectRef& object, std::optional<Rect> clip, std::vector<Place>& places) {
  // Returning early here and below leaves out the whole subtree, not just this object.
  if (!object->IsActive()) return;
  const Ref<Engine::RectNode> node = object->Find<Engine::RectNode>();
  const Ref<Engine::Canvas> canvas = object->Find<Engine::Canvas>();
  // A canvas that is off or lets touches through has nothing to press in it, whatever its children
  // are.
  if (canvas && (!canvas->Enabled || !canvas->BlocksInput)) return;
  const Ref<Engine::Control> control = object->Find<Engine::Control>();
  const bool isList = dynamic_cast<Engine::ScrollView*>(control.Get()) != nullptr;
  if (dynamic_cast<Engine::Scrollbar*>(control.Get())) return;                 // may be small: the list scrolls, too
  // typeid asks for the exact type. A dynamic_cast would also match the classes derived from
  // Control, such as buttons, and drop them all.
  const bool isBare = control && typeid(*control) == typeid(Engine::Control);  // a plain Control only blocks touches
  if (node && control && !isList && !isBare && control->IsInteractable()) {
    const Rect whole = node->PixelRect();
    // Inside a list, rows scrolled wholly out of sight are skipped, but one that is partly seen is
    // kept with its full rectangle. Outside a list all are kept, so that FaultsOf can report those
    // beyond the window.
    if (!clip || clip->Overlaps(whole)) places.push_back({object, whole, clip.has_value()});
  }
  // Holds for the children alone: clip is a copy, so siblings of the list keep the caller's.
  if (node && isList) clip = node->PixelRect();
  for (int i = 0; i < object->ChildCount(); ++i) Collect(object->ChildAt(i), clip, places);
}

// An object counts as below itself.
bool IsBelow(ObjectRef object, const ObjectRef& above) {
  for (; object; object = object->Parent())
    if (object == above) return true;
  return false;
}

// Whether a text reaches beyond its button, as a row in it can. The name of a key may stand on the edge.
bool LeavesItsButton(const Engine::Label& label) {
  // Climbs to the nearest button and judges by that one alone. Meeting an object named Key first,
  // or no button at all, counts as no fault.
  for (ObjectRef above = label.Object().Parent(); above && above->Name != "Key"; above = above->Parent()) {
    if (!above->Find<Engine::Button>()) continue;
    const Rect text = Engine::RectNode::Of(label.Object()).PixelRect();
    const Rect button = Engine::RectNode::Of(*above).PixelRect();
    // Compares the left and right sides only. With a button from 100 to 300, a text that ends at
    // 301 passes and one that ends at 302 does not.
    return text.X < button.X - SLACK || text.Max().x > button.Max().x + SLACK;
  }
  return false;
}

// A picture with edges set counts as a frame. Null is allowed and is none, so callers can pass
// what Find gave them.
bool IsFrame(const Engine::Image* image) {
  return image && image->Picture() && image->Picture()->Edges() != Engine::Border();
}

// Names pictures that reach beyond their button. A frame around it may do so, and a plate on its edge, as the name of a
// key has it, with what lies in it.
void FindPicturesOutside(const ObjectRef& screen, std::vector<std::string>& faults) {
  for (const Ref<Engine::Visual>& picture : screen->FindAll<Engine::Visual>(false)) {
    const auto* image = dynamic_cast<Engine::Image*>(picture.Get());
    // Leaves out native images and frames, and also visuals that are neither Image nor RawImage,
    // such as labels.
    if (image ? image->IsNative || IsFrame(image) : !dynamic_cast<Engine::RawImage*>(picture.Get())) continue;
    ObjectRef above = picture->Object().Parent();
    // Stops at the first button or framed image. If that is a frame without a button, the picture
    // lies on a plate and is not measured against a button further up.
    while (above && !above->Find<Engine::Button>() && !IsFrame(above->Find<Engine::Image>().Get()))
      above = above->Parent();
    if (!above || !above->Find<Engine::Button>()) continue;
    const Rect place = picture->Node().PixelRect(), button = Engine::RectNode::Of(*above).PixelRect();
    if (place.X < button.X - SLACK || place.Y < button.Y - SLACK || place.Max().x > button.Max().x + SLACK ||
        place.Max().y > button.Max().y + SLACK)
      faults.push_back(PathOf(ObjectRef(&picture->Object()), screen) + " leaves its button");
  }
}

}  // namespace

std::vector<std::string> TextFaultsOf(const ObjectRef& screen) {
  std::vector<std::string> faults;
  // Empty labels are skipped, as they show nothing that could be cut.
  for (const Ref<Engine::Label>& label : screen->FindAll<Engine::Label>(false))
    if (!label->ShownText().empty() && (!label->FitsIn() || LeavesItsButton(*label)))
      faults.push_back("the text of " + PathOf(ObjectRef(&label->Object()), screen) + " does not fit: \"" +
                       label->ShownText() + "\"");
  return faults;
}

std::vector<std::string> FaultsOf(const ObjectRef& screen) {
  std::vector<std::string> faults = TextFaultsOf(screen);
  FindPicturesOutside(screen, faults);
  std::vector<Place> places;
  Collect(screen, {}, places);
  const Engine::PixelSize size = Engine::Screen::Size();
  // The least size in pixels, less the rounding: at a scale of 0.5 this is 96 * 0.5 - 1.5 = 46.5.
  // The message divides by the scale again to speak in units.
  const float finger = FINGER * Engine::Ui::ScaleFactor() - SLACK;
  for (size_t i = 0; i < places.size(); ++i) {
    const Place& place = places[i];
    const std::string name = PathOf(place.Object, screen);
    const Rect& rect = place.Whole;
    if (rect.Width < finger || rect.Height < finger)
      faults.push_back(name +
                       " is too small for a finger: " + std::to_string(int(rect.Width / Engine::Ui::ScaleFactor())) +
                       " x " + std::to_string(int(rect.Height / Engine::Ui::ScaleFactor())) + " units");
    // Controls in a list are exempt, since scrolling can bring them into view.
    if (!place.IsCut && (rect.X < -SLACK || rect.Y < -SLACK || rect.Max().x > float(size.Width) + SLACK ||
                         rect.Max().y > float(size.Height) + SLACK))
      faults.push_back(name + " leaves the window");
    // Each pair is met once. Collect adds a parent before its children, so only the later control
    // can lie in the earlier one, and IsBelow need not be asked the other way round.
    for (size_t j = i + 1; j < places.size(); ++j) {
      const Rect& other = places[j].Whole;
      const Vec2 low(std::max(rect.X, other.X), std::max(rect.Y, other.Y));
      const Vec2 high(std::min(rect.Max().x, other.Max().x), std::min(rect.Max().y, other.Max().y));
      // The shared area has to exceed the slack both ways: X ranges 0 to 100 and 99 to 200 share
      // one pixel, which is no fault. The test below also skips pairs with just one control in a
      // list, as the hidden part of a row may reach under its neighbours.
      const bool overlaps = high.x - low.x > SLACK && high.y - low.y > SLACK;
      // A button may lie in another one, such as the cross in a row.
      if (overlaps && place.IsCut == places[j].IsCut && !IsBelow(places[j].Object, place.Object))
        faults.push_back(name + " and " + PathOf(places[j].Object, screen) + " overlap");
    }
  }
  // The arrow keys must lead to all controls.
  const std::vector<ScreenKeys::Control> all = ScreenKeys::MarkableIn(screen);
  std::vector<ScreenKeys::Control> reached;
  // Without an entry nothing is reached, and each control in the list is then reported.
  if (const ScreenKeys::Control first = ScreenKeys::EntryOf(all)) reached.push_back(first);
  // The list grows while it is walked, hence the index instead of iterators. A control is added
  // once at most, so the walk ends.
  for (size_t i = 0; i < reached.size(); ++i)
    for (const Vec2 direction : {Vec2(1, 0), Vec2(-1, 0), Vec2(0, 1), Vec2(0, -1)})
      if (const ScreenKeys::Control next = ScreenKeys::NextTo(reached[i], all, direction);
          next && std::ranges::find(reached, next) == reached.end())
        reached.push_back(next);
  // Being reached from the entry by some chain of moves is enough; a way back is not asked for.
  for (const ScreenKeys::Control& control : all)
    if (std::ranges::find(reached, control) == reached.end())
      faults.push_back(PathOf(ObjectRef(&control->Object()), screen) + " cannot be reached with the arrow keys");
  return faults;
}

}  // namespace Qel::Quarvo
