#include "engine/text/UpperCase.h"

#include <hb.h>

#include <algorithm>
#include <atomic>
#include <clocale>
#include <cstdlib>
#include <cwctype>
#include <string_view>
#include <utility>

namespace Qel::Engine {

static constexpr wchar_t DOTTED_I = L'\u0130';
static std::atomic<bool> IsTurkish = false;

static locale_t AllScripts() {
  static const locale_t UTF8 = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return UTF8;
}

bool IsLowerCase(char32_t letter) { return iswlower_l(wint_t(letter), AllScripts()) != 0; }

// `add(capitals, letter)` appends what stands for a letter.
template <class F>
static std::string ChangeLetters(const std::string& text, F&& add) {
  locale_t before = uselocale(AllScripts());
  std::wstring letters(text.size() + 1, L'\0');
  size_t length = std::mbstowcs(letters.data(), text.c_str(), letters.size());
  std::string changed = text;
  if (length != size_t(-1)) {
    std::wstring capitals;
    for (size_t i = 0; i < length; ++i) add(capitals, letters[i]);
    changed.resize(capitals.size() * MB_CUR_MAX + 1);
    changed.resize(std::wcstombs(changed.data(), capitals.c_str(), changed.size()));
  }
  uselocale(before);
  return changed;
}

static wchar_t CapitalOf(wchar_t letter) { return wchar_t(std::towupper(wint_t(letter))); }

// Whether it is an accent. The marks of Thai, Japanese and Indian letters are none, since they make other letters of
// them; their classes are lower.
static bool IsAccent(hb_codepoint_t mark) {
  return hb_unicode_combining_class(hb_unicode_funcs_get_default(), mark) >=
         HB_UNICODE_COMBINING_CLASS_ATTACHED_BELOW_LEFT;
}

static wchar_t SearchedCapital(wchar_t letter) { return letter == DOTTED_I ? L'I' : CapitalOf(letter); }

static void AddPlain(std::wstring& capitals, wchar_t letter) {
  constexpr wchar_t SHORT_I = L'Й';  // nobody who writes it takes it for another letter with an accent
  // What the table of accents does not take apart. The last two are Arabic: teh marbuta as heh, alef maksura as yeh.
  constexpr std::pair<wchar_t, std::wstring_view> OTHERS[] = {
      {L'ß', L"SS"}, {L'ẞ', L"SS"}, {L'Æ', L"AE"}, {L'Œ', L"OE"},          {L'Đ', L"D"},
      {L'Ł', L"L"},  {L'Ø', L"O"},  {L'’', L"'"},  {L'\u0629', L"\u0647"}, {L'\u0649', L"\u064A"}};
  hb_codepoint_t plain = hb_codepoint_t(SearchedCapital(letter)), rest = 0, mark = 0;
  if (IsAccent(plain)) return;
  while (plain != SHORT_I && hb_unicode_decompose(hb_unicode_funcs_get_default(), plain, &rest, &mark) &&
         IsAccent(mark))
    plain = rest;
  const auto* other = std::ranges::find(OTHERS, wchar_t(plain), &std::pair<wchar_t, std::wstring_view>::first);
  if (other != std::end(OTHERS))
    capitals += other->second;
  else
    capitals += wchar_t(plain);
}

std::string ToPlainCapitals(const std::string& text) { return ChangeLetters(text, AddPlain); }

SearchText::SearchText(const std::string& text)
    : Written(ChangeLetters(text, [](std::wstring& capitals, wchar_t letter) { capitals += SearchedCapital(letter); })),
      Plain(ToPlainCapitals(text)) {}

std::string ToCapitals(const std::string& text) {
  return ChangeLetters(text, [isTurkish = IsTurkish.load()](std::wstring& capitals, wchar_t letter) {
    capitals += isTurkish && letter == L'i' ? DOTTED_I : CapitalOf(letter);
  });
}

void SetTurkishCapitals(bool on) { IsTurkish = on; }

}  // namespace Qel::Engine
