#pragma once

// A body as the AI sees it: its position, where it looks, and what can be requested of it. Each kind of entity with an
// AI has one (CharacterAiHost, ObjectAiHost); that of the tests only records requests.
//
// Positions and directions are in world space, velocities in metres a second. Main thread.

#include "core/maths/quaternion.h"
#include "core/types.h"
#include "resources/tags/tag_index.h"

namespace Kovra
{
/// How the body is moved: the number of a BodyKind.
using HostState = u32;
inline constexpr HostState kNoHostBody = 4; // no body
inline constexpr HostState kHeldHost = 3;   // by the AI itself, or by an action that it plays

struct BlueprintRef
{
    NameHash mCategory = 0;
    NameHash mName = 0;
};

struct HostBounds
{
    Vector3 mMinimum, mMaximum; // in its own space
};

struct HostBodyIds
{
    u32 mSecond = 0;
    i32 mBody = -1;
};

class AiHost
{
public:
    virtual ~AiHost() = default;

    /// Returns kNoEntity if it has none.
    virtual EntityId GetEntityId() const = 0;
    /// Returns false if it is about to be removed, or isn't shown yet.
    virtual bool IsEntityValid() = 0;
    virtual BlueprintRef GetBlueprintRef() const = 0;

    /// bone: of its model; 0 for the entity's own position.
    virtual Vector3 GetPosition(NameHash bone = 0) = 0;
    /// Returns false, without moving it, if something is in the way. isForced: moves it in any case.
    virtual bool MoveTo(const Vector3 &target, bool isForced) = 0;
    virtual Vector3 GetAimDirection() = 0;
    virtual void SetLookDirection(const Vector3 &direction) = 0;
    virtual void LookAt(const Vector3 &point) = 0;
    virtual Vector3 GetVelocity() = 0;
    virtual void SetVelocity(const Vector3 &velocity) = 0;
    virtual Matrix3 GetOrientation() = 0;
    virtual void SetOrientation(const Matrix3 &orientation) = 0;
    /// notify: also moves its client objects at once.
    virtual void SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify) = 0;

    // How its animation moves it, in model space. These return false if it doesn't.
    virtual bool GetAnimDisplacement(Vector3 &outVelocity) = 0;
    virtual bool GetAnimTurn(Vector3 &outAxis, f32 &outAngle) = 0;
    /// Returns the tags by which animation templates choose its clips.
    virtual TagQuery GetTags() const { return {}; }

    // Its body.
    virtual HostState GetState() const = 0;
    virtual void SetState(HostState state) = 0;
    virtual void SetBodyEnabled(bool isEnabled) = 0;
    /// Returns false if it has no shape.
    virtual bool GetBounds(HostBounds &outBounds) const = 0;
    virtual HostBodyIds GetBodyIds() const = 0;

    // Speech and sounds. Event 0 asks IsDialoguePlaying and IsSoundPlaying about any.
    virtual void PlayDialogue(NameHash event) = 0;
    virtual bool IsDialoguePlaying(NameHash event) = 0;
    virtual void PlaySound(NameHash event) = 0;
    virtual bool IsSoundPlaying(NameHash event) = 0;

    /// Looks up its client object again. Returns false if it has none on this machine.
    virtual bool ResolveClient() = 0;
};
}
