/*
 * Registers callbacks and runs them, newest first. A double registration counts once, and running
 * empties the list, so the second round must register again and adds another "21".
 */
#include "core/startup/shutdown_callbacks.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
TEST(ShutdownCallbacks, RunOnceForEachRunOfTheProgramLatestFirst)
{
    static std::string sCalls;
    sCalls.clear();
    static ShutdownCallback sFirst = {"first", [] { sCalls += "1"; }};
    static ShutdownCallback sSecond = {"second", [] { sCalls += "2"; }};
    for (const char *calls : {"21", "2121"})
    {
        RegisterShutdownCallback(sFirst);
        RegisterShutdownCallback(sSecond);
        RegisterShutdownCallback(sFirst);
        RunShutdownCallbacks();
        RunShutdownCallbacks();
        EXPECT_EQ(sCalls, calls);
    }
}
}
