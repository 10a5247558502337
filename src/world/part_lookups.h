#pragma once

// Where the parts of containers are: bodies of models, once they are loose, or what the container keeps of them.
//
// A part's code is its path; it needn't be aligned.

#include "world/object_state.h"

namespace Kovra
{
/// Null unless there is a compound.
CompoundObject *FindTaggedChild(WorldObject &top, u32 code);
ObjectState *FindModelNode(ObjectState &top, u32 code);

/// Its body on this machine. top: what the client half shows; may be null.
PhysicsComponent *GetClientPartComponent(WorldObject *top, u32 code);
/// kNoBody when there is none.
BodyId GetClientPartComponentWord(WorldObject *top, u32 code);

/// A container as these questions see it.
struct PartOwner
{
    ObjectState *mState = nullptr;     // null: it has no parts
    WorldObject *mClientTop = nullptr; // null: nothing of it is shown here
};

/// Null while the container is off.
PhysicsComponent *FindPartBody(const PartOwner &owner, u32 code);
/// Null when it has never moved.
const BodyStateRecord *GetPartTransform(const PartOwner &owner, u32 code);
/// False: nobody knows.
bool GetPartPosition(const PartOwner &owner, u32 code, Vector3 &outPosition);

/// Whether all parts of some types lie in the shapes. False when none has a place; outHasPlaces says which it is.
bool ArePartsInShapes(const PartOwner &owner, const VolumeShapeSet &shapes, u32 types, bool &outHasPlaces);
}
