#pragma once

// Gives a top object an id for the whole program. Its holder, a container or a model that wears it, owns both.

#include "core/containers/tree_map.h"
#include "world/world_object.h"

namespace Kovra
{

class ContainerRecord
{
public:
    ContainerRecord();
    ~ContainerRecord();
    ContainerRecord(const ContainerRecord &) = delete;
    ContainerRecord &operator=(const ContainerRecord &) = delete;

    u32 GetId() const { return mId; }
    /// Tests its models for the nearest hit.
    bool TestRay(const RayQuery &query, RayHit &hit);

    WorldObject *mTop = nullptr; // owned by the holder; set it as soon as it exists
    /// Compounds whose rules are due, by path. They add themselves after a change; the code that runs their rules
    /// removes them.
    TreeMap<CompoundObject *> mRuleCompounds;
    /// Models that can be seen and hit, by path. They add and remove themselves.
    TreeMap<ModelObject *> mDrawn;
    u8 mDrawingLevel = 0; // for new models; see SetDrawingLevel
    bool mIsWorn = false; // by a model: bodies that it carries are inactive
    u32 mObjectCount = 0; // existing objects; they count themselves

private:
    u32 mId;
};

/// Sets the level of all its models, current and future.
void SetDrawingLevel(ContainerRecord &record, u8 level);

// These return null if it is gone.
ContainerRecord *FindContainerRecord(u32 id);
WorldObject *ResolveObjectReference(const ObjectReference &reference);

/// While one of these is set, objects whose template says so hide themselves, so that past events aren't shown again.
struct WorldObjectSwitches
{
    bool mIsUpdatingPlacement = false; // removed objects leave what they showed to their successors
    bool mIsRebuilding = false;
    bool mIsRestoring = false;
};
extern WorldObjectSwitches gWorldObjectSwitches;

/// Sets a switch during its lifetime.
class SwitchScope
{
public:
    explicit SwitchScope(bool &flag) : mSwitch(flag), mBefore(flag) { flag = true; }
    ~SwitchScope() { mSwitch = mBefore; }
    SwitchScope(const SwitchScope &) = delete;
    SwitchScope &operator=(const SwitchScope &) = delete;

private:
    bool &mSwitch;
    bool mBefore;
};
}
