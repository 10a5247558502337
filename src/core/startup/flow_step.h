#pragma once

// Steps to run at a certain moment, one line for each, in their order. The owner of a table runs it; the code that
// provides a step adds its function there.

#include "core/types.h"

namespace Kovra
{
struct FlowStep
{
    const char *mName;
    void (*mRun)();
};

void RunFlowSteps(Span<const FlowStep> steps);
}
