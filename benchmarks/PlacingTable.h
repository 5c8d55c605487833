// Sets every block of the catalogue on floors, against walls and under ceilings, and writes down what came of it: the
// eight bytes of the cell, or a refusal. The game must run a little after each one, so that what has no hold falls.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IServiceLocator;
class Item;

// The ground that an item is set against. Positions count from the cell that the item should fill.
struct PlacingSpot {
  struct Part {
    Vector3i At;
    BlockData Block;
  };
  std::string Name;
  std::vector<Part> Ground;
  Vector3i Hit;      // the cell that is aimed at
  float Height = 0;  // of the point on its side: above or below the middle
};

std::vector<const Item*> PlaceableItems();    // as the creative inventory shows them
std::span<const PlacingSpot> PlacingSpots();  // a floor, four walls and a ceiling first, then awkward ones

// Puts the ground there and the item on it. Gives the cell that was written; none: refused.
std::optional<Vector3i> PlaceItem(const Item& item, const PlacingSpot& spot, Vector3i place, IServiceLocator& game);

class PlacingTable {
 public:
  PlacingTable(Vector3i place, IServiceLocator& game);

  bool Next();  // notes the last one, clears up and sets the next; false after the last
  std::string Text() const;

 private:
  void Note();
  void Sum();
  void Clear();

  IServiceLocator& _game;
  const Vector3i _place;  // in the middle of some free blocks
  const std::vector<const Item*> _items;
  size_t _item = 0, _spot = 0;
  std::optional<Vector3i> _set;
  bool _isSet = false;  // an item was set or refused; the next call notes the result
  int _rest = 0;        // calls in which a liquid runs out
  std::vector<std::pair<std::string, std::vector<std::string>>> _results;  // of one item: each result and its spots
  struct Entry {
    const Item *First, *Last;
    std::string Text;
  };
  std::vector<Entry> _entries;
};

}  // namespace Qel::Quarvo
