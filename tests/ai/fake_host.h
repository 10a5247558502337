#pragma once

// A body without a world: it stays where it is placed, and records requests.

#include "ai/control/ai_host.h"

namespace Kovra
{
class FakeHost final : public AiHost
{
public:
    EntityId GetEntityId() const override { return mId; }
    bool IsEntityValid() override { return mIsValid; }
    BlueprintRef GetBlueprintRef() const override { return mBlueprint; }
    Vector3 GetPosition(NameHash) override { return mPosition; }
    bool MoveTo(const Vector3 &target, bool) override
    {
        mPosition = target;
        return true;
    }
    Vector3 GetAimDirection() override { return mLook; }
    void SetLookDirection(const Vector3 &direction) override { mLook = direction; }
    void LookAt(const Vector3 &point) override { mLook = Normalised(point - mPosition); }
    Vector3 GetVelocity() override { return mVelocity; }
    void SetVelocity(const Vector3 &velocity) override { mVelocity = velocity; }
    Matrix3 GetOrientation() override { return mOrientation; }
    void SetOrientation(const Matrix3 &orientation) override { mOrientation = orientation; }
    void SetTransform(const Vector3 &position, const Matrix3 &orientation, bool) override
    {
        mPosition = position;
        mOrientation = orientation;
    }
    bool GetAnimDisplacement(Vector3 &outVelocity) override
    {
        outVelocity = mAnimVelocity;
        return mIsAnimated;
    }
    bool GetAnimTurn(Vector3 &, f32 &) override { return false; }
    HostState GetState() const override { return mState; }
    void SetState(HostState state) override { mState = state; }
    void SetBodyEnabled(bool) override {}
    bool GetBounds(HostBounds &) const override { return false; }
    HostBodyIds GetBodyIds() const override { return {}; }
    void PlayDialogue(NameHash event) override { mDialogue = event; }
    bool IsDialoguePlaying(NameHash event) override { return mDialogue && (!event || event == mDialogue); }
    void PlaySound(NameHash event) override { mSound = event; }
    bool IsSoundPlaying(NameHash event) override { return mSound && (!event || event == mSound); }
    bool ResolveClient() override { return mIsValid; }

    EntityId mId = 5000;
    bool mIsValid = true;
    BlueprintRef mBlueprint;
    Vector3 mPosition, mVelocity, mAnimVelocity;
    Vector3 mLook{0, 0, 1};
    Matrix3 mOrientation;
    bool mIsAnimated = false;
    HostState mState = 1;
    NameHash mDialogue = 0, mSound = 0;
};
}
