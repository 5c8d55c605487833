// A screen made from a template. The first opening makes it, closing hides it. Main thread.
#pragma once

#include <string>

#include "engine/scene/SceneObject.h"
#include "ui/Panel.h"

namespace Qel::Quarvo {

class TemplatePanel : public Panel {
 public:
  explicit TemplatePanel(std::string path) : _path(std::move(path)) {}  // "UI/StartScreen"
  ~TemplatePanel() override;

 protected:
  virtual void OnMade() {}                             // once: find the parts, listen to them
  virtual void OnShow(const std::any& /*options*/) {}  // before it is seen
  virtual void OnShown() {}

  const Engine::ObjectRef& Root() const { return _root; }

 private:
  void OnOpen(const std::any& options) final;
  void OnClose(bool bySystemButton) override;

  const std::string _path;
  Engine::ObjectRef _root;
};

}  // namespace Qel::Quarvo
