/*
 * Turns the collections of texts into bytes and back, and loads them from their files. For a
 * record, a Fields overload names the members in the order of the file, and TextReader and
 * TextWriter both go through that list, so the two directions can't drift apart. Control passes
 * from Load to Deserialize, into the reader, to Fields and back into the reader with the members,
 * until numbers and strings are left. Nothing is kept between calls.
 */
#include "shell/localization/BinaryLocalizationSerialization.h"

#include "engine/assets/Resources.h"

namespace Qel::Quarvo::BinaryLocalizationSerialization {

namespace {

// Numbers take four bytes, whatever they take in memory. Lists and maps begin with their length.
template <class T>
concept Number = std::is_integral_v<T> || std::is_enum_v<T>;

// The overloads of Read sort the fields by kind: number, string, list, map; whatever is none of
// these is a record. Fields is declared further down and is still found, because the lookup
// happens at instantiation, in the namespace of the reader.
class TextReader {
 public:
  explicit TextReader(ByteReader in) : _in(in) {}

  // The fold over the comma runs from left to right, so the fields come off the bytes in the order
  // listed.
  void operator()(auto&... fields) { (Read(fields), ...); }

 private:
  // A number is cast without a check, so an enum may come out with a value that has no name. Users
  // of the texts must reckon with that.
  void Read(Number auto& value) { value = std::remove_reference_t<decltype(value)>(_in.Read<int32_t>()); }
  void Read(std::string& text) { text = _in.Read<std::string>(); }
  template <class T>
  void Read(std::vector<T>& list) {
    for (size_t i = _in.ReadCount(4); i > 0; --i) Read(list.emplace_back());
  }
  template <class K, class V>
  void Read(std::map<K, V>& map) {
    for (size_t i = _in.ReadCount(8); i > 0; --i) {
      K key;
      Read(key);
      auto [entry, isNew] = map.try_emplace(key);
      // The cast to int64_t also means that only maps with a number or an enum as key can be read.
      if (!isNew) throw RecordError("A table of texts has entry " + std::to_string(int64_t(key)) + " twice");
      Read(entry->second);
    }
  }
  void Read(auto& record) { Fields(*this, record); }

  ByteReader _in;
};

class TextWriter {
 public:
  explicit TextWriter(ByteWriter& out) : _out(out) {}

  void operator()(const auto&... fields) { (Write(fields), ...); }

 private:
  void Write(const Number auto& value) { _out.Write(int32_t(value)); }
  void Write(const std::string& text) { _out.Write(text); }
  template <class T>
  void Write(const std::vector<T>& list) {
    // The length is a Number as well, so it takes four bytes like the others.
    Write(list.size());
    for (const T& item : list) Write(item);
  }
  template <class K, class V>
  void Write(const std::map<K, V>& map) {
    Write(map.size());
    for (const auto& [key, value] : map) {
      Write(key);
      Write(value);
    }
  }
  void Write(const auto& record) { Fields(*this, record); }

