#include "core/console/lines.h"

#include "core/console/print.h"
#include "core/text/wide_text.h"
#include "core/threads/lock.h"

#include <cstdio>
#include <cstring>

namespace Kovra
{
static constexpr u32 kLineCapacity = 128;
static constexpr u32 kLinesInView = 14;
static constexpr u32 kLinesPerScroll = 10;

static ReentrantLock sLock; // guards all below
static ConsoleLine sLines[kLineCapacity];
static u32 sOldest = 0;
static u32 sCount = 0;
static u32 sScroll = 0; // lines between the oldest and the first in view
static ConsoleLineMeasure sMeasure = nullptr;
static bool sStandardOutput = false;

void SetConsoleStandardOutput(bool on)
{
    const ScopedLock lock(sLock);
    sStandardOutput = on;
}

void SetConsoleLineMeasure(ConsoleLineMeasure measure)
{
    const ScopedLock lock(sLock);
    sMeasure = measure;
}

static void WriteToStandardOutput(const char16_t *text)
{
    char narrow[kConsoleLineSize * 4];
    NarrowText(narrow, text, sizeof(narrow));
    std::puts(narrow);
    std::fflush(stdout);
}

static void AddLine(const char16_t *text, u32 length)
{
    ConsoleLine &line = sLines[(sOldest + sCount) % kLineCapacity];
    std::memcpy(line.mText, text, length * sizeof(char16_t));
    line.mText[length] = 0;
    if (sCount < kLineCapacity)
    {
        ++sCount;
    }
    else
    {
        sOldest = (sOldest + 1) % kLineCapacity;
    }
}

static u32 GetLengthOnOneLine(const char16_t *text)
{
    u32 length = GetWideTextLength(text);
    if (sMeasure && length > 0)
    {
        const u32 fitting = sMeasure(text);
        length = fitting < length ? fitting : length;
        length = length > 0 ? length : 1; // a panel too narrow for any character must not hold up the program
    }
    return length < kConsoleLineSize ? length : kConsoleLineSize - 1;
}

bool StoreConsoleLine(const char16_t *text)
{
    const ScopedLock lock(sLock);
    if (sStandardOutput)
    {
        WriteToStandardOutput(text);
    }
    do
    {
        const u32 length = GetLengthOnOneLine(text);
        AddLine(text, length);
        text += length;
    } while (*text);
    ScrollConsoleView(true);
    return true;
}

void ClearConsoleLines()
{
    const ScopedLock lock(sLock);
    sOldest = 0;
    sCount = 0;
    sScroll = 0;
}

u32 GetConsoleLineCount()
{
    const ScopedLock lock(sLock);
    return sCount;
}

bool GetConsoleLine(u32 index, ConsoleLine &outLine)
{
    const ScopedLock lock(sLock);
    if (index >= sCount)
    {
        return false;
    }
    outLine = sLines[(sOldest + index) % kLineCapacity];
    return true;
}

u32 ScrollConsoleView(bool towardsNewest)
{
    const ScopedLock lock(sLock);
    const u32 last = sCount > kLinesInView ? sCount - kLinesInView : 0;
    const u32 possible = towardsNewest ? last - sScroll : sScroll;
    const u32 moved = possible < kLinesPerScroll ? possible : kLinesPerScroll;
    sScroll = towardsNewest ? sScroll + moved : sScroll - moved;
    return moved;
}

u32 GetConsoleLinesInView(ConsoleLine *outLines, u32 maximum)
{
    const ScopedLock lock(sLock);
    const u32 end = sScroll + (sCount < kLinesInView ? sCount : kLinesInView);
    u32 copied = 0;
    while (copied < maximum && copied < end)
    {
        GetConsoleLine(end - 1 - copied, outLines[copied]);
        ++copied;
    }
    return copied;
}
}
