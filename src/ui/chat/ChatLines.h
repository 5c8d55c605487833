// The lines of the chat, a label for each: what has been laid out once is only moved when a new line comes. They change
// once a frame at most. Main thread.
#pragma once

#include <deque>

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "engine/ui/Label.h"

namespace Qel::Quarvo {

class ChatManager;
class INetworkContainer;

class ChatLines final : public Engine::Component {
 public:
  enum class Extent { All, WhatFits };  // All: the object grows as high as its lines

  ChatLines(INetworkContainer& network, Extent extent) : _network(network), _extent(extent) {}

  void Refresh() { _isStale = true; }
  void Update();  // every frame
  int Count() const { return int(_lines.size()); }
  uint64_t Newest() const { return _lines.empty() ? 0 : _lines.back().Number; }  // ChatManager::Line; 0: no lines
  bool IsCut() const { return _isCut; }  // the oldest lines have no room: the newest stand at the lower edge
  Engine::Event<> Changed;

 protected:
  void OnEnable() override { Refresh(); }
  void OnLateUpdate() override { Update(); }

 private:
  struct Shown {
    uint64_t Number;  // ChatManager::Line
    Engine::Ref<Engine::Label> Text;
  };

  void Take(ChatManager* chat, float width, float room);
  Shown Make(uint64_t number, const std::string& text);

  INetworkContainer& _network;
  const Extent _extent;
  std::deque<Shown> _lines;  // the oldest first
  std::vector<Engine::Ref<Engine::Label>> _free;
  Engine::Vec2 _size{0};
  bool _isStale = true, _isCut = false;
};

}  // namespace Qel::Quarvo
