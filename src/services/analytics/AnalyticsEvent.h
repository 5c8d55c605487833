// An analytics event with its entries in order: `event("Amount", 3)("Result", "Win")`. Most events also describe the
// loaded game. Main thread.
#pragma once

#include <concepts>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/platform/ports/IAnalytics.h"
#include "shell/ports/IAnalyticsReporter.h"

namespace Qel::Quarvo {

class IServiceLocator;

class AnalyticsEvent {
 public:
  // Names of entries about building plans, and what stands for an empty text.
  static constexpr const char* BLUEPRINT_ID_PARAM = "Blueprint_Id";
  static constexpr const char* BLUEPRINT_CATEGORY_PARAM = "Blueprint_Type";
  static constexpr const char* BLUEPRINT_BLOCKS_PARAM = "Number_Of_Blocks";
  static constexpr const char* NULL_VALUE = "null";

  // Name is a copy, but the container is only pointed to and must outlive the event.
  AnalyticsEvent(const IServiceLocator& container, std::string_view name) : Name(name), _container(&container) {}

  AnalyticsEvent& operator()(std::string key, std::string_view value) {
    return Add(std::move(key), std::string(value));
  }
  // A literal converts equally well to string_view and to std::string, so without this overload
  // the call would be ambiguous.
  AnalyticsEvent& operator()(std::string key, const char* value) { return Add(std::move(key), std::string(value)); }
  AnalyticsEvent& operator()(std::string key, const std::string& value) { return Add(std::move(key), value); }
  // Whole numbers of any width, and bool as 0 or 1, are stored as int64_t.
  template <std::integral T>
  AnalyticsEvent& operator()(std::string key, T value) {
    return Add(std::move(key), int64_t(value));
  }
  AnalyticsEvent& operator()(std::string key, double value) { return Add(std::move(key), value); }
  // Enums go out by name, through KitloCore::ToString, so another name there changes the recorded
  // data.
  template <class E>
  requires std::is_enum_v<E> AnalyticsEvent& operator()(std::string key, E value) {
    return Add(std::move(key), KitloCore::ToString(value));
  }

  // These describe the loaded game, and add nothing in the menu.
  AnalyticsEvent& GameType();
  AnalyticsEvent& WorldId();
  AnalyticsEvent& WorldName();
  AnalyticsEvent& WorldType();
  // Adds Game_Type and then World_Id, or nothing without a loaded game.
  AnalyticsEvent& Place() { return GameType().WorldId(); }

  // These take the game as an argument, so it need not be the loaded one.
  AnalyticsEvent& GameType(const GameData& game);
  AnalyticsEvent& WorldId(const GameData& game);
  AnalyticsEvent& WorldType(const GameData& game);
  AnalyticsEvent& Ratings(const GameData& game);
  AnalyticsEvent& SceneName();
  AnalyticsEvent& Plan(const Analytics::Blueprint& plan);

  std::string Describe(const Item& item) const;
  static int64_t WholeNumber(std::string_view text, int32_t otherwise);

  std::string Name;
  // AnalyticsReporter overwrites the world's size by its index after the event is built, so the
  // order of the calls matters.
  std::vector<Engine::IAnalytics::Entry> Entries;

 private:
  // Keys are not checked for duplicates: a repeated key gives two entries, of which AnalyticsFile
  // keeps the last value.
  AnalyticsEvent& Add(std::string key, Engine::IAnalytics::Value value) {
    Entries.emplace_back(std::move(key), std::move(value));
    return *this;
  }
  const GameData* Game() const;

  const IServiceLocator* _container;
};

}  // namespace Qel::Quarvo
