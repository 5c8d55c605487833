#include "engine/text/UpperCase.h"

#include <clocale>
#include <cwctype>

namespace Qel::Engine {

static locale_t AllScripts() {
  static const locale_t UTF8 = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return UTF8;
}

bool IsLowerCase(char32_t letter) { return iswlower_l(wint_t(letter), AllScripts()) != 0; }

std::string ToUpperCase(const std::string& text) {
  locale_t before = uselocale(AllScripts());
  std::wstring letters(text.size() + 1, L'\0');
  size_t length = std::mbstowcs(letters.data(), text.c_str(), letters.size());
  std::string capitals = text;
  if (length != size_t(-1)) {
    for (wchar_t& letter : letters) letter = wchar_t(std::towupper(wint_t(letter)));
    capitals.resize(length * MB_CUR_MAX + 1);
    capitals.resize(std::wcstombs(capitals.data(), letters.c_str(), capitals.size()));
  }
  uselocale(before);
  return capitals;
}

}  // namespace Qel::Engine
