// What the screens around building plans are told. MakeBlueprintPanel marks out a new plan and is told nothing.
#pragma once

#include "blueprints/model/Blueprint.h"
#include "shell/ports/PanelOptions.h"

namespace Qel::Quarvo {

struct PlaceBlueprintOptions : PanelOptions {  // PlaceBlueprintPanel puts that plan into the world
  explicit PlaceBlueprintOptions(BlueprintPtr blueprint) : Blueprint(std::move(blueprint)) {}
  BlueprintPtr Blueprint;  // with its blocks
};

struct SetBlueprintNamePanelOptions : PanelOptions {  // SetBlueprintNamePanel: after MakeBlueprintPanel
  BlueprintPtr Blueprint;
  bool MakeScreenshot = false;  // begin with its picture
  std::string BlueprintName;    // as typed so far
};

struct BlueprintBuiltPanelParams : PanelOptions {  // BlueprintBuiltPanel: a building is finished
  BlueprintPtr Blueprint;
  Vector3i PlayerPos, PlayerSize;  // its lowest corner and its extent
  bool InstantBuild = false;       // the screen that placed it is still open
};

}  // namespace Qel::Quarvo
