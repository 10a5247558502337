#pragma once

// Finds the parts of containers: the bodies of loose models, or the state that the container keeps.
//
// A part's code is its path; it needn't be aligned.

#include "world/object_state.h"

namespace Kovra
{
/// Returns null if there is no compound at the path.
CompoundObject *FindTaggedChild(WorldObject &top, u32 code);
ObjectState *FindModelNode(ObjectState &top, u32 code);

/// Returns the part's body on this machine. top: the object that the client half shows; may be null.
PhysicsComponent *GetClientPartComponent(WorldObject *top, u32 code);
/// Returns kNoBody if there is none.
BodyId GetClientPartComponentWord(WorldObject *top, u32 code);

/// The container whose parts are looked up.
struct PartOwner
{
    ObjectState *mState = nullptr;     // null: it has no parts
    WorldObject *mClientTop = nullptr; // null: nothing of it is shown here
};

/// Returns null while the container is off.
PhysicsComponent *FindPartBody(const PartOwner &owner, u32 code);
/// Returns null if it has never moved.
const BodyStateRecord *GetPartTransform(const PartOwner &owner, u32 code);
/// Returns false if the position is unknown.
bool GetPartPosition(const PartOwner &owner, u32 code, Vector3 &outPosition);

/// Returns true if all parts of some types lie in the shapes. Returns false, too, if none has a position: see
/// outHasPlaces.
bool ArePartsInShapes(const PartOwner &owner, const VolumeShapeSet &shapes, u32 types, bool &outHasPlaces);
}
