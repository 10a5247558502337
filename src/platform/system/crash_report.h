#pragma once

#include "core/types.h"

namespace Kovra
{
/// From now on a crash of any thread writes a report before it ends the process: what happened where, with the
/// functions that led there. `path` is made or replaced then; its folder is made now. Comment and build id are written
/// as they are. Main thread, before others start. False when the path can't be used: the report then goes to standard
/// error.
bool InstallCrashReport(const char *path, const char *comment, u32 buildId);

/// A thread that ran out of stack needs another one to report it. Stands in the thread's first function.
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
