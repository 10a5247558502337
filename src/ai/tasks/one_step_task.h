#pragma once

#include "ai/tasks/task_families.h"

namespace Kovra
{
/// An action that is over as soon as it has started.
template <u32 kType, u32 kVersion = 0>
class OneStepTask : public TaskWithState<ActionTask, kType, kVersion>
{
public:
    using TaskWithState<ActionTask, kType, kVersion>::TaskWithState;

    /// Returns false to fail.
    virtual bool Run() = 0;

    bool Start() override
    {
        StartTask(*this);
        const bool hasSucceeded = Run();
        EndTask(*this, hasSucceeded);
        return hasSucceeded;
    }
};
}
