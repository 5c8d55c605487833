/*
 * Carries a screen through its life: Create builds its object and leaves it hidden, Open shows it
 * above its siblings, Close hides it, and Destroy removes it. Derived screens add their own part
 * in OnCreate and OnDestroy. Subscriptions in _whileOpen end with Close, those in _whileThere with
 * Destroy. Inner panels are opened through the UIManager with the same options, and are closed
 * with their owner. A screen that comes by itself keeps its controls asleep until the player's
 * hands have rested.
 */
#include "ui/framework/Panel.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/gfx/Sprite.h"
#include "engine/input/Rest.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

namespace {

struct PanelRoutines final : Engine::Component {};  // runs routines until the screen's object is inactive

}  // namespace

// OnDestroy is not called here, since the derived part is gone by now. A screen that relies on it
// has to go through Destroy.
Panel::~Panel() {
  if (_root) Engine::Destroy(_root);
}

void Panel::Create(const Engine::ObjectRef& parent) {
  const std::string name = ToString(Type());
  const Engine::TemplatePtr source = Engine::Resources::Find<Engine::Template>("UI/" + name);
  // Without a template the screen gets an empty object, so derived code must expect its parts to
  // be missing.
  _root = source ? Engine::Instantiate(*source, parent, {.Name = name}) : Engine::SceneObject::Create(name, parent);
  if (!source) Engine::Log::Warning("The screen " + name + " has no template");
  Engine::RectNode::Of(*_root);
  _runner = _root->Add<PanelRoutines>();
  if (const Engine::ObjectRef part = Engine::FindPart(_root, "Back"); part && part->Find<Engine::Button>()) {
    const Engine::Ref<Engine::Button> back = part->Find<Engine::Button>();
    back->IsWayOut = true;
    WhileThere(back->Clicked.Subscribe([] { UIManager::Instance().RaiseBackClicked(); }));
  }
  OnCreate();
  _root->SetActive(false);
}

void Panel::Destroy() {
  if (!_root) return;
  // Runs while the object and its parts are still there. Afterwards _root is empty, and a second
  // call returns at once.
  OnDestroy();
  _whileOpen.clear();
  _whileThere.clear();
  Engine::Destroy(std::exchange(_root, {}));
}

// --- Opening and closing

void Panel::Open(PanelParams options) {
  _options = std::move(options);
  _isOpen = true;
  _root->SetActive(true);
  // The last sibling lies on top: among 4 children this is index 3.
  if (const Engine::ObjectRef parent = _root->Parent()) _root->SetSiblingIndex(parent->ChildCount() - 1);
  if (PlayerCanMoveWhileOpen()) UIManager::Instance().SetInGameplay(true);
  OpenInnerPanels();
  AdjustForScreen();
  // With the same options it only is back from below another screen.
  if (ComesByItself() && !_awaitsRest && (!_options || _options != _seen)) StartRoutine(AwaitRest());
}

Engine::Routine Panel::AwaitRest() {
  _awaitsRest = true;
  // Only controls that can be used now are put to sleep and remembered. One that the screen itself
  // has switched off stays off after WakeControls.
  for (const auto& control : _root->FindAll<Engine::Control>(false))
    if (control->IsInteractable()) control->SetInteractable(false), _asleep.push_back(control);
  co_await Engine::HandsRest(LongestRest());
  // Noted only after the rest. If the screen closes earlier, it waits again when it opens with the
  // same options.
  _seen = _options;
  WakeControls();
  Engine::Ui::EndPause();
}

void Panel::WakeControls() {
  _awaitsRest = false;
  // The list is emptied before the loop, so a second call wakes nothing. Controls that have gone
  // since are skipped.
  for (const auto& control : std::exchange(_asleep, {}))
    if (control) control->SetInteractable(true);
}

void Panel::Close(bool bySystemButton) {
  // The flag falls first, so a second call, even from an inner panel that is just closing, does
  // nothing.
  if (!std::exchange(_isOpen, false)) return;
  _whileOpen.clear();
  // Hiding the object ends AwaitRest midway, so the controls must be woken here or they would stay
  // asleep.
  WakeControls();
  if (PlayerCanMoveWhileOpen()) UIManager::Instance().SetInGameplay(false);
  for (size_t i = 0; i < InnerPanels.size(); ++i)  // closing one may add others
    if (Panel* inner = InnerPanels[i].second.Panel) inner->CloseAnyway(bySystemButton);
  if (_root) _root->SetActive(false);
}

// A derived Close that throws must not leave the screen open, nor stop the others from closing.
// The base then finishes the work, and does nothing if it had already run.
void Panel::CloseAnyway(bool bySystemButton) {
  try {
    Close(bySystemButton);
  } catch (const std::exception& failure) {
    Core::DebugQel::LogException(failure);
    Panel::Close(bySystemButton);
  }
}

