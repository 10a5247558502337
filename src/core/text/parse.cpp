/*
 * Parses numbers from char and char16_t text with one set of templates. Both parsers skip white
 * space and a sign, gather the digits, check that the number ends there, and apply the sign last.
 */
#include "core/text/parse.h"

#include "core/text/wide_text.h"

namespace Kovra
{
/// Skips white space and a sign.
template <typename Char>
static const Char *SkipToNumber(const Char *text, bool &outNegative)
{
    while (IsWideSpace(static_cast<char16_t>(*text)))
    {
        ++text;
    }
    outNegative = *text == '-';
    return *text == '-' || *text == '+' ? text + 1 : text;
}

template <typename Char>
static bool IsNumberEnd(Char c)
{
    return c == 0 || IsWideSpace(static_cast<char16_t>(c));
}

/// Returns -1 if the character isn't a digit.
template <typename Char>
static i32 GetDigit(Char c, bool hexadecimal)
{
    if (c >= '0' && c <= '9')
    {
        return c - '0';
    }
    // Setting this bit turns 'A' to 'F' into 'a' to 'f', so one range check serves both cases.
    const Char lower = static_cast<Char>(c | 0x20);
    return hexadecimal && lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

template <typename Char>
bool ParseInt(const Char *text, i32 &outValue, bool hexadecimal)
{
    if (!text)
    {
        return false;
    }
    bool isNegative;
    text = SkipToNumber(text, isNegative);
    // The prefix counts behind a sign too, and whatever the caller asked for: "-0x10" gives -16.
    if (text[0] == '0' && (text[1] == 'x' || text[1] == 'X'))
    {
        hexadecimal = true;
        text += 2;
    }
    else if (!hexadecimal && text[0] == '0' && GetDigit(text[1], false) >= 0)
    {
        // "07" ends here, while "0" passes because no digit follows it.
        return false;
    }
    // Without this check "", "-" and "0x" would count as 0.
    if (GetDigit(*text, hexadecimal) < 0)
    {
        return false;
    }
    u32 value = 0;
    for (; GetDigit(*text, hexadecimal) >= 0; ++text)
    {
        value = value * (hexadecimal ? 16 : 10) + static_cast<u32>(GetDigit(*text, hexadecimal));
    }
    if (!IsNumberEnd(*text))
    {
        return false;
    }
    // Negating the unsigned value is defined for every input: "-2147483648" gives the smallest
    // i32.
    outValue = static_cast<i32>(isNegative ? 0 - value : value);
    return true;
}

template <typename Char>
bool ParseFloat(const Char *text, f32 &outValue)
{
    if (!text)
    {
        return false;
    }
    bool isNegative;
    text = SkipToNumber(text, isNegative);
    if (*text != '.' && GetDigit(*text, false) < 0)
    {
        return false;
    }
    f64 value = 0;
    for (; GetDigit(*text, false) >= 0; ++text)
    {
        value = value * 10 + GetDigit(*text, false);
    }
    if (*text == '.')
    {
        f64 scale = 1;
        for (++text; GetDigit(*text, false) >= 0; ++text)
        {
            // Each digit weighs a tenth of the one before: ".25" adds 2 * 0.1 and 5 * 0.01.
            scale *= 0.1;
            value += GetDigit(*text, false) * scale;
        }
    }
    // Steps over one 'f', as in "1.5f"; a second one fails the check below.
    text += *text == 'f';
    if (!IsNumberEnd(*text))
    {
        return false;
    }
    outValue = static_cast<f32>(isNegative ? -value : value);
    return true;
}

// The templates' bodies are visible only here, so other files can link just these four.
template bool ParseInt(const char *, i32 &, bool);
template bool ParseInt(const char16_t *, i32 &, bool);
template bool ParseFloat(const char *, f32 &);
template bool ParseFloat(const char16_t *, f32 &);
}
