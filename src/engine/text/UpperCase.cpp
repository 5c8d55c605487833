#include "engine/text/UpperCase.h"

#include <atomic>
#include <clocale>
#include <cstdlib>
#include <cwctype>

namespace Qel::Engine {

static constexpr wchar_t DOTTED_I = L'\u0130';
static std::atomic<bool> IsTurkish = false;

static locale_t AllScripts() {
  static const locale_t UTF8 = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return UTF8;
}

bool IsLowerCase(char32_t letter) { return iswlower_l(wint_t(letter), AllScripts()) != 0; }

template <class F>
static std::string ChangeLetters(const std::string& text, F&& change) {
  locale_t before = uselocale(AllScripts());
  std::wstring letters(text.size() + 1, L'\0');
  size_t length = std::mbstowcs(letters.data(), text.c_str(), letters.size());
  std::string capitals = text;
  if (length != size_t(-1)) {
    for (wchar_t& letter : letters) letter = change(letter);
    capitals.resize(length * MB_CUR_MAX + 1);
    capitals.resize(std::wcstombs(capitals.data(), letters.c_str(), capitals.size()));
  }
  uselocale(before);
  return capitals;
}

static wchar_t CapitalOf(wchar_t letter) { return wchar_t(std::towupper(wint_t(letter))); }

std::string ToUpperCase(const std::string& text) {
  return ChangeLetters(text, [](wchar_t letter) { return letter == DOTTED_I ? L'I' : CapitalOf(letter); });
}

std::string ToCapitals(const std::string& text) {
  return ChangeLetters(text, [isTurkish = IsTurkish.load()](wchar_t letter) {
    return isTurkish && letter == L'i' ? DOTTED_I : CapitalOf(letter);
  });
}

void SetTurkishCapitals(bool on) { IsTurkish = on; }

}  // namespace Qel::Engine
