/*
 * Sets the chat up and opens it. RegisterChat hands the emoji sprites to the fonts, registers the
 * template from which the name and the bubble over a head are made, and registers both chat
 * screens. OpenChat relies on that registration: it asks the UIManager whether it has the chat
 * panel before showing it, and turns to a notice when the setting forbids the chat.
 */
#include "ui/chat/Chat.h"

#include <charconv>

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/text/Font.h"
#include "network/chat/EmojiAssets.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "ui/chat/ChatPanel.h"
#include "ui/chat/CloudMessageViewer.h"
#include "ui/chat/MiniChatPanel.h"
#include "ui/chat/NickNameViewer.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

constexpr float NAME_HEIGHT = 2.05f, BUBBLE_HEIGHT = 2.35f;  // blocks above the feet

// Lets all texts of the game show the chat's emojis.
void ShowFacesInTexts() {
  std::vector<Engine::SpritePtr> faces;
  if (const auto sheet = Engine::Resources::Find<Engine::SpriteAtlas>("Emoji/EmojiOne"))
    for (const Engine::SpritePtr& face : sheet->All()) {
      // What follows the prefix in a sprite's name is its index, whatever the order in the sheet.
      // The number 12 makes the list 13 long and fills the last place; numbers that no sprite has
      // stay null. Text that is no number leaves the index at 0.
      const std::string_view number = std::string_view(face->Name()).substr(EmojiAssets::EMOJI_PREFIX.size());
      size_t index = 0;
      std::from_chars(number.data(), number.data() + number.size(), index);
      if (faces.size() <= index) faces.resize(index + 1);
      faces[index] = face;
    }
  Engine::Font::SetSprites(std::move(faces));
}

// Both viewers hang on one parent, the bubble 0.3 blocks above the name, so that the two can be
// moved or removed together.
Engine::ObjectRef MakeAboveHead(Engine::ObjectRef parent) {
  const Engine::ObjectRef above = Engine::SceneObject::Create("AboveHead", parent);
  const auto add = [&](const char* name, float height) {
    const Engine::ObjectRef object = Engine::SceneObject::Create(name, above);
    object->Pose.SetLocalPosition({0, height, 0});
    return object;
  };
  add("Name", NAME_HEIGHT)->Add<NickNameViewer>();
  add("Bubble", BUBBLE_HEIGHT)->Add<CloudMessageViewer>();
  return above;
}

}  // namespace

void RegisterChat(UIManager& screens, IServiceLocator& container) {
  ShowFacesInTexts();
  Engine::Template::Register("Player/AboveHead", MakeAboveHead);
  screens.Register<ChatPanel>(container);
  screens.Register<MiniChatPanel>(container);
}

void OpenChat(const IServiceLocator& container) {
  UIManager& screens = UIManager::Instance();
  // This comes before the setting is asked, so that no notice appears where there is no chat at
  // all.
  if (!container.Network()->ChatManager() || !screens.Has(PanelType::ChatPanel)) return;
  if (container.GameSettings()->ChatStatus()) return screens.Show(PanelType::ChatPanel);
  screens.ShowNotice(PrefsManager::I().IsTooYoungToChat() ? UIElement::ChatIsFromTwelve : UIElement::ChatIsOff);
}

}  // namespace Qel::Quarvo
