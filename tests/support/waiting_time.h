#pragma once

#include "core/types.h"

#include <ostream>
#include <string>

namespace Kovra
{
/// How many seconds a test waited for something. If that is too long, a failing EXPECT_LT also prints what each machine
/// thinks.
struct WaitingTime
{
    operator f32() const { return mSeconds; }
    friend void PrintTo(const WaitingTime &time, std::ostream *out) { *out << time.mSeconds << " s" << time.mMachines; }

    f32 mSeconds = 0;
    std::string mMachines; // only if the test waited in vain
};
}
