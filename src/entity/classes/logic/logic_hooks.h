#pragma once

// What logic entities need of other parts of the game.

#include "core/maths/matrix.h"
#include "physics/body_id.h"

namespace Kovra
{
class BaseEntity;
class VolumeShapeSet;
class VolumeTrigger;

/// Each owner enters its functions at start-up; null: nobody does it.
struct LogicHooks
{
    bool (*mIsCutscenePlaying)();

    /// Puts a character or another physical object somewhere, on all machines. Nothing when there is none.
    void (*mPlaceObject)(EntityId object, const Vector3 &position, const Matrix3 &rotation);

    // Whom a volume trigger finds inside by its modes other than the first, which all look for characters or vehicles:
    // kNoEntity for none, and how many there are.
    EntityId (*mSelectVolumeEntity)(const VolumeTrigger &trigger);
    u32 (*mCountVolumeEntities)(const VolumeTrigger &trigger);
    /// The same for its client half: whether a character of this machine is inside.
    bool (*mIsCharacterInVolume)(const VolumeShapeSet &volume);

    /// For containers, whose parts can lie apart. False: it has none that count. outAllInside: they all are.
    bool (*mTestContainerParts)(const BaseEntity &container, const VolumeShapeSet &volume, bool &outAllInside);
    /// The body of one part of a container, which may have gone: kNoBody then. False: it is no container.
    bool (*mFindPartBody)(EntityId container, u32 part, BodyId &outBody);
    /// For physics objects: whether it is out of play, and volumes pass it over.
    bool (*mIsObjectOutOfPlay)(const BaseEntity &object);
};
extern LogicHooks gLogicHooks;

/// One that takes the camera plays: its players can't do anything, and nothing happens to them.
inline bool IsInCutscene()
{
    return gLogicHooks.mIsCutscenePlaying && gLogicHooks.mIsCutscenePlaying();
}
}
