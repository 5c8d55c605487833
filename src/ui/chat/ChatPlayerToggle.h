// A player in the list of the chat: while he is chosen, he alone gets what is written. On a Toggle, which serves again
// for others. Main thread.
#pragma once

#include <cstdint>
#include <string>

#include "engine/base/Event.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Toggle.h"

namespace Qel::Quarvo {

struct SpectatorData;

class ChatPlayerToggle final : public Engine::Component {
 public:
  int64_t PlayerId = 0;  // as the chat knows him; 0: nobody
  const std::string& Nickname() const { return _nickname; }
  Engine::Event<int64_t, bool> PlayerSelected;

  void Init(int64_t id, const SpectatorData& data);
  void Disable();
  void Rename(const std::string& nickname);
  bool IsUsed() const { return PlayerId != 0; }

 protected:
  void OnCreate() override;

 private:
  std::string _nickname;
  Engine::Ref<Engine::Toggle> _toggle;
  Engine::Ref<Engine::Image> _image;
  Engine::Ref<Engine::Label> _label;
  Engine::Subscription _changed;
};

}  // namespace Qel::Quarvo
