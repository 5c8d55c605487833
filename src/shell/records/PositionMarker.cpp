/*
 * Changes a marker's editable fields, stores the marker as bytes and reads it back, and describes
 * it as text. Serialize and Deserialize must name the fields in the same order, since nothing in
 * the stream marks them.
 */
#include "shell/records/PositionMarker.h"

#include <cstdio>

namespace Qel::Quarvo {

// Dimension, visibility and type stay as they were.
void PositionMarker::UpdateMetaData(std::string name, Engine::Color color, Vector3i coordinate) {
  Name = std::move(name);
  Color = color;
  Position = coordinate;
}

void PositionMarker::Serialize(ByteWriter& out) const {
  out(SerializationVersion, Name, Color.R, Color.G, Color.B, Color.A, Position);
  out(static_cast<uint8_t>(Dimension), MustBeShown, MarkerType);
}

PositionMarker PositionMarker::Deserialize(ByteReader& in) {
  PositionMarker marker;
  uint8_t version = 0, dimension = 0;  // every version has this layout
  // The version is read only to move past its byte.
  in(version, marker.Name, marker.Color.R, marker.Color.G, marker.Color.B, marker.Color.A, marker.Position);
  in(dimension, marker.MustBeShown, marker.MarkerType);
  marker.Dimension = static_cast<DimensionType>(dimension);
  return marker;
}

std::string PositionMarker::ToString() const {
  char color[64];
  // Gives "RGBA(1.000, 0.500, 0.000, 1.000)", for example. A text too long for the buffer is cut
  // off, not written past its end.
  std::snprintf(color, sizeof color, "RGBA(%.3f, %.3f, %.3f, %.3f)", double{Color.R}, double{Color.G}, double{Color.B},
                double{Color.A});
  return "Name: " + Name + "; Color: " + color + "; Position: " + Position.ToString() +
         "; Dimension: " + KitloCore::ToString(Dimension) + " MustBeShown: " + (MustBeShown ? "True" : "False") +
         " MarkerType: " + KitloCore::ToString(MarkerType);
}

}  // namespace Qel::Quarvo
