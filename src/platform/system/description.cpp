/*
 * Gathers facts about the machine from uname, system text files, SDL and sysconf, and writes the
 * texts into buffers of the caller. Values read from a file go through ReadSystemValue and then
 * CopyText, which cuts them to the buffer and replaces an empty one.
 */
#include "platform/system/description.h"

#include <SDL.h>
#include <cstdio>
#include <cstring>
#include <sys/utsname.h>
#include <unistd.h>

namespace Kovra
{
static void CopyText(char *destination, const char *source, u32 size)
{
    std::snprintf(destination, size, "%s", *source ? source : "Unknown");
}

/// Reads the value of the first line that begins with `name`, without separators and quotes.
static void ReadSystemValue(const char *file, const char *name, char *value, u32 size)
{
    char line[512] = "";
    char *found = line;
    if (std::FILE *stream = std::fopen(file, "r"))
    {
        while (std::fgets(line, sizeof(line), stream) && std::strncmp(line, name, std::strlen(name)) != 0)
        {
            // Forgets a line that doesn't match. Otherwise a file without the name would leave its
            // last line here, and that would be taken for the value.
            line[0] = '\0';
        }
        std::fclose(stream);
    }
    if (line[0])
    {
        found += std::strlen(name);
        // Skips what stands between name and value in both formats: `="` in os-release, a tab, a
        // colon and a space in cpuinfo.
        found += std::strspn(found, "\t :=\"");
        found[std::strcspn(found, "\"\n")] = '\0';
    }
    CopyText(value, found, size);
}

void DescribeOperatingSystem(char *text, u32 size)
{
    utsname system = {};
    char distribution[128];
    uname(&system);
    ReadSystemValue("/etc/os-release", "PRETTY_NAME", distribution, sizeof(distribution));
    std::snprintf(text,
                  size,
                  "%s, %s %s, %u-bit",
                  distribution,
                  system.sysname,
                  system.release,
                  static_cast<u32>(sizeof(void *) * 8));
}

void GetMachineName(char *text, u32 size)
{
    utsname system = {};
    uname(&system);
    CopyText(text, system.nodename, size);
}

void GetProcessorName(char *text, u32 size)
{
    ReadSystemValue("/proc/cpuinfo", "model name", text, size);
}

u32 GetMonitorCount()
{
    const int count = SDL_GetNumVideoDisplays();
    // SDL returns a negative error code if its video part isn't running.
    return count > 0 ? static_cast<u32>(count) : 0;
}

u64 GetMemorySize()
{
    return static_cast<u64>(sysconf(_SC_PHYS_PAGES)) * static_cast<u64>(sysconf(_SC_PAGESIZE));
}
}
