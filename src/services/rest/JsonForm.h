// How the records of the online services look as JSON. One list of members per record serves reading and writing; the
// lists stand in RecordForms.h.
//
//   template <class F> void Form(F& form, ShopSkin& skin) { form("Name", skin.Name)("Price", skin.Price); }
//
// Written: every member, empty texts and missing values as null, enumerations as numbers. Read: names in any case,
// unknown ones are skipped; what is missing or null stays as it is. Any thread.
#pragma once

#include <concepts>
#include <cstdint>
#include <limits>
#include <map>
#include <nlohmann/json.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "helpers/io/Base64.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

// Holds a reference, so the temporary TimeSpan{m.TimeLeft} in a form lets Reader store straight
// into the field of the record. One second is 10,000,000 ticks.
struct TimeSpan {  // 100 ns, as "[-][days.]hh:mm:ss[.fraction]"
  int64_t& Ticks;
};
struct DateTime {  // UTC ticks, as ISO 8601
  int64_t& Ticks;
};

namespace Json {

using Value = nlohmann::ordered_json;

[[noreturn]] void Refuse(const char* wanted);  // throws std::runtime_error
const Value* Find(const Value& object, std::string_view name);
int64_t ParseTimeSpan(const std::string& text);
std::string PrintTimeSpan(int64_t ticks);
int64_t ParseDateTime(const std::string& text);
std::string PrintDateTime(int64_t ticks);

class Reader {
 public:
  explicit Reader(const Value& object) : _object(object) {
    if (!object.is_object()) Refuse("an object");
  }
  // Takes temporaries as well as fields: inside, the named parameter is an lvalue and so fits the
  // reference parameters of Read, wrappers included.
  template <class T>
  Reader& operator()(std::string_view name, T&& member) {
    if (const Value* value = Find(_object, name); value && !value->is_null()) Read(*value, member);
    return *this;
  }

  static void Read(const Value& value, bool& flag) {
    if (!value.is_boolean()) Refuse("true or false");
    flag = value.get<bool>();
  }
  static void Read(const Value& value, std::string& text) {
    if (!value.is_string()) Refuse("a text");
    text = value.get<std::string>();
  }
  // The unsigned test comes first, as the library files non-negative numbers from a text as
  // unsigned. For int8_t, 127 passes the first test, 128 fails both, and -128 passes the second. A
  // number written with a fraction, even 3.0, is refused.
  template <std::integral T>
  static void Read(const Value& value, T& number) {
    if (value.is_number_unsigned() && value.get<uint64_t>() <= uint64_t(std::numeric_limits<T>::max()))
      number = T(value.get<uint64_t>());
    else if (value.is_number_integer() && !value.is_number_unsigned() &&
             value.get<int64_t>() >= int64_t(std::numeric_limits<T>::min()))
      number = T(value.get<int64_t>());
    else
      Refuse("a whole number in its range");
  }
  // Takes either a name or a number. A number only has to fit the underlying type; it is not
  // compared with the named values.
  template <class E>
  requires std::is_enum_v<E>
  static void Read(const Value& value, E& member) {
    if (value.is_string()) {
      const auto named = KitloCore::FromName<E>(value.get_ref<const std::string&>());
      if (!named) Refuse("a known name");
      member = *named;
    } else {
      std::underlying_type_t<E> number{};
      Read(value, number);
      member = E(number);
    }
  }
  template <class T>
  static void Read(const Value& value, std::optional<T>& member) {
    // emplace starts from a fresh T, so nothing of an earlier value mixes with what is read.
    Read(value, member.emplace());
  }
  // Not being a template, this overload wins over the list below, so bytes travel as Base64 text
  // and not as an array of numbers.
  static void Read(const Value& value, std::vector<uint8_t>& bytes) {
    if (!value.is_string()) Refuse("a text");
    auto read = FromBase64(value.get_ref<const std::string&>());
    if (!read) Refuse("bytes");
    bytes = std::move(*read);
  }
  template <class T>
  static void Read(const Value& value, std::vector<T>& list) {
    if (!value.is_array()) Refuse("a list");
    // The list is replaced, not extended. Null entries leave no gap: [1, null, 3] gives two
    // entries, 1 and 3.
    list.clear();
    list.reserve(value.size());
    for (const Value& entry : value)
      if (!entry.is_null()) Read(entry, list.emplace_back());
  }
  template <class T>
  static void Read(const Value& value, std::map<std::string, T>& members) {
    if (!value.is_object()) Refuse("an object");
    // Entries are merged into the map: a name already there is read over, and the others stay.
    for (const auto& [name, entry] : value.items())
      if (!entry.is_null()) Read(entry, members[name]);
  }
  static void Read(const Value& value, TimeSpan& member) {
    if (!value.is_string()) Refuse("a text");
    member.Ticks = ParseTimeSpan(value.get_ref<const std::string&>());
  }
  static void Read(const Value& value, DateTime& member) {
    if (!value.is_string()) Refuse("a text");
    member.Ticks = ParseDateTime(value.get_ref<const std::string&>());
  }
  template <class T>
  requires(std::is_class_v<T>) static void Read(const Value& value, T& record) {
    // Form is looked up by the types of its arguments when this is instantiated, so the lists may
    // be declared after this header.
    Reader reader(value);
    Form(reader, record);
  }

 private:
  const Value& _object;
};

class Writer {
 public:
  template <class T>
  Writer& operator()(std::string_view name, T&& member) {
    // The ordered JSON type keeps the members in the order in which the form names them.
    _object[std::string(name)] = Write(member);
    return *this;
  }
  Value Take() { return std::move(_object); }

  static Value Write(std::string& text) { return text.empty() ? Value() : Value(text); }
  template <class T>
  requires std::is_arithmetic_v<T>
  static Value Write(T number) { return number; }
  template <class E>
  requires std::is_enum_v<E>
  static Value Write(E member) { return std::underlying_type_t<E>(member); }
  template <class T>
  static Value Write(std::optional<T>& member) {
    return member ? Write(*member) : Value();
  }
  static Value Write(std::vector<uint8_t>& bytes) { return bytes.empty() ? Value() : Value(ToBase64(bytes)); }
  // An empty list is written as [], unlike an empty text or empty bytes, which become null.
  template <class T>
  static Value Write(std::vector<T>& list) {
    Value all = Value::array();
    for (auto& entry : list) all.push_back(Write(entry));
    return all;
  }
  static Value Write(TimeSpan& member) { return PrintTimeSpan(member.Ticks); }
  static Value Write(DateTime& member) { return PrintDateTime(member.Ticks); }
  template <class T>
  requires(std::is_class_v<T>) static Value Write(T& record) {
    Writer writer;
    Form(writer, record);
    return writer.Take();
  }

 private:
  Value _object = Value::object();
};

template <class T>
std::string Print(const T& record) {
  // The forms take a changeable record because they also serve reading; Writer changes nothing in
  // it. Broken UTF-8 gets replacement characters here, where the default handler would throw.
  return Writer::Write(const_cast<T&>(record)).dump(-1, ' ', false, Value::error_handler_t::replace);
}

// Reads a record. Throws std::exception when the text is not JSON, or not that of such a record.
template <class T>
T Parse(std::string_view text) {
  // Starts from a value-initialised record, so a missing member keeps its default, and the JSON
  // text null gives the defaults alone.
  T record{};
  const Value value = Value::parse(text);
  if (!value.is_null()) Reader::Read(value, record);
  return record;
}

}  // namespace Json

}  // namespace Qel::Quarvo
