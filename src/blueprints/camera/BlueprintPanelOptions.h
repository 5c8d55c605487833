// Options of the screens for building plans.
#pragma once

#include <optional>

#include "blueprints/camera/IBlueprintCameraController.h"
#include "blueprints/model/Blueprint.h"
#include "shell/ports/PanelOptions.h"

namespace Qel::Quarvo {

struct MakeBlueprintOptions : PanelOptions {  // of MakeBlueprintPanel, which marks out a new plan
  std::optional<MarkedBox> Box;               // what the player has marked out before he went on
};

struct PlaceBlueprintOptions : PanelOptions {  // of PlaceBlueprintPanel, which places a plan
  explicit PlaceBlueprintOptions(BlueprintPtr blueprint) : Blueprint(std::move(blueprint)) {}
  BlueprintPtr Blueprint;  // with its blocks
};

struct SetBlueprintNamePanelOptions : PanelOptions {  // of SetBlueprintNamePanel, which follows MakeBlueprintPanel
  BlueprintPtr Blueprint;
  bool MakeScreenshot = false;  // the screen begins with taking a picture
  std::string BlueprintName;    // the name that was typed before
};

struct BlueprintBuiltPanelParams : PanelOptions {  // of BlueprintBuiltPanel, for a finished building
  BlueprintPtr Blueprint;
  std::string Name;                // as the plan was called when it was placed; it may be deleted now
  Vector3i PlayerPos, PlayerSize;  // lowest corner and size of the building
  bool InstantBuild = false;       // PlaceBlueprintPanel is still open
};

}  // namespace Qel::Quarvo
