// Options of the moderators' screens, and who may open them.
#pragma once

#include <string>

#include "blueprints/model/Blueprint.h"
#include "kitlo/enums/Enum.h"
#include "shell/ports/PanelOptions.h"

namespace Qel::Quarvo {

class IServiceLocator;

QEL_ENUM(EditSharedDataMode, int32_t, Edit = 0, Create = 1)  // Edit: what is in the catalogue; Create: brings it there

struct EditSharedWorldOptions : PanelOptions {
  int64_t WorldId = 0;    // Create: of the upload
  std::string WorldName;  // Create: under which it is published
  EditSharedDataMode EditMode = EditSharedDataMode::Edit;
};
struct EditSharedBlueprintPanelOptions : PanelOptions {
  BlueprintPtr Blueprint;
  EditSharedDataMode EditMode = EditSharedDataMode::Edit;
};
struct EditFurnitureBundleOptions : PanelOptions {
  int64_t FurnitureId = 0;
  std::string FurnitureIconDigest, FurnitureName;
  EditSharedDataMode EditMode = EditSharedDataMode::Edit;
};

// Whether the player is a moderator. The service says so, and refuses everybody else whatever he presses.
bool IsModerator(const IServiceLocator& container);

}  // namespace Qel::Quarvo