  ByteWriter& _out;
};

// Lets one Fields serve both directions: the reader passes a T to fill, the writer a const T.
template <class D, class T>
concept Of = std::same_as<std::remove_const_t<D>, T>;

// The order of the arguments is the form of the file. Whoever adds, removes or swaps a field has
// to write the files anew, as they carry no names of fields.
void Fields(auto& io, Of<UILocalizedCollection> auto& d) { io(d.Elements); }
void Fields(auto& io, Of<UILocalizedItem> auto& d) { io(d.Value, d.TextsByCloneId); }
void Fields(auto& io, Of<ItemsLocalizedCollection> auto& d) { io(d.Items); }
void Fields(auto& io, Of<LocalizedItem> auto& d) { io(d.LocalizedTexts); }
void Fields(auto& io, Of<LocalizedItemText> auto& d) { io(d.Description, d.ExtendedDescription); }
void Fields(auto& io, Of<LanguageDescription> auto& d) { io(d.Language, d.Text); }
void Fields(auto& io, Of<LanguageItem> auto& d) { io(d.SystemLanguage, d.Description, d.ExtendedDescription); }
void Fields(auto& io, Of<DescriptionItem> auto& d) { io(d.CloneId, d.Descriptions); }
void Fields(auto& io, Of<TipsData> auto& d) { io(d.TipsElement, d.Descriptions); }
void Fields(auto& io, Of<QuestTexts> auto& d) { io(d.Id, d.Name, d.Description, d.Conditions); }
void Fields(auto& io, Of<RandomNames> auto& d) { io(d.Names); }
void Fields(auto& io, Of<QuestRewardData> auto& d) { io(d.QuestId, d.ExperienceAmount, d.GoldAmount); }

template <class T>
T Load(const std::string& path) {
  const std::vector<std::byte> file = Engine::Resources::ReadFile(path);
  if (file.empty()) throw std::runtime_error("The texts " + path + " are missing");
  try {
    return Deserialize<T>(ByteReader({reinterpret_cast<const uint8_t*>(file.data()), file.size()}));
  } catch (const RecordError& error) {
    // Thrown again with the path, as the reader knows only bytes and not which file they come
    // from.
    throw RecordError("The texts " + path + " are damaged: " + error.what());
  }
}

}  // namespace

template <class T>
void Serialize(ByteWriter& out, const T& texts) {
  TextWriter writer(out);
  writer(texts);
}
template <class T>
T Deserialize(ByteReader in) {
  T texts;
  TextReader reader(in);
  reader(texts);
  return texts;
}

// The bodies of both templates stand in this file, so other files can link only with the types
// listed here. A new collection needs its own line.
#define FORM_OF(...)                                        \
  template void Serialize(ByteWriter&, const __VA_ARGS__&); \
  template __VA_ARGS__ Deserialize(ByteReader);
FORM_OF(UILocalizedCollection)
FORM_OF(ItemsLocalizedCollection)
FORM_OF(std::vector<TipsData>)
FORM_OF(std::vector<QuestTexts>)
FORM_OF(std::vector<RandomNames>)
FORM_OF(std::vector<QuestRewardData>)
#undef FORM_OF

std::string GetUiBinaryFileLocation(SystemLanguage language) {
  return "Localization/UI/" + ToString(language) + ".dat";
}
std::string GetItemsBinaryFileLocation(SystemLanguage language) {
  return "Localization/Items/" + ToString(language) + ".dat";
}
std::string GetBinarLocationByHeader(std::string_view header) { return "Localization/" + std::string(header) + ".dat"; }

UILocalizedCollection DeserializeUIElements(SystemLanguage language) {
  return Load<UILocalizedCollection>(GetUiBinaryFileLocation(language));
}
ItemsLocalizedCollection DeserializeItems(SystemLanguage language) {
  return Load<ItemsLocalizedCollection>(GetItemsBinaryFileLocation(language));
}
std::vector<TipsData> DeserializeTips() { return Load<std::vector<TipsData>>(GetBinarLocationByHeader(TIPSELEMENTS)); }
std::vector<QuestTexts> DeserializeQuests() {
  return Load<std::vector<QuestTexts>>(GetBinarLocationByHeader(QUESTELEMENTS));
}
std::vector<RandomNames> DeserializeWorldNames() {
  return Load<std::vector<RandomNames>>(GetBinarLocationByHeader(WorldElements));
}
std::vector<RandomNames> DeserializeNickNames() {
  return Load<std::vector<RandomNames>>(GetBinarLocationByHeader(NickNamesElements));
}
std::vector<RandomNames> DeserializeBlueprintNames() {
  return Load<std::vector<RandomNames>>(GetBinarLocationByHeader(BlueprintElements));
}
std::vector<QuestRewardData> DeserealizeQuestRewards() {
  return Load<std::vector<QuestRewardData>>(GetBinarLocationByHeader(QuestsRewards));
}

}  // namespace Qel::Quarvo::BinaryLocalizationSerialization
