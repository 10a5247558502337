#include "core/startup/flow_step.h"

#include "core/console/print.h"

namespace Kovra
{
void RunFlowSteps(Span<const FlowStep> steps)
{
    for (const FlowStep &step : steps)
    {
        if (step.mRun)
        {
            step.mRun();
        }
    }
}

void ListUnbuiltFlowSteps(const char16_t *title, Span<const FlowStep> steps)
{
    for (const FlowStep &step : steps)
    {
        if (!step.mRun)
        {
            ConsolePrint(u"%s: %s is not built yet", title, step.mName);
        }
    }
}
}
