#pragma once

// Counts heap allocations by the program's own code, to find those in steady frames. Include it in only one file of a
// test program.
//
//     const AllocationCounter counter;
//     ... a frame
//     EXPECT_EQ(counter.GetCount(), 0u);

// The sanitizers replace the heap.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define CAN_COUNT_ALLOCATIONS

#include <cstddef>
#include <cstdlib>
#include <new>

// Calls from libraries don't count: the graphics driver allocates memory for each command.
extern "C" void *__libc_malloc(size_t size);
extern "C" void *__libc_realloc(void *block, size_t size);
extern "C" char __executable_start;
extern "C" char etext;

/// Counts on the thread that created it. Only one may exist at a time.
class AllocationCounter
{
public:
    AllocationCounter()
    {
        sCount = 0;
        sIsCounting = true;
    }
    ~AllocationCounter() { sIsCounting = false; }

    unsigned GetCount() const { return sCount; }

    static void Count(const void *caller) { sCount += sIsCounting && caller >= &__executable_start && caller < &etext; }

private:
    static inline thread_local bool sIsCounting = false;
    static inline thread_local unsigned sCount = 0;
};

extern "C" void *malloc(size_t size)
{
    AllocationCounter::Count(__builtin_return_address(0));
    return __libc_malloc(size);
}

extern "C" void *realloc(void *block, size_t size)
{
    AllocationCounter::Count(__builtin_return_address(0));
    return __libc_realloc(block, size);
}

void *operator new(size_t size)
{
    AllocationCounter::Count(__builtin_return_address(0));
    return __libc_malloc(size);
}

void operator delete(void *block) noexcept
{
    free(block);
}

void operator delete(void *block, size_t) noexcept
{
    free(block);
}
#endif
