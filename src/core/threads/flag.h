#pragma once

namespace Kovra
{
/// Tells another thread to stop, or that something is ready: whoever sees it set also sees what was written before.
/// Any thread.
class Flag
{
public:
    void Set(bool value) { __atomic_store_n(&mSet, value, __ATOMIC_RELEASE); }
    bool IsSet() const { return __atomic_load_n(&mSet, __ATOMIC_ACQUIRE); }

private:
    bool mSet = false;
};
}
