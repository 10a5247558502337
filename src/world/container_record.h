#pragma once

// Names a top object for the whole program. Its holder, a container or a model that wears it, owns both.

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
    /// The nearest hit of its models.
    bool TestRay(const RayQuery &query, RayHit &hit);

    WorldObject *mTop = nullptr; // its holder's; enter it as soon as it is there
    /// Compounds with rules, by path. They enter themselves when something has changed; whoever runs their rules takes
    /// them out.
    TreeMap<CompoundObject *> mRuleCompounds;
    /// Models that may be seen and hit, by path. They come and go by themselves.
    TreeMap<ModelObject *> mDrawn;
    u8 mDrawingLevel = 0; // for models to come; see SetDrawingLevel
    bool mIsWorn = false; // by a model: bodies of it don't meet others
    u32 mObjectCount = 0; // that there are; they count themselves

private:
    u32 mId;
};

/// Of all its models, now and from now on.
void SetDrawingLevel(ContainerRecord &record, u8 level);

// Null when it is gone.
ContainerRecord *FindContainerRecord(u32 id);
WorldObject *ResolveObjectReference(const ObjectReference &reference);

/// Objects whose template says so hide themselves while one of these is set: what has happened already isn't shown
/// again.
struct WorldObjectSwitches
{
    bool mIsUpdatingPlacement = false; // objects that go leave what they showed to their successors
    bool mIsRebuilding = false;
    bool mIsRestoring = false;
};
extern WorldObjectSwitches gWorldObjectSwitches;

/// Sets a switch while it lives.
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
