#include "core/console/argument.h"

#include "core/text/wide_text.h"

#include <cstring>

namespace Kovra
{
template <typename Char>
static Char LowerCase(Char c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<Char>(c - 'A' + 'a') : c;
}

/// Returns the rest of the text after `start`, or null if the text doesn't begin with it.
template <typename Char, typename StartChar>
static const Char *SkipStart(const Char *text, const StartChar *start)
{
    for (; *start; ++text, ++start)
    {
        if (LowerCase(*text) != static_cast<Char>(LowerCase(*start)))
        {
            return nullptr;
        }
    }
    return text;
}

template <typename Char>
static bool EqualsWord(const Char *text, const char *word)
{
    const Char *end = SkipStart(text, word);
    return end && !*end;
}

bool StartsWithNoCase(const char16_t *text, const char16_t *start)
{
    return SkipStart(text, start) != nullptr;
}

template <typename Char>
bool ParseConsoleBool(const Char *text, bool &outValue)
{
    if (!text)
    {
        return false;
    }
    while (IsWideSpace(static_cast<char16_t>(*text)))
    {
        ++text;
    }
    const bool isTrue = EqualsWord(text, "1") || EqualsWord(text, "true");
    if (!isTrue && !EqualsWord(text, "0") && !EqualsWord(text, "false"))
    {
        return false;
    }
    outValue = isTrue;
    return true;
}

template bool ParseConsoleBool(const char *text, bool &outValue);
template bool ParseConsoleBool(const char16_t *text, bool &outValue);

const char16_t *StripEnclosingQuotes(const char16_t *text, u32 &outLength)
{
    outLength = GetWideTextLength(text);
    if (outLength < 2 || text[0] != '"')
    {
        return text;
    }
    u32 nextQuote = 1;
    while (text[nextQuote] && text[nextQuote] != '"')
    {
        ++nextQuote;
    }
    if (nextQuote != outLength - 1)
    {
        return text;
    }
    outLength -= 2;
    return text + 1;
}

void TrimWideText(char16_t *text, u32 trimFlags)
{
    u32 start = 0;
    u32 end = GetWideTextLength(text);
    while ((trimFlags & kTrimStart) && IsWideSpace(text[start]))
    {
        ++start;
    }
    while ((trimFlags & kTrimEnd) && end > start && IsWideSpace(text[end - 1]))
    {
        --end;
    }
    std::memmove(text, text + start, (end - start) * sizeof(char16_t));
    text[end - start] = 0;
}
}
