// How power flows through the loaded circuits, tick by tick. After a tick every part has seen the present power of its
// inputs: a wire has that of its best source, less one for each step of wire between them.
//
// Only what something has touched is looked at; a circuit at rest costs nothing. A part rests while its column has no
// light yet, or while one within two cells of it is not loaded: it keeps the power that stands in its block and gives
// it to its neighbours, but does nothing, and its delays wait. Solid blocks never rest.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "mechanics/circuits/RedstoneParts.h"
#include "mechanics/circuits/RedstoneRails.h"
#include "mechanics/circuits/RedstoneRings.h"
#include "mechanics/circuits/RedstoneScheduler.h"
#include "mechanics/circuits/RedstoneWires.h"
#include "mechanics/circuits/RedstoneWriter.h"
#include "shell/ports/IRedstoneManager.h"

namespace Qel::Quarvo {

class RedstoneEngine {
 public:
  struct Action {  // what a mechanism does in the world, after the tick
    DimensionType Dimension;
    Vector3i WorldPos;
    RedstoneKind Kind;
    bool IsOn;
  };

  explicit RedstoneEngine(IRedstoneBlockHelper& blocks) : _blocks(blocks), _writer(blocks) {}

  const RedstoneParts& Parts() const { return _parts; }
  RedstoneComponent* Find(DimensionType dimension, Vector3i worldPos) const { return _parts.Find(dimension, worldPos); }

  // --- A tick: first what has happened since the last one, in this order, then Run().
  void Begin();
  void AddColumn(const Chunk2i& corner, std::span<const uint16_t> cells, std::span<const Vector3i> pivots);
  void RefreshColumns();  // decides which parts rest
  void OnBlockChanged(DimensionType dimension, Vector3i worldPos, BlockData oldBlock, BlockData newBlock);
  void Activate(RedstoneComponent& part, const RedstoneActivationData& data);
  void BreakCircuit(RedstoneComponent& hook);
  void LayItem(RedstoneComponent& woodenButton, bool isThere);
  void Run();
  void TakeActions(std::vector<Action>& actions);  // in the order in which they are to be done

  // --- Between ticks
  void KeepDelays();  // writes into the blocks of all columns, or of one, how far their delays are: they will be saved
  void KeepDelays(const Chunk2i& corner);
  void RemoveColumn(const Chunk2i& corner);  // does not write the delays into the blocks
  // A change that no circuit can notice.
  static bool IsMeaningless(BlockData oldBlock, BlockData newBlock);

  // --- By the kinds of parts
  int32_t Now() const { return _now; }  // ticks that ran
  IRedstoneBlockHelper& Blocks() { return _blocks; }
  void SetPower(RedstoneComponent& part, uint8_t power);
  bool IsPowered(const RedstoneComponent& part) const;
  // Runs the part after so many ticks, in place of what was planned. Before a tick's delays run out, that tick counts
  // as the first.
  void Plan(RedstoneComponent& part, int ticks, int value);
  void Show(RedstoneComponent& part);   // its block changes
  void Keep(RedstoneComponent& part);   // its block changes for saves only: nobody is told
  void Look(RedstoneComponent& part);   // at its inputs, at the end of this tick
  void Touch(RedstoneComponent& part);  // one of its inputs has changed
  void Act(const RedstoneComponent& part, bool isOn);
  void Poll(RedstoneComponent& part, bool isPolled);  // looks in every tick

 private:
  enum List : uint8_t { Linked = 1, Solids = 2, Connected = 4, Wires = 8, Rails = 16, Looking = 32, Written = 64 };

  void Enqueue(RedstoneComponent& part, List list);
  std::vector<RedstoneComponent*>& Of(List list) { return _lists[size_t(__builtin_ctz(list))]; }
  template <class F>
  void Guard(const RedstoneComponent& part, F run);

  // --- Parts come, change and go
  RedstoneComponent& Add(DimensionType dimension, Vector3i worldPos, BlockData block, RedstoneKind kind);
  void AddSolidsOf(const RedstoneComponent& part);
  void Remove(RedstoneComponent& part);
  void Update(RedstoneComponent& part, BlockData block);
  void DisturbNeighbours(const RedstoneComponent& part);     // when the part is added or removed
  void Disturb(DimensionType dimension, Vector3i worldPos);  // wires and rails around it connect anew
  bool IsNearCircuit(DimensionType dimension, Vector3i worldPos) const;
  bool RefreshColumn(RedstoneColumn& column);
  void RefreshParts();
  void KeepDelays(const RedstoneColumn& column);
  void Rest(RedstoneComponent& part);
  void Wake(RedstoneComponent& part);

  // --- Power
  void FindPowerOfNewDoors();
  void LookNow(RedstoneComponent& part);
  template <class F>
  void TakeEach(List list, F visit);
  void SettleConnections();
  void Settle();
  void Link(RedstoneComponent& part);
  void Connect(RedstoneComponent& wire);
  int ConnectSide(RedstoneComponent& wire, int side);
  void ConnectRail(RedstoneComponent& rail);
  void Unlink(RedstoneComponent& part);
  void Join(RedstoneComponent& a, RedstoneComponent& b);
  void SetOut(RedstoneComponent& part, uint8_t out, uint8_t strong);
  void Spread(RedstoneComponent& part);
  void WeighStrong(RedstoneComponent& solid);
  void WeighWeak(RedstoneComponent& solid);
  void SettleWires();
  void SettleRails();
  void Write();

  IRedstoneBlockHelper& _blocks;
  RedstoneParts _parts;
  int32_t _now = 0;
  bool _isBeforePlans = false, _hasLogged = false;

  std::array<std::vector<RedstoneComponent*>, 7> _lists;
  RedstoneScheduler _scheduler;
  std::vector<RedstoneComponent*> _polled;
  RedstoneWires _wires;
  RedstoneRails _rails;
  std::vector<Chunk2i> _toRefresh, _unlit;
  std::vector<RedstoneColumn*> _refreshed;  // whose parts have yet to rest or wake
  int32_t _nextRefresh = 0;                 // the first tick in which new columns are looked at
  RedstoneRings _rings;
  std::vector<RedstoneComponent*> _ofRestingRings;
  RedstoneWriter _writer;
  std::vector<Action> _actions;
};

// What the kinds of parts do. A null function: nothing.
struct RedstoneBehaviour {
  void (*Start)(RedstoneEngine&, RedstoneComponent&);  // placed or loaded: reads its state from its block
  void (*Activate)(RedstoneEngine&, RedstoneComponent&, const RedstoneActivationData&);
  void (*Run)(RedstoneEngine&, RedstoneComponent&, int planned);  // its delay has run out
  void (*Look)(RedstoneEngine&, RedstoneComponent&);              // at its inputs

  // Activation of an observer whose pulse is due. In older saves also that of a repeater that is about to switch.
  static constexpr uint8_t CHARGED = 2;
  // Content data of an observer that a piston had to set down before its time, because the world is saved or land
  // leaves. The pulse that is due then comes two ticks later: other pistons of a machine that flies may still be on
  // their way.
  static constexpr uint8_t SET_DOWN_EARLY = 1;
  // What the block of a part keeps as its activation, so that its delay goes on where it was. `now`: the last tick that
  // ran for it.
  static uint8_t ActivationForSaves(const RedstoneComponent&, int32_t now);

  static const RedstoneBehaviour& Of(RedstoneKind kind);
  static void SetDelay(RedstoneEngine&, RedstoneComponent& repeater, BlockData block);  // before it gets that block
};

}  // namespace Qel::Quarvo
