#pragma once

#include "core/types.h"

namespace Kovra
{
/// From now on, a crash of any thread writes a report before it ends the process: the kind of crash, its location and
/// the call stack. `path` is created or replaced at the crash, its folder now. Comment and build id are written
/// unchanged. Main thread, before others start. Returns false if the path can't be used: the report then goes to
/// standard error.
bool InstallCrashReport(const char *path, const char *comment, u32 buildId);

/// An alternative stack for reporting a stack overflow. Create it in the thread's first function.
class CrashStack
{
public:
    CrashStack();
    ~CrashStack();
    CrashStack(const CrashStack &) = delete;
    CrashStack &operator=(const CrashStack &) = delete;

private:
    void *mReplaced;
    size_t mReplacedSize;
    alignas(16) u8 mMemory[32 * 1024];
};
}
