/*
 * Makes the two requests to the service that frame the upload of a furniture pack, while the base
 * class packs it, sends its files and calls both in turn.
 */
#include "content/transfer/UploadFurnitureController.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

// Uploads a furniture pack. `needSave` is ignored: packing it saves it anyway.
void UploadFurnitureController::Upload(const std::shared_ptr<FurnitureBundle>& data, bool /*needSave*/,
                                       UploadStatePhaseCompleteDelegate onComplete) {
  if (data) return UploadInternal(*data, std::move(onComplete));
  Refuse(onComplete);
}

// The status is dropped here, so a refusal and a missing answer both arrive as null; Complete
// keeps them apart through FailureOf.
RestRequest UploadFurnitureController::Initialize(const FurnitureBundle& data, int32_t size, Initialized done) {
  return Container.RestApiClient()->UploadFurnitureInitialize(
      {.Name = data.Name, .Size = size, .FurnitureCount = int32_t(data.Furniture.size())},
      [done](int64_t, const UploadFurnitureInitializeViewModel& place) { done(&place); },
      [done](int64_t, const ErrorViewModel&) { done(nullptr); });
}

RestRequest UploadFurnitureController::Complete(const std::string& id, const std::string& iconDigest, Completed done) {
  return Container.RestApiClient()->UploadFurnitureComplete(
      {.Id = id, .IconDigest = iconDigest},
      [this, done](int64_t) {
        // Comes before `done`, so that whatever `done` sets off does not meet answers cached
        // before the upload.
        Container.RestApiClient()->InvalidateCache();
        done(true);
      },
      [done](int64_t status, const ErrorViewModel&) { done(FailureOf(status)); });
}

}  // namespace Qel::Quarvo
