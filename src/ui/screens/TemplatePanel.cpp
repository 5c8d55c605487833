/*
 * Builds the screen from its template at the first opening and afterwards only switches that one
 * object on and off, so what OnMade has bound stays valid until the destructor.
 */
#include "ui/screens/TemplatePanel.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"

namespace Qel::Quarvo {

TemplatePanel::~TemplatePanel() {
  if (_root) Engine::Destroy(_root);
}

void TemplatePanel::OnOpen(const std::any& options) {
  if (!_root) {
    const Engine::TemplatePtr source = Engine::Resources::Load<Engine::Template>(_path);
    // _root stays null, so the next opening tries again.
    if (!source) return;
    _root = Engine::Instantiate(*source, {}, {.Name = ToString(Type())});
    OnMade();
  }
  OnShow(options);
  _root->SetActive(true);
  OnShown();
}

void TemplatePanel::OnClose(bool) {
  if (_root) _root->SetActive(false);
}

}  // namespace Qel::Quarvo
