#pragma once

#include "core/types.h"

namespace Kovra
{
class Flag;

inline constexpr i32 kNoLoadSet = -1;

/// For whom the calling thread loads. What it creates meanwhile belongs to them; see load_sets.h.
struct LoadContext
{
    i32 mSet = kNoLoadSet;
    u32 mGroup = 3;                // of textures
    const Flag *mCancel = nullptr; // set: the load is to end early
};

/// The calling thread's own.
const LoadContext &GetLoadContext();
void SetLoadContext(const LoadContext &context);

/// The set's bit in the masks of what is shared. Without a set it is the last one's.
inline u32 GetLoadSetBit()
{
    return 1u << (GetLoadContext().mSet & 31);
}

/// Another context for a while: for a file that is loaded at once, or for work that came from another thread.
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
