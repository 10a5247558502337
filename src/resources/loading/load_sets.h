#pragma once

// A load set is a group of resources that are loaded and unloaded together: "Common", "Frontend", "InGame". Stores of
// shared resources record which sets need each one (stores/load_set_store.h), and release it when none does.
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
/// Notified when a load set is unloaded.
class LoadSetListener
{
public:
    virtual void ReleaseLoadSet(u32 set) = 0;

    LoadSetListener *mNextListener = nullptr; // maintained by the functions below

protected:
    ~LoadSetListener() = default;
};

/// Call once for each listener. The last one added is notified first, so that textures are released after the materials
/// that use them. Any thread.
void AddLoadSetListener(LoadSetListener &listener);
/// Must not be called while anything is loading.
void RemoveLoadSetListener(LoadSetListener &listener);

/// Start-up step. Opens the set of resources that stay until the program ends, and makes it the main thread's.
void InitLoadSets();

/// Opens a load set. If it is already open, it keeps its group. Returns false if 32 others are open; outContext is then
/// the calling thread's context.
bool OpenLoadSet(const char *name, u32 group, LoadContext &outContext);

/// Returns false if there is no such set.
bool UnloadLoadSet(const char *name);

/// Shut-down step.
void UnloadAllLoadSets();

/// For listeners: returns the group of an open set.
u32 GetLoadSetGroup(u32 set);
}
