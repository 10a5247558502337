#pragma once

namespace Kovra
{
/// Tells another thread to stop, or that something is ready: a thread that sees the flag set also sees everything that
/// was written before. Thread-safe.
class Flag
{
public:
    // Sequentially consistent with semaphores: a thread that sets a flag and then finds no thread to wake can rely on
    // the flag being seen.
    void Set(bool value) { __atomic_store_n(&mSet, value, __ATOMIC_SEQ_CST); }
    bool IsSet() const { return __atomic_load_n(&mSet, __ATOMIC_SEQ_CST); }

private:
    bool mSet = false;
};
}
