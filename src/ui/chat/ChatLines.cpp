/*
 * Lays out the chat's lines as a stack of labels, with the newest at the bottom. Refresh() or a
 * change of size makes the next Update() work: Take() picks the lines from the end of the chat and
 * reuses the labels that still fit, Make() supplies the others, then each gets its place. Changed
 * is raised last, so listeners find the new heights already set.
 */
#include "ui/chat/ChatLines.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/SceneObject.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Styles.h"
#include "network/chat/ChatManager.h"
#include "shell/ports/INetworkContainer.h"

namespace Qel::Quarvo {

void ChatLines::Update() {
  Engine::RectNode& node = Engine::RectNode::Of(Object());
  const Engine::Vec2 size = node.LocalRect().Size();
  // With Extent::All the height is set by Update() itself, further down; comparing it as well
  // would cause another layout in the next frame.
  const bool isResized = _extent == Extent::All ? size.x != _size.x : size != _size;
  if (!_isStale && !isResized) return;
  _isStale = false;
  _size = size;
  Take(_network.ChatManager(), size.x, _extent == Extent::All ? INFINITY : size.y);

  float height = 0;
  for (const Shown& line : _lines) height += line.Text->PreferredSize(size.x).y;
  _isCut = _extent == Extent::WhatFits && height > size.y;
  // Lines of 120 in a room of 100 begin at -20: the oldest sticks out above the upper edge and the
  // newest ends exactly at the lower one.
  float top = _isCut ? size.y - height : 0;
  for (const Shown& line : _lines) {
    const float lineHeight = line.Text->PreferredSize(size.x).y;
    Engine::RectNode& place = Engine::RectNode::Of(line.Text->Object());
    place.SetAnchoredPosition({0, -top});
    place.SetSize({0, lineHeight});
    top += lineHeight;
  }
  if (_extent == Extent::All) node.SetSize({node.Size().x, height});
  Changed.Raise();
}

// Takes the newest lines of the chat, until the room is full.
void ChatLines::Take(ChatManager* chat, float width, float room) {
  std::deque<Shown> now;
  if (chat)
    for (size_t i = chat->Lines().size(); i-- > 0 && room > 0;) {
      const ChatManager::Line& line = chat->Lines()[i];
      if (!chat->IsShown(line)) continue;
      const auto known = std::ranges::find(_lines, line.Number, &Shown::Number);
      // The text is compared too: a line whose text has changed under the same number gets another
      // label.
      if (known != _lines.end() && known->Text->Text() == line.Text) {
        now.push_front(std::move(*known));
        _lines.erase(known);
      } else {
        now.push_front(Make(line.Number, line.Text));
      }
      room -= now.front().Text->PreferredSize(width).y;
    }
  // Reused entries were erased above, so what remains is no longer shown. These labels become free
  // only now and serve from the next Take() on.
  for (const Shown& gone : _lines) {
    gone.Text->Object().SetActive(false);
    _free.push_back(gone.Text);
  }
  _lines = std::move(now);
}

ChatLines::Shown ChatLines::Make(uint64_t number, const std::string& text) {
  Engine::Ref<Engine::Label> label;
  if (_free.empty()) {
    const Engine::ObjectRef object = Engine::SceneObject::Create("Line", Engine::ObjectRef(&Object()));
    Engine::RectNode& place = Engine::RectNode::Of(*object);
    place.SetAnchors({0, 1}, {1, 1});
    place.SetPivot({0, 1});
    label = object->Add<Engine::Label>();
    Engine::Ui::SetStyle(*label, "Chat");
    label->SetFits(false);
  } else {
    label = _free.back();
    _free.pop_back();
    label->Object().SetActive(true);
  }
  label->SetText(text);
  return {number, label};
}

}  // namespace Qel::Quarvo
