// Writes a box of the world as the statements that build a template of it, for developers. The box begins one layer
// below the player's feet, or wherever its start is typed. On a scene object; main thread.
#pragma once

#include <filesystem>
#include <string>

#include "core/signals/Subscriptions.h"
#include "engine/scene/Component.h"
#include "kitlo/math/Vector3i.h"
#include "tools/templates/BuiltInTemplates.h"
#include "tools/templates/HouseGenerator.h"

namespace Qel::Quarvo {

using KitloCore::Vector3i;

class IClientPlayerController;
class IServiceLocator;

struct Vector3String {
  std::string X = "0", Y = "0", Z = "0";
};

class ExporterBlockData : public Engine::Component {
 public:
  explicit ExporterBlockData(IServiceLocator& container);  // throws when a house of HouseGenerator is missing

  bool LinkToPlayerPos = true;  // the start follows the player
  std::filesystem::path File = "aaa.txt";
  Vector3String& StartPos() { return _startPos; }
  Vector3String& OffsetPos() { return _offsetPos; }  // the size of the box
  HouseGenerator& Houses() { return _houseGenerator; }

  // False when the texts are no numbers or name a box that is too large, which the log tells. Throws
  // std::runtime_error without a world, and when the file cannot be written.
  bool TryExportData();
  bool ExportData(Vector3i startPos, Vector3i endPos);  // without the end
  bool IsCancelled() const { return _cancel; }          // some texts were no numbers

  static Vector3String Vector3ToString(Vector3i pos);
  static Vector3i StringToVector3i(const Vector3String& pos);  // std::invalid_argument
  static std::string GetString(float val);                     // seven digits, so places very far out have an exponent

 private:
  void SetRef();
  void OnPlayerMoved(IClientPlayerController& player, Vector3i newPos) { OnPlayerWorldPosChange(newPos), void(player); }
  void OnPlayerWorldPosChange(Vector3i newPos);
  std::string Describe(Vector3i startPos, Vector3i endPos) const;

  IServiceLocator& _container;
  bool _cancel = false;
  Vector3String _startPos, _offsetPos;
  HouseGenerator _houseGenerator;
  FieldGenerator _fieldGenerator;
  WellGenerator _wellGenerator;
  GardenHouseGenerator _gardenHouseGenerator;
  Core::Subscriptions _game;  // of the world that is played; renewed with each
  Core::Subscriptions _phases;
};

}  // namespace Qel::Quarvo
