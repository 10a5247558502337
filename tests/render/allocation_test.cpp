#include "tests/render/render_fixture.h"

// The sanitizers have a heap of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

#include <cstddef>
#include <new>

// Only calls from the program's own code count: the driver takes memory for each command.
extern "C" void *__libc_malloc(size_t size);
extern "C" void *__libc_realloc(void *block, size_t size);
extern "C" char __executable_start;
extern "C" char etext;

namespace
{
thread_local bool sIsCounting = false;
thread_local unsigned sAllocations = 0;

void Count(const void *caller)
{
    sAllocations += sIsCounting && caller >= &__executable_start && caller < &etext;
}
}

extern "C" void *malloc(size_t size)
{
    Count(__builtin_return_address(0));
    return __libc_malloc(size);
}

extern "C" void *realloc(void *block, size_t size)
{
    Count(__builtin_return_address(0));
    return __libc_realloc(block, size);
}

void *operator new(size_t size)
{
    Count(__builtin_return_address(0));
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

namespace Kovra
{
namespace
{
using SteadyFrame = RenderTest;
}

TEST_F(SteadyFrame, AllocatesNothing)
{
    // The validation layer borrows functions of ours, and would count too.
    StopRenderer();
    StartRenderer(false);
    EXPECT_TRUE(SetSupersamplingScale(1.5f));
    for (u32 frame = 0; frame < 8; ++frame)
    {
        RenderGameFrame();
    }
    sIsCounting = true;
    std::vector<u32> counted(1);
    RenderGameFrame();
    RenderGameFrame();
    sIsCounting = false;
    EXPECT_EQ(sAllocations, counted.size());
}
}
#endif
