// A named, coloured place of the player, in the world record and on the screen. Lists and screens share the object.
#pragma once

#include "engine/base/Color.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/enums/DimensionType.h"

namespace Qel::Quarvo {

QEL_ENUM(PositionMarkerType, uint8_t, User = 0, Death = 1)

struct PositionMarker {
  static constexpr uint8_t SerializationVersion = 0;

  std::string Name;
  Engine::Color Color;
  Vector3i Position;
  DimensionType Dimension = DimensionType::Upper;
  bool MustBeShown = false;
  PositionMarkerType MarkerType = PositionMarkerType::User;

  // Whoever changes a marker tells the PositionMarkerManager afterwards.
  void UpdateMetaData(std::string name, Engine::Color color, Vector3i coordinate);
  void UpdateVisibility(bool mustBeShown) { MustBeShown = mustBeShown; }
  void UpdateCoordinate(Vector3i newPosition) { Position = newPosition; }
  void UpdateName(std::string newName) { Name = std::move(newName); }
  bool CanBeFullyEdited() const { return MarkerType == PositionMarkerType::User; }

  void Serialize(ByteWriter& out) const;
  static PositionMarker Deserialize(ByteReader& in);
  std::string ToString() const;
};

}  // namespace Qel::Quarvo
