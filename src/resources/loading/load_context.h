#pragma once

#include "core/types.h"

namespace Kovra
{
class Flag;

inline constexpr i32 kNoLoadSet = -1;

/// The load set that the calling thread loads for. Resources created meanwhile belong to it; see load_sets.h.
struct LoadContext
{
    i32 mSet = kNoLoadSet;
    u32 mGroup = 3;                // texture group
    const Flag *mCancel = nullptr; // set to cancel the load
};

/// The calling thread's context.
const LoadContext &GetLoadContext();
void SetLoadContext(const LoadContext &context);

/// Returns the current load set's bit in the masks of shared resources. Without a load set, returns the last bit.
inline u32 GetLoadSetBit()
{
    return 1u << (GetLoadContext().mSet & 31);
}

/// Changes the context for a scope: for a file that is loaded at once, or for work from another thread.
class LoadContextScope
{
public:
    explicit LoadContextScope(const LoadContext &context) : mBefore(GetLoadContext()) { SetLoadContext(context); }
    ~LoadContextScope() { SetLoadContext(mBefore); }
    LoadContextScope(const LoadContextScope &) = delete;
    LoadContextScope &operator=(const LoadContextScope &) = delete;

private:
    const LoadContext mBefore;
};
}
