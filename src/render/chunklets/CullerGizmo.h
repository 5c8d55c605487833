// Lines that show developers how the culler sees the world: the boxes of sections, which of their faces see each other,
// and through which faces the view has passed. Main thread.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

class Chunklet;
class IServiceLocator;

namespace CullerGizmo {

inline bool Enabled = false;  // of the whole debug view of culling
inline bool BoxesEnabled = false;
inline bool SliceEnabled = false;                    // only what lies in one layer of sections with the player
inline int SlicePlane = 0;                           // across x, y or z
inline int SliceCount = 0;                           // layers of sections that are drawn on both sides of the player's
inline bool FilterEnabled = true, FilterAll = true;  // FilterAll: no connections at all
inline bool FilterSides = false;                     // no connections of a face with itself
inline bool FilterBack = false, FilterFront = false, FilterLeft = false, FilterRight = false, FilterBottom = false,
            FilterTop = false;  // no connections of that face
inline bool WaveEnabled = true, WavePlane = true, WaveLine = false;

uint32_t Filter(uint32_t mask);  // what is drawn of the connections of a section

void Draw(IServiceLocator& container);  // in every frame

enum class Choice { Nothing, Boxes, PassedFaces, Connections };
inline Choice Shown = Choice::Nothing;  // also in the next world
void Show(Choice choice);               // sets the switches

}  // namespace CullerGizmo
}  // namespace Qel::Quarvo
