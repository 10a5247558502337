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
        const u32 place = static_cast<u32>(code - range.mFirst); // huge for codes before the range
        if (place < range.mLetters.size() && range.mLetters[place] != ' ')
        {
            return static_cast<char16_t>(range.mLetters[place]);
        }
    }
    return 0;
}
}
