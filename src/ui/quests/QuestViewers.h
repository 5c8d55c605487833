// A cell with a picture and a number: something that a task asks for, or pays. Main thread.
#pragma once

#include <string>
#include <vector>

#include "engine/gfx/Pointers.h"
#include "engine/scene/SceneObject.h"
#include "mechanics/quests/Quest.h"

namespace Qel::Quarvo {

class QuestViewer : public Engine::Component {
 public:
  const Quarvo::Item* Item() const { return _item; }  // of the catalogue; null: a tap tells nothing

  void Show(const Quarvo::Item& item, const std::string& countText);
  void Show(const QuestReward& questReward, const std::string& countText);

 protected:
  void OnCreate() override;

 private:
  void Show(Engine::SpritePtr icon, const std::string& countText);

  const Quarvo::Item* _item = nullptr;
  Engine::Subscription _clicks;
};

// The cells of one grid. They stay, and are used again.
class QuestViewers {
 public:
  void Init(Engine::ObjectRef grid) { _grid = std::move(grid); }
  QuestViewer* Next(const Item* shownLast = nullptr);  // a hidden cell; with `shownLast` one that showed this item
  void HideAll();

 private:
  Engine::ObjectRef _grid;
  std::vector<Engine::Ref<QuestViewer>> _viewers;
};

// One thing that a task asks for, with how far that is and the item that it is about. For templates: on a copy of
// UI/QuestCondition.
class QuestConditionViewer final : public Engine::Component {
 public:
  void Init(const Quest& quest, int condition);

 private:
  void ShowItem(const Item& item);

  QuestViewers _items;
};

// Whether a reward is paid at all: coins need a service.
bool IsPaid(const QuestReward& reward);

}  // namespace Qel::Quarvo
