// What a test expects. The first expectation that fails ends the test with a sentence.
#pragma once

#include <sstream>
#include <stdexcept>
#include <string>

namespace Qel::Quarvo::PlayTests {

// Turns an unmet expectation into an exception that carries the sentence for the report. As a
// std::runtime_error it also reaches general handlers of std::exception, which send it on from a
// game in another program.
struct AssertionFailed : std::runtime_error {
  using runtime_error::runtime_error;
};

namespace Assert {

inline void IsTrue(bool condition, const std::string& message) {
  if (!condition) throw AssertionFailed(message);
}
inline void IsFalse(bool condition, const std::string& message) { IsTrue(!condition, message); }

template <class T>
std::string Text(const T& value) {
  // The first form that compiles wins: streaming, then a ToString member, then a free ToString.
  // Thanks to boolalpha, a bool reads "true" instead of "1".
  if constexpr (requires(std::ostream & out) { out << value; }) {
    std::ostringstream text;
    text << std::boolalpha << value;
    return text.str();
  } else if constexpr (requires { value.ToString(); }) {
    return value.ToString();
  } else if constexpr (requires { ToString(value); }) {
    return ToString(value);
  } else {
    return "something else";
  }
}

template <class A, class B>
void AreEqual(const A& expected, const B& actual, const std::string& message) {
  if (!(expected == actual))
    throw AssertionFailed(message + "\n  expected: " + Text(expected) + "\n  found:    " + Text(actual));
}

}  // namespace Assert
}  // namespace Qel::Quarvo::PlayTests
