// Downloads building plans, to the player's own or into the cache of plans that are only looked at.
#pragma once

#include "blueprints/model/Blueprint.h"
#include "content/transfer/DownloadControllerBase.h"

namespace Qel::Quarvo {

class DownloadBlueprintController final : public DownloadControllerBase<Blueprint, SharedBlueprintInfo> {
 public:
  using DownloadControllerBase::DownloadControllerBase;

 protected:
  class DowloadBlueprintCompletedTask;

  Path GetDataPath(const Blueprint& data, bool caching) const override {
    return PathHelper::BlueprintPath(data.Uid(), caching);
  }
  bool KeepsOldFolder() const override { return false; }  // nobody changes a plan of somebody else
  UIElement GetDowloadingMessage() const override { return UIElement::DownloadingBlueprint; }
  CancelStrategy StopDownloadStrategy() const override { return CancelStrategy::StopDownloadBlueprint; }
  CancelStrategy StopUnpackingStrategy() const override { return CancelStrategy::StopUnpackingBlueprint; }
  std::shared_ptr<CompletedTask> DownloadCompleted(ItemPtr data, const SharedBlueprintInfo& dataInfo,
                                                   Completed onComplete, bool caching) override;
};

}  // namespace Qel::Quarvo
