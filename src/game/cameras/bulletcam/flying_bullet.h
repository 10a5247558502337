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
    /// Call it when the bullet has come to rest, or when it is no longer shown.
    void End();

    /// Each frame. turn: by how much the bullet has spun since the last one.
    void Move(const Vector3 &position, const Vector3 &direction, f32 turn);
    /// Call it before the bullet moves somewhere else: its trail won't lead there.
    void Jump() { mHasJumped = true; }
    /// Call it when the bullet has hit something.
    void Tumble() { mTumbles = true; }
    /// Call it when the bullet has gone through a body.
    void Spend();

    /// Call it when objects draw themselves.
    void Draw();
    /// Returns null if there is nothing to see.
    ModelInstance *GetInstance() const { return mModel != 0 ? mInstance.GetInstance(0) : nullptr; }

private:
    Matrix3 GetOrientation() const;
    Vector3 GetTail() const;

    Vector3 mPosition, mDirection;
    f32 mSpin = 0, mTumble = 0;
    bool mHasJumped = false, mTumbles = false, mIsSpent = false;
    NameHash mModel = 0, mSpentModel = 0; // 0: invisible
    NameHash mTrailName = 0, mSpentTrailName = 0;
    EffectHandle mTrail{}, mSpentTrail{};
    ModelRow mInstance;
};
}
