#pragma once

// Prints which case was running when a test crashes or hangs, before the program ends.
//
//     const LastWords lastWords;
//     lastWords.Set("seed 7");

#include "core/types.h"

#include <csignal>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <string>
#include <unistd.h>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#include <sanitizer/common_interface_defs.h>
#define KOVRA_SANITIZED 1
#else
#define KOVRA_SANITIZED 0
#endif

namespace Kovra
{
class LastWords
{
public:
    LastWords()
    {
        std::signal(SIGALRM, EndWhatHangs);
#if KOVRA_SANITIZED
        __sanitizer_set_death_callback(Print);
#else
        std::signal(SIGSEGV, PrintAndEnd);
        std::signal(SIGABRT, PrintAndEnd);
#endif
    }
    ~LastWords()
    {
        Forget();
        std::signal(SIGALRM, SIG_DFL);
        std::signal(SIGSEGV, SIG_DFL);
        std::signal(SIGABRT, SIG_DFL);
    }
    LastWords(const LastWords &) = delete;
    LastWords &operator=(const LastWords &) = delete;

    /// Sets the text from now on. Ends the program if the work takes longer than `seconds`: of processor time, if the
    /// machine is busy.
    void Set(const std::string &text, u32 seconds = 20) const
    {
        std::snprintf(sText, sizeof(sText), "\n%s\n", text.c_str());
        sSeconds = seconds;
        sEnd = GetProcessorTime() + seconds;
        sWaits = 0;
        alarm(seconds);
    }
    void Forget() const
    {
        alarm(0);
        *sText = '\0';
    }

private:
    static void Print()
    {
        const ssize_t written = write(STDERR_FILENO, sText, std::strlen(sText));
        (void)written;
    }

    static i64 GetProcessorTime()
    {
        timespec time;
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        return time.tv_sec;
    }

    static void EndWhatHangs(int signal)
    {
        constexpr u32 kMostWaits = 10; // deadlocks use no processor time
        if (GetProcessorTime() < sEnd && ++sWaits < kMostWaits)
        {
            alarm(sSeconds);
            return;
        }
        PrintAndEnd(signal);
    }

    static void PrintAndEnd(int signal)
    {
        Print();
        std::signal(signal, SIG_DFL);
        std::raise(signal);
    }

    static inline char sText[256];
    static inline u32 sSeconds;
    static inline u32 sWaits;
    static inline i64 sEnd; // processor time
};
}
