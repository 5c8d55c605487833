/*
 * Finds the delays that must rest together with parts at the border of the loaded land.
 * FindResting must run first: it gathers the resting parts into stretches of nearby columns, each
 * of which becomes one node. FindDelays then follows signals from the stretches, makes a node of
 * each further part that it reaches, and splits this graph into rings by Tarjan's algorithm for
 * strongly connected components. A ring yields its delays only if it holds both a stretch and a
 * signal.
 */
#include "mechanics/circuits/RedstoneRings.h"

#include <algorithm>
#include <utility>

#include "mechanics/circuits/RedstoneSet.h"

namespace Qel::Quarvo {

using Kind = RedstoneKind;
using Part = RedstoneComponent;
using namespace RedstoneSides;

namespace {

bool IsDelay(Kind kind) {
  return kind == Kind::Torch || kind == Kind::Observer || kind == Kind::Repeater || kind == Kind::Comparator;
}

// Whether a part notices its neighbour on the side `back` without being given power.
bool Watches(const Part& part, int back, const Part& near) {
  switch (part.Kind) {
    case Kind::Observer:
      return back == part.Back;
    case Kind::Comparator:  // containers behind it, torches beside it
      return back != part.Front && near.Kind != Kind::Repeater && near.Kind != Kind::Comparator;
    case Kind::Repeater:  // another repeater beside it can lock it
      return near.Kind == Kind::Repeater && back % 2 != part.Back % 2 && back % 2 == near.Back % 2;
    default:
      return false;
  }
}

// Whether a signal runs through a delay, or did lately. An observer may send one at any time.
bool HasSignal(const Part& part, int32_t now) {
  constexpr int LATELY = 50;  // ticks
  if (!IsDelay(part.Kind)) return false;
  // For a resting part time stands still: switched at tick 100 and at rest since 120, it still
  // counts as 20 ticks ago at tick 500.
  const int32_t last = part.IsResting ? part.Rested : now;
  return part.Kind == Kind::Observer || part.Due != 0 || (part.Switched != 0 && last - part.Switched < LATELY);
}

}  // namespace

// --- The border of the loaded land

bool RedstoneRings::TakeResting(RedstoneColumn& column) {
  // The mark is set even when nothing rests here, so the parts of a column are read once per
  // search at most.
  if (std::exchange(column.Search, _search) == _search || !column.HasRestingParts()) return false;
  const size_t before = _resting.size();
  for (Part* part : column.Parts) {
    if (!part || !column.MustRest(*part)) continue;
    // The end of this stretch is not stored yet, so the size is its index. All its parts share the
    // number; 0 means no node.
    part->Node = int(_stretches.size()) + 1;
    _resting.push_back(part);
  }
  return _resting.size() > before;
}

bool RedstoneRings::FindResting(const RedstoneParts& parts) {
  constexpr int NEARBY = 2;  // columns
  ++_search;
  _resting.clear();
  _stretches.clear();
  parts.ForEachColumn([&](RedstoneColumn& first) {
    if (!TakeResting(first)) return;
    _columns.assign(1, &first);
    // The list grows while it is walked, so a stretch spreads on from each column that it takes
    // in.
    for (size_t i = 0; i < _columns.size(); ++i)
      for (int x = -NEARBY; x <= NEARBY; ++x)
        for (int z = -NEARBY; z <= NEARBY; ++z) {
          // Refers into the column and not into the list, whose elements may move when it grows.
          const Chunk2i& corner = _columns[i]->Corner;
          RedstoneColumn* near = parts.FindColumn({corner.Pos + Vector2i(x * 16, z * 16), corner.Dimension});
          if (near && TakeResting(*near)) _columns.push_back(near);
        }
    _stretches.push_back(_resting.size());
  });
  return !_resting.empty();
}

// --- Where signals go

int RedstoneRings::NodeOf(Part& part) {
  // New parts go to the end, where the loop in FindDelays comes to them later. Resting ones have
  // the number of their stretch already.
  if (part.Node == 0) {
    _nodes.push_back({.Part = &part});
    part.Node = int(_nodes.size());
  }
  return part.Node - 1;
}

void RedstoneRings::AddTargets(const Part& part) {
  for (int i = 0; part.Kind == Kind::Wire && i < part.LinkCount; ++i) _targets.push_back(NodeOf(*part.Links[i]));
  for (int side = 0; side < Part::SIDES; ++side) {
    Part* near = part.Near[side];
    if (!near) continue;
    const bool isGiven = part.Out >> side & 1;
    if (near->Kind != Kind::Opaque && (isGiven || Watches(*near, OPPOSITE[side], part)))
      _targets.push_back(NodeOf(*near));
    // A solid block is passed through at once: what it gives power to becomes a target of this
    // part.
    if (!isGiven || !RedstoneSet::IsSolid(near->Kind)) continue;
    // Wires take power only from solid blocks that are powered strongly.
    for (int further = 0; further < Part::SIDES; ++further)
      if (Part* to = near->Near[further];
          to && near->Out >> further & 1 && (to->Kind != Kind::Wire || part.Strong >> side & 1))
        _targets.push_back(NodeOf(*to));
  }
}

// --- The search. Each ring is found when the search leaves the part by which it has come in.

void RedstoneRings::Visit(int node) {
  _nodes[size_t(node)].Visit = _nodes[size_t(node)].Lowest = ++_visits;
  _nodes[size_t(node)].IsOpen = true;
  _path.push_back(node);
  _open.push_back(node);
}

void RedstoneRings::Search(int root) {
  Visit(root);
  while (!_path.empty()) {
    const int at = _path.back();
    // The reference stays good, since no nodes are added during the search.
    Node& node = _nodes[size_t(at)];
    if (node.Next < _ends[size_t(at)]) {
      const int target = _targets[node.Next++];
      const Node& next = _nodes[size_t(target)];
      if (next.Visit == 0)
        Visit(target);
      else if (next.IsOpen)
        node.Lowest = std::min(node.Lowest, next.Visit);
      continue;
    }
    _path.pop_back();
    if (!_path.empty()) {
      int& lowest = _nodes[size_t(_path.back())].Lowest;
      lowest = std::min(lowest, node.Lowest);
    }
    // Nothing found from here leads further back. In a ring visited as 1, 2 and 3, the third leads
    // to the first, Lowest 1 is handed back along the path, and only the first node closes the
    // ring.
    if (node.Lowest == node.Visit) CloseRing(at);
  }
}

void RedstoneRings::CloseRing(int first) {
  const auto begin = std::find(_open.rbegin(), _open.rend(), first).base() - 1;
  const auto hasAny = [&](auto test) {
    return std::any_of(begin, _open.end(), [&](int node) { return test(_nodes[size_t(node)].Part); });
  };
  // Only stretches are nodes without a part.
  const bool rests = hasAny([](const Part* part) { return !part; }) &&
                     hasAny([&](const Part* part) { return part && HasSignal(*part, _now); });
  for (auto node = begin; node != _open.end(); ++node) {
    _nodes[size_t(*node)].IsOpen = false;
    Part* part = _nodes[size_t(*node)].Part;
    if (rests && part && IsDelay(part->Kind)) _delays.push_back(part);
  }
  _open.erase(begin, _open.end());
}

std::span<Part* const> RedstoneRings::FindDelays(int32_t now) {
  _now = now;
  _nodes.assign(_stretches.size(), {});
  _targets.clear();
  _ends.clear();
  _delays.clear();
  // AddTargets may append nodes, so the size is read anew each time. The targets of a node lie
  // together, from its Next up to its entry in _ends.
  for (size_t i = 0, next = 0; i < _nodes.size(); ++i) {
    _nodes[i].Next = _targets.size();
    if (i < _stretches.size())
      for (; next < _stretches[i]; ++next) AddTargets(*_resting[next]);
    else
      AddTargets(*_nodes[i].Part);
    _ends.push_back(_targets.size());
  }
  _visits = 0;
  for (int stretch = 0; stretch < int(_stretches.size()); ++stretch)
    if (_nodes[size_t(stretch)].Visit == 0) Search(stretch);
  // NodeOf takes any number but 0 for a node that exists, so none may be left over for the next
  // search.
  for (Part* part : _resting) part->Node = 0;
  for (const Node& node : _nodes)
    if (node.Part) node.Part->Node = 0;
  return _delays;
}

}  // namespace Qel::Quarvo
