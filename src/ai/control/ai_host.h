#pragma once

// A body as the AI sees it: where it is, where it looks, what may be asked of it. Each kind of entity with a mind has
// one (CharacterAiHost, ObjectAiHost); tests have one that only notes what it was asked.
//
// Places and directions are the world's, per second. Main thread.

#include "core/maths/quaternion.h"
#include "core/types.h"

namespace Kovra
{
/// How it is moved: a BodyKind, by its number.
using HostState = u32;
inline constexpr HostState kNoHostBody = 4; // there is none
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

    /// kNoEntity when it has none.
    virtual EntityId GetEntityId() const = 0;
    /// False when it is about to go, or isn't shown yet.
    virtual bool IsEntityValid() = 0;
    virtual BlueprintRef GetBlueprintRef() const = 0;

    /// bone: of its model; 0 for its own place.
    virtual Vector3 GetPosition(NameHash bone = 0) = 0;
    /// False, and it stays, when something stands in the way. isForced: nothing does.
    virtual bool MoveTo(const Vector3 &target, bool isForced) = 0;
    virtual Vector3 GetAimDirection() = 0;
    virtual void SetLookDirection(const Vector3 &direction) = 0;
    virtual void LookAt(const Vector3 &point) = 0;
    virtual Vector3 GetVelocity() = 0;
    virtual void SetVelocity(const Vector3 &velocity) = 0;
    virtual Matrix3 GetOrientation() = 0;
    virtual void SetOrientation(const Matrix3 &orientation) = 0;
    /// notify: its client halves too, at once.
    virtual void SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify) = 0;

    // How its animation moves it, in the model's own space. False when it doesn't.
    virtual bool GetAnimDisplacement(Vector3 &outVelocity) = 0;
    virtual bool GetAnimTurn(Vector3 &outAxis, f32 &outAngle) = 0;

    // Its body.
    virtual HostState GetState() const = 0;
    virtual void SetState(HostState state) = 0;
    virtual void SetBodyEnabled(bool isEnabled) = 0;
    /// False when it has no shape.
    virtual bool GetBounds(HostBounds &outBounds) const = 0;
    virtual HostBodyIds GetBodyIds() const = 0;

    // What it says. 0: whatever it is.
    virtual void PlayDialogue(NameHash event) = 0;
    virtual bool IsDialoguePlaying(NameHash event) = 0;
    virtual void PlaySound(NameHash event) = 0;
    virtual bool IsSoundPlaying(NameHash event) = 0;

    /// Looks for its client half anew. False when it has none on this machine.
    virtual bool ResolveClient() = 0;
};
}
