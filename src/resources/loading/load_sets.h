#pragma once

// A load set is what is loaded, and unloaded, together: "Common", "Frontend", "InGame". Stores of shared things
// remember for each which sets need it (stores/load_set_store.h); what none needs any more goes.
//
//     LoadContext context;
//     OpenLoadSet("InGame", 3, context);
//     SetLoadContext(context);
//     ... load
//     UnloadLoadSet("InGame");
//
// Main thread. Nothing that points into a set may still be in use when it is unloaded.

#include "resources/loading/load_context.h"

namespace Kovra
{
/// Told when a load set goes.
class LoadSetListener
{
public:
    virtual void ReleaseLoadSet(u32 set) = 0;

    LoadSetListener *mNextListener = nullptr; // kept by the functions below

protected:
    ~LoadSetListener() = default;
};

/// Once for each. The last to come is the first to be told: textures go after the materials that use them. Any thread.
void AddLoadSetListener(LoadSetListener &listener);
/// Not while anything is loading.
void RemoveLoadSetListener(LoadSetListener &listener);

/// A step of start-up: opens the set of what stays as long as the program, and makes it the main thread's.
void InitLoadSets();

/// A set that is open already goes on, with the group that it has. False when 32 others are open; the calling thread's
/// context then stands in for it.
bool OpenLoadSet(const char *name, u32 group, LoadContext &outContext);

/// False when there is no such set.
bool UnloadLoadSet(const char *name);

/// A step of shut-down.
void UnloadAllLoadSets();

/// For listeners: the group of a set that is open.
u32 GetLoadSetGroup(u32 set);
}
