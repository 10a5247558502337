#include "platform/system/standard_input.h"

#include <cstring>
#include <poll.h>
#include <unistd.h>

namespace Kovra
{
static char sHeld[4096]; // read, but not taken yet
static u32 sHeldSize;
static bool sIsOver;

/// Returns true if the shell has the terminal: the system would stop the program if it read then.
static bool IsInBackground()
{
    return isatty(STDIN_FILENO) && tcgetpgrp(STDIN_FILENO) != getpgrp();
}

static void ReadMore()
{
    pollfd input = {STDIN_FILENO, POLLIN, 0};
    if (sIsOver || IsInBackground() || sHeldSize == sizeof sHeld || poll(&input, 1, 0) <= 0)
    {
        return;
    }
    const ssize_t size = read(STDIN_FILENO, sHeld + sHeldSize, sizeof sHeld - sHeldSize);
    sIsOver = size <= 0;
    sHeldSize += sIsOver ? 0 : static_cast<u32>(size);
}

bool ReadInputLine(char *outLine, u32 size)
{
    ReadMore();
    const auto *end = static_cast<const char *>(std::memchr(sHeld, '\n', sHeldSize));
    if (!end && sHeldSize < sizeof sHeld && !(sIsOver && sHeldSize > 0))
    {
        return false;
    }
    const u32 length = end ? static_cast<u32>(end - sHeld) : sHeldSize;
    const u32 taken = length < size ? length : size - 1;
    std::memcpy(outLine, sHeld, taken);
    const bool isFromWindows = taken > 0 && outLine[taken - 1] == '\r'; // a file with its line ends
    outLine[taken - isFromWindows] = '\0';
    sHeldSize -= length + (end != nullptr);
    std::memmove(sHeld, sHeld + length + (end != nullptr), sHeldSize);
    return true;
}
}
