// Both hands of the player here: the one that he sees himself, and that of his body. What is held is shown in both; the
// current one follows the camera. Main thread.
#pragma once

#include <memory>

#include "input/hands/BaseHandController.h"

namespace Qel::Quarvo {

class FPHandController;

class HandsController {
 public:
  virtual ~HandsController() = default;

  virtual BaseHandController& CurrentHand() = 0;
  virtual FPHandController& FpHand() = 0;
  virtual std::shared_ptr<Item> ItemInHand() const = 0;
  virtual void SetItem(const std::shared_ptr<Item>& item) = 0;
  virtual void SetLight(uint8_t light) = 0;
  virtual void ShowShieldLeft(bool show) = 0;
  virtual void SetCamTypeTp() = 0;  // the body's hand, whatever the camera does
  virtual void ResetCamType() = 0;

  virtual void PlayPutAnimation() = 0;
  virtual void PlayAttackAnimation() = 0;
  virtual void PlayDigAnimation(bool on) = 0;
  virtual void PlayEatAnimation(bool on) = 0;
  virtual void PlayBowShootAnimation(bool shooting, float charge) = 0;
  virtual void PlayTridentShootAnimation(bool on) = 0;
  virtual void PlayCrossbowShootAnimation(bool arming, bool shooting, float charge,
                                          const std::shared_ptr<Item>& projectile) = 0;
};

}  // namespace Qel::Quarvo
