#pragma once

namespace Kovra
{
/// Tells another thread to stop, or that something is ready: whoever sees it set also sees what was written before.
/// Any thread.
class Flag
{
public:
    // In one order with semaphores: who sets a flag and then finds nobody to wake can rely on its being seen.
    void Set(bool value) { __atomic_store_n(&mSet, value, __ATOMIC_SEQ_CST); }
    bool IsSet() const { return __atomic_load_n(&mSet, __ATOMIC_SEQ_CST); }

private:
    bool mSet = false;
};
}
