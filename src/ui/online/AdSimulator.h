// Adverts without a network, for trying what comes with them: `./play --adverts`. A banner is a strip at the upper
// edge, the others cover the screen until they are closed. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "engine/platform/ports/IAds.h"
#include "engine/scene/Ref.h"

namespace Qel::Quarvo {

class AdSimulator final : public Engine::IAds {
 public:
  ~AdSimulator() override;

  bool IsAvailable() const override { return true; }
  void Start(const Account& account) override;
  bool IsReady(Kind kind) const override { return kind != Kind::Skippable; }
  void Cache(Kind kind) override { Happened.Raise(kind, Sign::Loaded); }
  bool Show(Kind kind) override;
  void Hide(Kind kind) override;
  int BannerHeight() const override;

 private:
  void Build();
  void Close(Kind kind, Sign end);

  Engine::ObjectRef _root;
  std::vector<Engine::Subscription> _clicks;
};

}  // namespace Qel::Quarvo
