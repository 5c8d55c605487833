// What another game of a play test can be asked to do: functions with a name, which a suite lists in its row beside its
// tests. They run in that other program, with its player and its world, and may take frames like any test.
//
//   static ItemId BlockAt(Vector3i place);
//   std::vector<Step> steps = {MakeStep("BlockAt", &BlockAt)};
//   guest.Ask<std::string>("BlockAt", place);  // in the test
//
// Arguments and answers travel as words: numbers, texts, block positions, and enums by their names.
#pragma once

#include <charconv>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/Numbers.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Vector3i.h"
#include "playtests/framework/Channel.h"

namespace Qel::Quarvo::PlayTests {

struct Step {
  std::string_view Name;
  std::function<std::string(const Words& arguments)> Run;
};

// --- Words

template <class T>
std::string ToWord(const T& value) {
  if constexpr (std::is_convertible_v<const T&, std::string_view>) {
    return std::string(std::string_view(value));
  } else if constexpr (std::is_same_v<T, KitloCore::Vector3i>) {
    return std::to_string(value.x) + " " + std::to_string(value.y) + " " + std::to_string(value.z);
  } else if constexpr (std::is_same_v<T, bool>) {
    return value ? "1" : "0";
  } else if constexpr (std::is_enum_v<T>) {
    return std::string(ToString(value));
  } else {
    char text[64];
    return {text, std::to_chars(text, std::end(text), value).ptr};
  }
}

template <class T>
T FromWord(const std::string& word) {
  const auto number = [&]<class N>(std::string_view text, N) {
    const std::optional<N> value = Engine::ReadNumber<N>(text);
    if (!value) throw std::invalid_argument("\"" + word + "\" is not what a step expects.");
    return *value;
  };
  if constexpr (std::is_same_v<T, std::string>) {
    return word;
  } else if constexpr (std::is_same_v<T, KitloCore::Vector3i>) {
    const size_t first = word.find(' '), second = word.find(' ', first + 1);
    const std::string_view text = word;
    return {number(text.substr(0, first), 0), number(text.substr(first + 1, second - first - 1), 0),
            number(text.substr(second + 1), 0)};
  } else if constexpr (std::is_same_v<T, bool>) {
    return word == "1";
  } else if constexpr (std::is_enum_v<T>) {
    const std::optional<T> value = KitloCore::FromName<T>(word);
    return value ? *value : T(number(word, std::underlying_type_t<T>()));
  } else {
    return number(word, T());
  }
}

template <class R, class... A>
Step MakeStep(std::string_view name, R (*run)(A...)) {
  return {name, [name, run](const Words& words) {
            if (words.size() != sizeof...(A))
              throw std::invalid_argument(std::string(name) + " takes " + std::to_string(sizeof...(A)) + " words.");
            return [&]<size_t... I>(std::index_sequence<I...>)->std::string {
              if constexpr (std::is_void_v<R>) {
                run(FromWord<std::decay_t<A>>(words[I])...);
                return {};
              } else {
                return ToWord(run(FromWord<std::decay_t<A>>(words[I])...));
              }
            }
            (std::index_sequence_for<A...>());
          }};
}

}  // namespace Qel::Quarvo::PlayTests
