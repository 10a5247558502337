/*
 * Starts named threads through the platform layer. The creator lends a record on its stack and
 * sleeps until the new thread has set its name and copied the rest.
 */
#include "core/threads/named_thread.h"

#include "core/threads/semaphore.h"
#include "platform/system/crash_report.h"
#include "platform/system/threads.h"

#include <cstdio>

namespace Kovra
{
namespace
{
/// Stands on the creator's stack until the new thread has copied it.
struct StartRecord
{
    const char *mName;
    void (*mProcedure)(void *);
    void *mArgument;
    Semaphore mStarted{0, 1};
};
}

// Library calls need more than a few pages.
static constexpr u32 kStackSizes[] = {256 * 1024, 512 * 1024, 0};

static thread_local char sName[64];

const char *GetThreadName()
{
    return sName;
}

void SetThreadName(const char *name)
{
    if (sName[0] == '\0')
    {
        std::snprintf(sName, sizeof(sName), "%s", name);
    }
    NameSystemThread(name);
}

static void *RunThread(void *startRecord)
{
    const CrashStack crashStack;
    StartRecord &start = *static_cast<StartRecord *>(startRecord);
    SetThreadName(start.mName);
    void (*procedure)(void *) = start.mProcedure;
    void *argument = start.mArgument;
    // From here on the creator may return and its record be gone, so procedure and argument must
    // be copied before.
    start.mStarted.SignalSemaphore();
    procedure(argument);
    return nullptr;
}

bool CreateThreadNamed(const char *name, void (*procedure)(void *), void *argument, StackClass stack)
{
    StartRecord start = {name, procedure, argument};
    // kStackSizes must follow the order of StackClass. If no thread starts, nobody would signal,
    // so the wait is skipped.
    if (!StartSystemThread(RunThread, &start, kStackSizes[static_cast<u32>(stack)]))
    {
        return false;
    }
    start.mStarted.WaitSemaphore();
    return true;
}
}
