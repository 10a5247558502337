#include "core/console/lines.h"

#include "core/console/print.h"
#include "core/text/format.h"
#include "core/text/wide_text.h"
#include "core/threads/flag.h"
#include "core/threads/lock.h"
#include "core/threads/main_thread.h"
#include "core/time/calendar.h"

#include <cstdio>
#include <cstring>
#include <string>

namespace Kovra
{
static constexpr u32 kLineCapacity = 128;
static constexpr u32 kLinesInView = 14;
static constexpr u32 kLinesPerScroll = 10;

static Flag sStandardOutput;
static void (*sListener)(const char16_t *text) = nullptr;
static ConsoleLineMeasure sMeasure = nullptr; // main thread

static ReentrantLock sLock; // guards all below
static ConsoleLine sLines[kLineCapacity];
static u32 sOldest = 0;
static u32 sCount = 0;
static u32 sScroll = 0; // lines between the oldest and the first in view

void SetConsoleStandardOutput(bool on)
{
    sStandardOutput.Set(on);
}

void SetConsoleListener(void (*listener)(const char16_t *text))
{
    sListener = listener;
}

void SetConsoleLineMeasure(ConsoleLineMeasure measure)
{
    sMeasure = measure;
}

static void AppendUtf8(std::string &text, u32 c)
{
    if (c < 0x80)
    {
        text += static_cast<char>(c);
        return;
    }
    const u32 followers = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
    text += static_cast<char>((0xff00 >> (followers + 1)) | (c >> (6 * followers)));
    for (u32 left = followers; left > 0; --left)
    {
        text += static_cast<char>(0x80 | ((c >> (6 * (left - 1))) & 0x3f));
    }
}

/// Writes date, time and text as one piece, because several threads print.
static void WriteToStandardOutput(const char16_t *text)
{
    const DateTime now = GetLocalDateTime(false);
    char time[32];
    FormatString(time,
                 sizeof time,
                 "%.4d-%.2d-%.2d %.2d:%.2d:%.2d ",
                 now.mYear,
                 now.mMonth + 1,
                 now.mDay + 1,
                 now.mHour,
                 now.mMinute,
                 now.mSecond);
    std::string line = time;
    for (; *text; ++text)
    {
        const bool isPair = (text[0] & 0xfc00) == 0xd800 && (text[1] & 0xfc00) == 0xdc00;
        AppendUtf8(line, isPair ? 0x10000 + ((text[0] & 0x3ff) << 10) + (text[1] & 0x3ff) : *text);
        text += isPair ? 1 : 0;
    }
    line += '\n';
    std::fwrite(line.data(), 1, line.size(), stdout);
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

/// The panel's fonts belong to the main thread, so lines of other threads may reach beyond its edge.
static u32 GetLengthOnOneLine(const char16_t *text)
{
    u32 length = GetWideTextLength(text);
    if (length > 0 && IsMainThread() && sMeasure)
    {
        const u32 fitting = sMeasure(text);
        length = fitting < length ? fitting : length;
        length = length > 0 ? length : 1; // a panel too narrow for any character must not hold up the program
    }
    return length < kConsoleLineSize ? length : kConsoleLineSize - 1;
}

bool StoreConsoleLine(const char16_t *text)
{
    if (sStandardOutput.IsSet())
    {
        WriteToStandardOutput(text);
    }
    if (sListener)
    {
        sListener(text);
    }
    do
    {
        const u32 length = GetLengthOnOneLine(text);
        const ScopedLock lock(sLock);
        AddLine(text, length);
        ScrollConsoleView(true);
        text += length;
    } while (*text);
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