void Panel::OpenInnerPanels() {
  for (size_t i = 0; i < InnerPanels.size(); ++i) UIManager::Instance().Show(InnerPanels[i].first, _options);
}

void Panel::AdjustForScreen() {
  Engine::RectNode& node = Engine::RectNode::Of(*_root);
  // The whole area comes first, then the safe area for the part that needs it. The layout is
  // rebuilt at the end, so that sizes are right when Open returns.
  node.Stretch();
  if (const Engine::ObjectRef part = AdjustForSafeArea()) AdjustRectTransformForSafeArea(Engine::RectNode::Of(*part));
  Engine::Ui::RebuildNow(node);
}

// Gives null for a type that is not among the inner panels. Do not keep the pointer while panels
// are added, which may move the entries.
InnerPanelContainer* Panel::FindInner(PanelType type) {
  const auto found = std::ranges::find(InnerPanels, type, &std::pair<PanelType, InnerPanelContainer>::first);
  return found == InnerPanels.end() ? nullptr : &found->second;
}

// A way into the game is a closing sign at the right end of the header, any other a back sign at
// its left end. Nothing changes unless the button lies in one of these two parts.
void Panel::ShowWayOut(bool leadsIntoGame) const {
  const Engine::ObjectRef back = Engine::FindPart(_root, "Back");
  const Engine::ObjectRef left = Engine::FindPart(_root, "HeaderLeft"), right = Engine::FindPart(_root, "HeaderRight");
  const Engine::ObjectRef place = leadsIntoGame ? right : left;
  if (!back || !left || !right || (back->Parent() != left && back->Parent() != right)) return;
  if (back->Parent() != place) back->SetParent(place, false);
  // Follows the change of parent, so the count includes the button: beside 2 others it is 3, and
  // the button gets index 2.
  back->SetSiblingIndex(leadsIntoGame ? place->ChildCount() - 1 : 0);
  Engine::Ref<Engine::Image> sign;
  Engine::Bind(back, "Icon", sign);
  sign->SetPicture(Engine::Resources::Load<Engine::Sprite>(leadsIntoGame ? "Ui/Close" : "Ui/Back"));
}

// --- Helpers for derived screens

void Panel::AddInnerPanels(std::initializer_list<PanelType> types) {
  // Types that are not registered are left out, so a screen can name panels that may not exist.
  for (const PanelType type : types)
    if (UIManager::Instance().Has(type)) InnerPanels.push_back({type, {}});
}

// The subscription lasts until Destroy. Call this once, from OnCreate: called at each opening, one
// press would run the action several times.
void Panel::OnClick(std::string_view path, std::function<void()> run) {
  Engine::Ref<Engine::Control> control;
  Bind(path, control);
  if (control) WhileThere(control->Clicked.Subscribe(std::move(run)));
}

void Panel::OnClickShow(std::string_view path, PanelType screen, std::function<PanelParams()> options) {
  Engine::Ref<Engine::Button> button;
  Bind(path, button);
  if (!button) return;
  // A button whose screen is not registered is hidden, since it would lead nowhere.
  if (!UIManager::Instance().Has(screen)) return button->Object().SetActive(false);
  // The options are made at the press and not now, so they show the state of that moment.
  WhileThere(button->Clicked.Subscribe(
      [screen, options = std::move(options)] { UIManager::Instance().Show(screen, options ? options() : nullptr); }));
}

void Panel::PressPart(std::string_view path) const {
  Engine::Ref<Engine::Button> button;
  Bind(path, button);
  if (button && button->Object().IsActive()) button->Press();
}

void Panel::SetShown(std::string_view path, bool on) const {
  Engine::ObjectRef part;
  Bind(path, part);
  if (part) part->SetActive(on);
}

void Panel::SetText(std::string_view path, const std::string& text) const {
  Engine::Ref<Engine::Label> label;
  Bind(path, label);
  if (label) label->SetText(text);
}

// For text that must not be read as markup, such as names that players typed.
void Panel::SetPlainText(std::string_view path, const std::string& text) const {
  Engine::Ref<Engine::Label> label;
  Bind(path, label);
  if (label) label->SetPlainText(text);
}

void Panel::SetInteractable(std::string_view path, bool on) const {
  Engine::Ref<Engine::Control> control;
  Bind(path, control);
  if (control) control->SetInteractable(on);
}

// Needs the runner that Create adds. The routine ends when the screen is hidden.
Engine::RunRef Panel::StartRoutine(Engine::Routine routine) { return _runner->StartRoutine(std::move(routine)); }

}  // namespace Qel::Quarvo
