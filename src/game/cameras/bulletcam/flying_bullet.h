#pragma once

// The bullet as a bullet camera shows it: it spins, draws a trail behind it, and comes out of a body bent, bloody and
// tumbling.
//
// Angles in radians. Main thread.

#include "core/maths/matrix.h"
#include "core/text/name_hash.h"
#include "effects/effect_types.h"
#include "game/objects/model_row.h"

namespace Kovra
{
struct Blueprint;

class FlyingBullet
{
public:
    /// camera: a blueprint with BulletCamAttribute.
    void Start(const Blueprint &camera, const Vector3 &position, const Vector3 &direction);
    /// It has come to rest, or nobody looks any more.
    void End();

    /// Each frame. turn: by how much it has spun since the last one.
    void Move(const Vector3 &position, const Vector3 &direction, f32 turn);
    /// The next time it will be somewhere else: its trail doesn't lead there.
    void Jump() { mHasJumped = true; }
    /// It has met something.
    void Tumble() { mTumbles = true; }
    /// It has been through a body.
    void Spend();

    /// While objects draw themselves.
    void Draw();
    /// Null when there is nothing to see.
    ModelInstance *GetInstance() const { return mModel != 0 ? mInstance.GetInstance(0) : nullptr; }

private:
    Matrix3 GetOrientation() const;
    Vector3 GetTail() const;

    Vector3 mPosition, mDirection;
    f32 mSpin = 0, mTumble = 0;
    bool mHasJumped = false, mTumbles = false, mIsSpent = false;
    NameHash mModel = 0, mSpentModel = 0; // 0: it isn't seen
    NameHash mTrailName = 0, mSpentTrailName = 0;
    EffectHandle mTrail{}, mSpentTrail{};
    ModelRow mInstance;
};
}
