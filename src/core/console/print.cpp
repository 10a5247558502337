#include "core/console/print.h"

#include "core/console/argument.h"
#include "core/console/lines.h"
#include "core/text/wide_text.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace Kovra
{
// A thread's own, so that a command's answer isn't mixed with what the loader prints meanwhile.
static thread_local ConsoleSink sRedirect = nullptr;

ConsoleSink SetConsoleRedirect(ConsoleSink sink)
{
    const ConsoleSink before = sRedirect;
    sRedirect = sink;
    return before;
}

ConsoleSink GetConsoleRedirect()
{
    return sRedirect;
}

bool ConsolePrintLine(const char16_t *line)
{
    const ConsoleSink sink = SetConsoleRedirect(nullptr);
    if (!sink)
    {
        return StoreConsoleLine(line);
    }
    const bool result = sink(line);
    SetConsoleRedirect(sink);
    return result;
}

bool ConsolePrintLines(const char *text)
{
    while (text)
    {
        const char *end = std::strchr(text, '\n');
        char16_t line[256];
        WidenText(line, text, end ? std::min<u32>(u32(end - text) + 1, std::size(line)) : std::size(line));
        ConsolePrintLine(line);
        text = end ? end + 1 : nullptr;
    }
    return true;
}

bool ConsolePrintV(const char16_t *format, const FormatArgument *arguments, u32 count)
{
    char16_t text[1024];
    FormatWideStringV(text, sRedirect ? 1024 : kConsoleLineSize, format, arguments, count);
    TrimWideText(text, kTrimEnd);
    return ConsolePrintLine(text);
}
}
