#include <cstdlib>
#include <dlfcn.h>
#include <string>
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

int main(int argc, char **argv)
{
    // Nothing leaves this machine, and programs of other tests aren't found. Those that this one starts inherit it.
    setenv("GRAVECALL_ROOM", std::to_string(getpid()).c_str(), 0);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
