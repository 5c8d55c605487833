/*
 * Supplies the last step for building plans. The base controller's Download asks DownloadCompleted
 * for a task, whose Execute later turns the files that have arrived into a plan and writes it into
 * the folder where they lie. A throw from there ends the download, and the task's Complete then
 * reports no plan.
 */
#include "content/transfer/DownloadBlueprintController.h"

#include <span>

#include "blueprints/files/BlueprintSerializationExtentions.h"

namespace Qel::Quarvo {

// Writes the plan's file under its id in the catalogue. A cached plan also gets a file with its version.
class DownloadBlueprintController::DowloadBlueprintCompletedTask final : public CompletedTask {
 public:
  using CompletedTask::CompletedTask;

  void Execute(const Path& folder) override {
    const ItemPtr plan = Convert(folder);
    const std::vector<uint8_t> bytes = BlueprintSerializationExtentions::ToBytes(*plan);
    const std::string name = plan->Uid() + std::string(PathHelper::BlueprintExtension);
    if (!Engine::Files::Write(folder / name, std::as_bytes(std::span(bytes))))
      throw FailedOperationException("The plan cannot be written");
    if (Caching) UpdateDataServerVersion(folder, DataInfo.ServerVersion);
    // Set last: a conversion or a write that throws leaves Result null.
    Result = plan;
  }
};

std::shared_ptr<DownloadBlueprintController::CompletedTask> DownloadBlueprintController::DownloadCompleted(
    ItemPtr data, const SharedBlueprintInfo& dataInfo, Completed onComplete, bool caching) {
  return std::make_shared<DowloadBlueprintCompletedTask>(DownloadControllerClient, std::move(data), dataInfo,
                                                         std::move(onComplete), caching);
}

}  // namespace Qel::Quarvo
