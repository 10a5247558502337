/*
 * Starts detached POSIX threads and gives them names that fit the system's limit.
 */
#include "platform/system/threads.h"

#include <cstring>
#include <pthread.h>
#include <unistd.h>

namespace Kovra
{
bool StartSystemThread(void *(*procedure)(void *), void *argument, u32 stackSize)
{
    pthread_attr_t attributes;
    if (pthread_attr_init(&attributes) != 0)
    {
        return false;
    }
    // The thread's handle is dropped below, so nobody could join it to free its resources.
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    if (stackSize != 0)
    {
        pthread_attr_setstacksize(&attributes, stackSize);
    }
    pthread_t thread;
    const bool started = pthread_create(&thread, &attributes, procedure, argument) == 0;
    pthread_attr_destroy(&attributes);
    return started;
}

void NameSystemThread(const char *name)
{
    if (IsFirstThread())
    {
        return;
    }
    constexpr size_t kLongest = 15;
    const size_t length = std::strlen(name);
    size_t number = length;
    // Finds where the number at the end begins, counting at most 15 digits.
    while (number > 0 && length - number < kLongest && name[number - 1] >= '0' && name[number - 1] <= '9')
    {
        --number;
    }
    char shortName[kLongest + 1] = {};
    const size_t digits = length - number;
    // "BackgroundWorker12" has 2 digits, which leaves 13 characters for the front:
    // "BackgroundWor12". The system would reject a longer name instead of cutting it.
    const size_t front = number < kLongest - digits ? number : kLongest - digits;
    std::memcpy(shortName, name, front);
    std::memcpy(shortName + front, name + number, digits);
    pthread_setname_np(pthread_self(), shortName);
}

bool IsFirstThread()
{
    // On Linux, the first thread's id equals the process id.
    return gettid() == getpid();
}
}
