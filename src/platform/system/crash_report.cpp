#include "platform/system/crash_report.h"

#include "core/threads/named_thread.h"
#include "platform/files/files.h"
#include "platform/system/program_symbols.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <ucontext.h>
#include <unistd.h>

// Code that runs after the crash may have interrupted anything, even the heap. So it only makes system calls and calls
// functions that only read memory. The rest is prepared here beforehand.

namespace Kovra
{
static constexpr int kSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

static char sPath[kLongestPath];
static char sComment[64];
static u32 sBuildId;

namespace
{
/// Formats text without allocating memory.
class ReportFile
{
public:
    explicit ReportFile(int file) : mFile(file) {}

    void WriteBytes(const char *bytes, size_t size)
    {
        while (size != 0)
        {
            const ssize_t written = write(mFile, bytes, size);
            if (written <= 0)
            {
                return;
            }
            bytes += written;
            size -= static_cast<size_t>(written);
        }
    }

    void WriteText(const char *text) { WriteBytes(text, std::strlen(text)); }

    void WriteNumber(u64 value, u32 base = 10, u32 digits = 1)
    {
        char text[24];
        char *const end = text + sizeof(text);
        char *first = end;
        while (value != 0 || first > end - digits)
        {
            *--first = "0123456789abcdef"[value % base];
            value /= base;
        }
        WriteBytes(first, static_cast<size_t>(end - first));
    }

    void WriteAddress(const void *address)
    {
        WriteText("0x");
        WriteNumber(reinterpret_cast<u64>(address), 16, 16);
    }

private:
    int mFile;
};
}

/// Writes the names in "_ZN5Kovra8RunFrameEv" as "Kovra::RunFrame", without arguments.
static void WriteFunctionName(ReportFile &report, const char *symbol)
{
    const char *next = std::strncmp(symbol, "_Z", 2) == 0 ? symbol + 2 + std::strspn(symbol + 2, "NKLZ") : symbol;
    if (*next < '1' || *next > '9')
    {
        report.WriteText(symbol);
        return;
    }
    for (const char *separator = ""; *next >= '1' && *next <= '9'; separator = "::")
    {
        size_t length = 0;
        for (; *next >= '0' && *next <= '9'; ++next)
        {
            length = length * 10 + static_cast<size_t>(*next - '0');
        }
        report.WriteText(separator);
        report.WriteBytes(next, length);
        next += length;
        next += *next == 'L'; // a static function follows
    }
}

/// Returns the instruction at which the signal came.
static const void *GetCrashedInstruction([[maybe_unused]] const void *context)
{
#if defined(__x86_64__)
    return reinterpret_cast<void *>(static_cast<const ucontext_t *>(context)->uc_mcontext.gregs[REG_RIP]);
#else
    return nullptr;
#endif
}

static void WriteCallStack(ReportFile &report, const void *crashedInstruction)
{
    void *frames[100];
    const int count = backtrace(frames, static_cast<int>(std::size(frames)));
    int first = 0; // the frames before the crashed one belong to this report
    while (first < count && frames[first] != crashedInstruction)
    {
        ++first;
    }
    first = first == count ? 0 : first;
    for (int index = first; index < count; ++index)
    {
        // Callers are known by where they go on, which can be behind their last instruction.
        const char *address = static_cast<const char *>(frames[index]);
        const char *symbol = FindProgramSymbol(address - (address != crashedInstruction));
        report.WriteText("  ");
        report.WriteAddress(address);
        report.WriteText(" ");
        WriteFunctionName(report, symbol ? symbol : "(not in the program itself)");
        report.WriteText("\n");
    }
}

/// Writes the memory map, which tells the library that an address belongs to.
static void WriteMemoryMap(ReportFile &report)
{
    const int map = open("/proc/self/maps", O_RDONLY | O_CLOEXEC);
    char buffer[1024];
    for (ssize_t size = read(map, buffer, sizeof(buffer)); size > 0; size = read(map, buffer, sizeof(buffer)))
    {
        report.WriteBytes(buffer, static_cast<size_t>(size));
    }
    close(map);
}

static void WriteReport(int file, const siginfo_t &signal, const void *context)
{
    ReportFile report(file);
    report.WriteText("Signal:  ");
    report.WriteNumber(static_cast<u64>(signal.si_signo));
    report.WriteText(", ");
    report.WriteText(sigdescr_np(signal.si_signo));
    report.WriteText("\nAddress: ");
    report.WriteAddress(signal.si_signo == SIGABRT ? nullptr : signal.si_addr);
    report.WriteText("\nThread:  ");
    report.WriteText(GetThreadName());
    report.WriteText("\nComment: ");
    report.WriteText(sComment);
    report.WriteText("\nBuild:   ");
    report.WriteNumber(sBuildId);
    report.WriteText("\n\nCall stack, from the function that crashed to its callers:\n");
    WriteCallStack(report, GetCrashedInstruction(context));
    report.WriteText("\nMemory map:\n");
    WriteMemoryMap(report);
}

static void HandleCrash(int number, siginfo_t *signal, void *context)
{
    static std::atomic_flag sIsReporting;
    while (sIsReporting.test_and_set())
    {
        pause(); // another thread crashed first and is about to end the process
    }
    const int file = open(sPath, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
    ReportFile errors(STDERR_FILENO);
    errors.WriteText("The program crashed. ");
    errors.WriteText(file < 0 ? "" : sPath);
    errors.WriteText("\n");
    WriteReport(file < 0 ? STDERR_FILENO : file, *signal, context);

    // The signal comes again as soon as this function returns, and ends the process in the usual way.
    ::signal(number, SIG_DFL);
    raise(number);
}

/// Keeps the report's path and creates its folder.
static bool PreparePath(const char *path)
{
    const int length = std::snprintf(sPath, sizeof(sPath), "%s", path);
    if (length < 0 || static_cast<size_t>(length) >= sizeof(sPath))
    {
        sPath[0] = '\0';
        return false;
    }
    char *separator = std::strrchr(sPath, '/');
    if (!separator)
    {
        return true;
    }
    *separator = '\0';
    const bool isThere = CreateFolder(sPath);
    *separator = '/';
    return isThere;
}

bool InstallCrashReport(const char *path, const char *comment, u32 buildId)
{
    const bool hasPath = PreparePath(path);
    std::snprintf(sComment, sizeof(sComment), "%s", comment);
    sBuildId = buildId;
    LoadProgramSymbols();
    void *frame;
    backtrace(&frame, 1); // the first call loads a library

    static const CrashStack sMainThreadStack;
    struct sigaction action = {};
    action.sa_sigaction = HandleCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (const int signal : kSignals)
    {
        sigaddset(&action.sa_mask, signal); // a crash within the report ends the process at once
    }
    for (const int signal : kSignals)
    {
        sigaction(signal, &action, nullptr);
    }
    return hasPath;
}

static stack_t MakeSignalStack(void *memory, size_t size)
{
    return {.ss_sp = memory, .ss_flags = memory ? 0 : SS_DISABLE, .ss_size = size};
}

CrashStack::CrashStack()
{
    const stack_t own = MakeSignalStack(mMemory, sizeof(mMemory));
    stack_t replaced = {};
    sigaltstack(&own, &replaced);
    mReplaced = replaced.ss_sp;
    mReplacedSize = replaced.ss_size;
}

CrashStack::~CrashStack()
{
    const stack_t replaced = MakeSignalStack(mReplaced, mReplacedSize);
    sigaltstack(&replaced, nullptr);
}
}
