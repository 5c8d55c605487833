// Recommends other products in the menu. Whenever the menu opens it downloads the pictures of one more product, and
// shows one whose pictures are there.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "shell/ports/IPromoManager.h"
#include "shell/records/ServiceAnswers.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PromoManager final : public IPromoManager {
 public:
  explicit PromoManager(IServiceLocator& container);

  PromoPtr ActivePromo() const override { return _activePromo; }
  void GetPromoData() override;

 private:
  void OnInjectedMenu();
  void OnPromosReceived(const PromoViewModel& answer);
  Engine::Routine DownloadAndChoose();
  Engine::Routine Download(Promo promo);
  Engine::Routine Show(Promo promo);

  IServiceLocator& _container;
  std::vector<Promo> _promos;
  bool _isListThere = false, _resumeGetPromoData = false, _isRunning = false;
  PromoPtr _activePromo;
  Core::Subscriptions _subscriptions;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
