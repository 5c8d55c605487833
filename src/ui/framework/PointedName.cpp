/*
 * Shows the name of the marked or pointed control in the alert banner once it has stayed the same
 * for 0.3 s. Update is built to be called again and again: it picks the control, the mark before
 * the pointer, restarts the wait on a change, then shows, replaces or prolongs the text. _shown
 * keeps the text last put up, and Forget goes by it to take down that text alone.
 */
#include "ui/framework/PointedName.h"

#include <utility>

#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/ui/Control.h"
#include "engine/ui/Ui.h"
#include "ui/dialogs/Notices.h"
#include "ui/framework/UIManager.h"
#include "ui/items/BaseItemViewer.h"
#include "ui/widgets/Hint.h"

namespace Qel::Quarvo {

namespace {

constexpr double PATIENCE = 0.3, REFRESH = 1;  // s; the banner would go after 2

Engine::Ref<Engine::Control> UnderPointer() {
  const bool isFree = Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard && !Engine::Mouse::IsCaptured();
  return isFree ? Engine::Ui::ControlAt(Engine::Mouse::Position()) : Engine::Ref<Engine::Control>();
}

std::string NameOf(Engine::Control& control) {
  if (const auto hint = control.Object().Find<Hint>(); hint && !hint->Text.empty()) {
    // An @ marks a key: "@Jump" asks the text source for "Jump". Without a source the text is
    // returned as it stands, with the @.
    Engine::ITextSource* texts = hint->Text.starts_with('@') ? Engine::Ui::TextSource() : nullptr;
    return texts ? texts->Text(std::string_view(hint->Text).substr(1)) : hint->Text;
  }
  const auto cell = control.Object().Find<BaseItemViewer>();
  return cell ? cell->BaseItemViewer::GetItemDescription() : std::string();  // a group is called after its first item
}

AlertPanel* Banner() { return dynamic_cast<AlertPanel*>(UIManager::Instance().GetPanel(PanelType::AlertPanel)); }

}  // namespace

void PointedName::Forget() {
  AlertPanel* banner = _shown.empty() ? nullptr : Banner();
  // Another message may have taken the banner since, and that one has to stay.
  if (banner && banner->Says(_shown)) banner->Close(false);
  _shown.clear();
}

void PointedName::Update(const Engine::Ref<Engine::Control>& marked) {
  const double now = Engine::Time::Real();
  const Engine::Ref<Engine::Control> control = marked ? marked : UnderPointer();
  if (control != _control) {
    Forget();
    _control = control;
    _since = now;
  }
  if (!control || now - _since < PATIENCE || !UIManager::Instance().Has(PanelType::AlertPanel)) return;
  const std::string name = NameOf(*control);  // it may show something else by now
  AlertPanel* banner = Banner();
  if (name != _shown) {
    Forget();
    // Forget has emptied _shown, so later calls come here again and the name appears once the
    // banner is free.
    if (name.empty() || (banner && banner->IsOpen())) return;  // another message comes first
    UIManager::Instance().Show(PanelType::AlertPanel, AlertPanelOptions(name));
    _shown = name;
    _shownAt = now;
  } else if (banner && banner->Says(_shown) && now - _shownAt >= REFRESH) {
    banner->Stay();
    _shownAt = now;
  }
}

}  // namespace Qel::Quarvo
