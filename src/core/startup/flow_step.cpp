#include "core/startup/flow_step.h"

namespace Kovra
{
void RunFlowSteps(Span<const FlowStep> steps)
{
    for (const FlowStep &step : steps)
    {
        step.mRun();
    }
}
}
