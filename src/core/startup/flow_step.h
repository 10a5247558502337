#pragma once

// What is to be done at some moment, one line for each, in the order in which it happens. The owner of a table runs it;
// whoever builds a step enters its function there.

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
