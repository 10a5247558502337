#include <dlfcn.h>

#include <gtest/gtest.h>

// What the sanitizers find in other people's libraries: some keep memory for good, the software driver has races.

extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libdbus-1\nleak:libvulkan_lvp\nleak:libVkLayer_khronos_validation\n";
}

extern "C" const char *__tsan_default_suppressions()
{
    return "race:libvulkan_lvp\n";
}

int main(int argc, char **argv)
{
#ifdef __SANITIZE_ADDRESS__
    // Once these are unloaded, the leak checker can't tell their memory from ours.
    dlopen("libvulkan_lvp.so", RTLD_LAZY);
    dlopen("libVkLayer_khronos_validation.so", RTLD_LAZY);
#endif
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
