// Downloads worlds, each into the folder of its id.
#pragma once

#include "content/transfer/DownloadControllerBase.h"
#include "persistence/worlds/ISerializeWorldHandler.h"
#include "shell/GameData.h"

namespace Qel::Quarvo {

// The caller gets a downloaded world only when its record has been written.
class DowloadWorldCompletedTask final : public DownloadCompletedTask<GameData, SharedWorldInfo>,
                                        public ISerializeWorldHandler {
 public:
  using DownloadCompletedTask::DownloadCompletedTask;

  void Execute(const Path& folder) override;
  void OnWorldSerializationCompleted() override { Result = _gameData; }

 private:
  std::shared_ptr<GameData> _gameData;
};

class DownloadWorldController final : public DownloadControllerBase<GameData, SharedWorldInfo> {
 public:
  using DownloadControllerBase::DownloadControllerBase;

  // Downloads a world. From the second one on, an advert may come first; never for maps of rounds.
  bool Download(ItemPtr data, const SharedWorldInfo& dataInfo, Completed onComplete,
                DownloadOptions options = {}) override;

 protected:
  Path GetDataPath(const GameData& data, bool caching) const override;
  Path GetDataFilePath(const std::string& pakFileName, const std::string& fileName, const GameData& data,
                       bool caching) const override;
  UIElement GetDowloadingMessage() const override { return UIElement::DownloadingWorld; }
  CancelStrategy StopDownloadStrategy() const override { return CancelStrategy::StopDownloadWorld; }
  CancelStrategy StopUnpackingStrategy() const override { return CancelStrategy::StopUnpackingWorld; }
  Quarvo::WebClientHelper WebClientHelper() const override { return DownloadHelper::WebClient; }
  std::shared_ptr<CompletedTask> DownloadCompleted(ItemPtr data, const SharedWorldInfo& dataInfo, Completed onComplete,
                                                   bool caching) override;
};

}  // namespace Qel::Quarvo
