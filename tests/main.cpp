#include <cstdlib>
#include <dlfcn.h>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

#include <gtest/gtest.h>

// Faults in third-party libraries: some keep memory for good, and the software driver has races.

extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libdbus-1\nleak:libvulkan_lvp\nleak:libVkLayer_khronos_validation\n";
}

extern "C" const char *__tsan_default_suppressions()
{
    return "race:libvulkan_lvp\nmutex:libvulkan_lvp\n";
}

/// Libraries stay loaded. Each start of the graphics device would load all drivers several times over, and once one is
/// unloaded, the leak checker can't tell its memory from ours.
extern "C" int dlclose(void *) noexcept
{
    return 0;
}

#ifdef __SANITIZE_ADDRESS__
/// The sanitizer calls it for each new block. Levels load a third faster if their large blocks are in large pages.
extern "C" void __sanitizer_malloc_hook(const volatile void *block, size_t size)
{
    constexpr size_t kPage = 4096, kLarge = 4 << 20;
    if (size >= kLarge)
    {
        madvise(reinterpret_cast<void *>(reinterpret_cast<size_t>(block) / kPage * kPage), size, MADV_HUGEPAGE);
    }
}
#endif

int main(int argc, char **argv)
{
    // Nothing leaves this machine, and programs of other tests aren't found. Those that this one starts inherit it.
    setenv("GRAVECALL_ROOM", std::to_string(getpid()).c_str(), 0);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
