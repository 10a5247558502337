#include "resources/loading/load_sets.h"

#include "core/text/name_hash.h"
#include "core/threads/main_thread.h"

#include <atomic>

namespace Kovra
{
namespace
{
constexpr u32 kLoadSets = 32; // as many as a mask has bits

struct LoadSet
{
    NameHash mName = 0; // 0: free
    u32 mGroup = 0;
};
}

static thread_local LoadContext sContext;
static LoadSet sSets[kLoadSets];

// Walked without a lock: those who join come first, and nobody leaves during a walk.
static std::atomic<LoadSetListener *> sListeners;

const LoadContext &GetLoadContext()
{
    return sContext;
}

void SetLoadContext(const LoadContext &context)
{
    sContext = context;
}

void AddLoadSetListener(LoadSetListener &listener)
{
    listener.mNextListener = sListeners;
    while (!sListeners.compare_exchange_weak(listener.mNextListener, &listener))
    {
    }
}

void RemoveLoadSetListener(LoadSetListener &listener)
{
    if (sListeners == &listener)
    {
        sListeners = listener.mNextListener;
        return;
    }
    for (LoadSetListener *other = sListeners; other; other = other->mNextListener)
    {
        if (other->mNextListener == &listener)
        {
            other->mNextListener = listener.mNextListener;
            return;
        }
    }
}

static LoadSet *FindLoadSet(NameHash name)
{
    for (LoadSet &set : sSets)
    {
        if (set.mName == name)
        {
            return &set;
        }
    }
    return nullptr;
}

void InitLoadSets()
{
    for (LoadSet &set : sSets)
    {
        set = {};
    }
    LoadContext context;
    OpenLoadSet("Permanent", 1, context);
    SetLoadContext(context);
}

bool OpenLoadSet(const char *name, u32 group, LoadContext &outContext)
{
    CheckMainThread();
    const NameHash hash = HashName(name);
    LoadSet *set = FindLoadSet(hash);
    if (!set && (set = FindLoadSet(0)))
    {
        *set = {hash, group};
    }
    outContext = set ? LoadContext{static_cast<i32>(set - sSets), set->mGroup} : GetLoadContext();
    return set != nullptr;
}

static void ReleaseSet(u32 set)
{
    CheckMainThread();
    for (LoadSetListener *listener = sListeners; listener; listener = listener->mNextListener)
    {
        listener->ReleaseLoadSet(set);
    }
    if (sContext.mSet == static_cast<i32>(set))
    {
        sContext.mSet = kNoLoadSet;
    }
    sSets[set] = {};
}

bool UnloadLoadSet(const char *name)
{
    const NameHash hash = HashName(name);
    LoadSet *set = hash ? FindLoadSet(hash) : nullptr;
    if (set)
    {
        ReleaseSet(static_cast<u32>(set - sSets));
    }
    return set != nullptr;
}

void UnloadAllLoadSets()
{
    for (u32 set = kLoadSets; set > 0; --set)
    {
        if (sSets[set - 1].mName != 0)
        {
            ReleaseSet(set - 1);
        }
    }
}

u32 GetLoadSetGroup(u32 set)
{
    return set < kLoadSets ? sSets[set].mGroup : 0;
}
}
