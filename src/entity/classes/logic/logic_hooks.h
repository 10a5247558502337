#pragma once

// Services that logic entities need from other parts of the game.

#include "core/maths/matrix.h"
#include "physics/body_id.h"

namespace Kovra
{
class BaseEntity;
class VolumeShapeSet;
class VolumeTrigger;

/// Each owner sets its functions at start-up; null if there is none.
struct LogicHooks
{
    bool (*mIsCutscenePlaying)();

    /// Returns the character of a player, or kNoEntity.
    EntityId (*mFindCharacter)(EntityId player);

    /// Moves a character or another physical object to a position, on all machines. Does nothing if it doesn't exist.
    void (*mPlaceObject)(EntityId object, const Vector3 &position, const Matrix3 &rotation);

    // Find the physical objects, such as characters and vehicles, that a volume trigger's modes look for. They return
    // the first one inside the volume, or kNoEntity, and the number of them.
    EntityId (*mSelectVolumeEntity)(const VolumeTrigger &trigger);
    u32 (*mCountVolumeEntities)(const VolumeTrigger &trigger);
    /// Whether a character is inside, or where this machine's player would lay a trip mine. For the client half.
    bool (*mIsCharacterInVolume)(const VolumeShapeSet &volume);

    /// Tests the parts of a container, which can lie apart. Returns false if it has none that count. outAllInside:
    /// whether all of them are inside.
    bool (*mTestContainerParts)(const BaseEntity &container, const VolumeShapeSet &volume, bool &outAllInside);
    /// Gets the body of a container's part, or kNoBody if the part is gone. Returns false if the entity is no
    /// container.
    bool (*mFindPartBody)(EntityId container, u32 part, BodyId &outBody);
    /// Whether a physics object is out of play, so that volumes ignore it.
    bool (*mIsObjectOutOfPlay)(const BaseEntity &object);
};
extern LogicHooks gLogicHooks;

/// Whether a cutscene that takes over the camera is playing. Its players can't act and can't be affected meanwhile.
inline bool IsInCutscene()
{
    return gLogicHooks.mIsCutscenePlaying && gLogicHooks.mIsCutscenePlaying();
}
}
