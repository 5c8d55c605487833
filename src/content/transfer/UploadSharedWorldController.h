// Uploads worlds: one of the player's own, or the one that he plays.
#pragma once

#include "content/transfer/UploadSharedControllerBase.h"
#include "engine/frame/Life.h"
#include "shell/GameData.h"

namespace Qel::Quarvo {

// Makes the record of an uploaded map for rounds, without any players. The caller writes the record.
void CompleteMinigameWorldData(GameData& world, MultiplayerType type);

class UploadSharedWorldController final : public UploadSharedControllerBase<GameData> {
 public:
  using UploadSharedControllerBase::UploadSharedControllerBase;

  void Upload(const std::shared_ptr<GameData>& data, bool needSave,
              UploadStatePhaseCompleteDelegate onComplete) override;

 protected:
  RestRequest Initialize(const GameData& data, int32_t size, Initialized done) override;
  RestRequest Complete(const std::string& id, const std::string& iconDigest, Completed done) override;
  bool IsScreenshot(const Path& file) const override;
  bool IsPackTemporary() const override { return true; }
  CancelStrategy StopUploadStrategy() const override { return CancelStrategy::StopUploadWorld; }

 private:
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
