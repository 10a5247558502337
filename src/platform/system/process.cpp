/*
 * Wraps Linux calls about the running process and its children, some of them through files in
 * /proc.
 */
#include "platform/system/process.h"

#include <cstdio>
#include <cstdlib>
#include <malloc.h>
#include <sched.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Kovra
{
u32 GetProcessorCount()
{
    cpu_set_t processors;
    const bool isKnown = sched_getaffinity(0, sizeof(processors), &processors) == 0;
    return isKnown ? static_cast<u32>(CPU_COUNT(&processors)) : 1;
}

u32 GetProcessId()
{
    return static_cast<u32>(getpid());
}

bool GetExecutablePath(char *path, u32 size)
{
    const ssize_t length = readlink("/proc/self/exe", path, size);
    // readlink cuts a long path silently and adds no final zero. A length equal to the size may
    // thus be a cut path, and leaves no room for the zero.
    if (length < 0 || static_cast<u32>(length) >= size)
    {
        return false;
    }
    path[length] = '\0';
    return true;
}

bool IsDebuggerAttached()
{
    i32 tracer = 0;
    if (FILE *status = std::fopen("/proc/self/status", "r"))
    {
        char line[256];
        while (tracer == 0 && std::fgets(line, sizeof(line), status))
        {
            // Lines that don't match leave the tracer at 0, so the loop goes on to the next.
            std::sscanf(line, "TracerPid: %d", &tracer);
        }
        std::fclose(status);
    }
    return tracer != 0;
}

i32 ForkProcess()
{
    // Buffered output would otherwise exist in both processes and could be written twice.
    std::fflush(nullptr);
    return fork();
}

bool WaitForProcess(i32 id)
{
    i32 status = -1;
    return waitpid(id, &status, 0) == id && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

void ReturnFreeMemory()
{
    malloc_trim(0);
}

void EndProcess(i32 exitCode)
{
    // _Exit runs no exit handlers or destructors and needn't write buffered output, so this has to
    // happen first.
    std::fflush(nullptr);
    std::_Exit(exitCode);
}
}
