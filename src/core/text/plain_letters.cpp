/*
 * Replaces letters by plain Latin ones through fixed tables. One function drops the marks of Latin
 * letters and returns a single character; the other looks up Cyrillic and Greek letters and
 * returns a spelling of up to four. Both search their tables in turn and stop at the first hit.
 */
#include "core/text/plain_letters.h"

#include <string_view>

namespace Kovra
{
char16_t GetPlainLetter(char16_t code)
{
    static constexpr struct
    {
        char16_t mFirst;
        std::string_view mLetters; // a blank for characters without a plain letter
    } kRanges[] = {
        {0x0100,
         "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlLlLlNnNnNnnNn"
         "OoOoOo  RrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs"},
        {0x01a0, "Oo"},
        {0x01af, "Uu"},
        {0x1ea0, "AaAaAaAaAaAaAaAaAaAaAaAaEeEeEeEeEeEeEeEeIiIiOoOoOoOoOoOoOoOoOoOoOoOoUuUuUuUuUuUuUuYyYyYyYy"},
    };
    for (const auto &range : kRanges)
    {
        // The distance from the first code is the place in the string: 0x0101 - 0x0100 = 1, which
        // is 'a'.
        const u32 place = static_cast<u32>(code - range.mFirst); // huge for codes before the range
        if (place < range.mLetters.size() && range.mLetters[place] != ' ')
        {
            return static_cast<char16_t>(range.mLetters[place]);
        }
    }
    return 0;
}

const char *SpellInLatin(char16_t code, bool &outIsCapital)
{
    static constexpr struct
    {
        // A letter has the same place in all three lists: 'ж' is at 7 in mSmall, and mSpellings[7]
        // is "zh".
        std::u16string_view mSmall;
        // Small letters without a partner here, such as 'ς', stand last in mSmall, or the places
        // of the others would shift.
        std::u16string_view mCapitals;
        const char *mSpellings[31];
    } kAlphabets[] = {
        {u"абвгдеёжзийклмнопрстуфхцчшщыэюя",
         u"АБВГДЕЁЖЗИЙКЛМНОПРСТУФХЦЧШЩЫЭЮЯ",
         {"a", "b", "v", "g", "d", "e", "yo", "zh", "z",  "i",  "y",    "k", "l", "m",  "n", "o",
          "p", "r", "s", "t", "u", "f", "kh", "ts", "ch", "sh", "shch", "y", "e", "yu", "ya"}},
        {u"ґєіїўђѓѕјљњћќџ",
         u"ҐЄІЇЎЂЃЅЈЉЊЋЌЏ",
         {"g", "ye", "i", "yi", "u", "dj", "g", "dz", "j", "lj", "nj", "c", "k", "dz"}},
        {u"αβγδεζηθικλμνξοπρστυφχψω", u"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ", {"a", "v", "g", "d", "e", "z",  "i",  "th",
                                                                    "i", "k", "l", "m", "n", "x",  "o",  "p",
                                                                    "r", "s", "t", "y", "f", "ch", "ps", "o"}},
        {u"άέήίόύώϊϋςΐΰ", u"ΆΈΉΊΌΎΏΪΫ", {"a", "e", "i", "i", "o", "y", "o", "i", "y", "s", "i", "y"}},
    };
    for (const auto &alphabet : kAlphabets)
    {
        const size_t capital = alphabet.mCapitals.find(code);
        // Set anew for each alphabet, so it ends up false if none has the letter.
        outIsCapital = capital != std::u16string_view::npos;
        const size_t place = outIsCapital ? capital : alphabet.mSmall.find(code);
        if (place != std::u16string_view::npos)
        {
            return alphabet.mSpellings[place];
        }
    }
    return "";
}
}
