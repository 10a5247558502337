/*
 * Computes the turns of the coat's bones for a run of poses. For each pose, Coat models the legs
 * as rows of balls, finds the angle at which each panel clears them and lets a damped spring
 * follow it. The hinges keep their angle and speed from one pose to the next, so poses must come
 * in order of time. MoveCoat lets the coat settle on the first pose before it moves the rest.
 */
#include "data/clips/stance.h"

#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

// A long coat consists of five panels hinged around the hips. Each has a single angle, at which it hangs straight down
// or just clears both legs. Springs make it lag behind.

namespace Kovra
{
namespace
{
struct Panel
{
    u32 mBone;
    Vector3 mOutwards; // horizontal
    f32 mStiffness, mDamping;
};
// The order matters: the first two are the front panels, 2 and 3 the sides of the back and 4 its
// middle. At stiffness 130, overshoot would end at a damping of about 23, so 11 lets the cloth
// swing past a little.
constexpr Panel kPanels[] = {{kCoatFront, {-0.56f, 0, 0.828f}, 130, 11},
                             {34, {0.56f, 0, 0.828f}, 130, 11},
                             {kCoatBackSide, {-0.78f, 0, -0.626f}, 130, 11},
                             {39, {0.78f, 0, -0.626f}, 130, 11},
                             {kCoatBack, {0, 0, -1}, 130, 11}};
constexpr u32 kPanelCount = 5;
constexpr f32 kMostLifted = 0.85f; // radians; a thigh raised higher comes out between the front edges
constexpr u32 kFrontPanels = 2;    // they bend at the knee

struct Ball
{
    Vector3 mPlace; // relative to the hips
    f32 mRadius;
};
constexpr u32 kBallsOfLimb = 6;
constexpr u32 kBalls = 4 * kBallsOfLimb;

struct Hinge
{
    f32 mAngle = 0;
    f32 mSpeed = 0;

    // Changes the speed before the angle, in four short steps for each pose, which helps to keep a
    // stiff spring stable. The legs set the lower limit: with least at 0.4 the panel can't stay
    // below 0.375, and any speed towards the legs is dropped.
    void Follow(f32 wanted, f32 least, f32 stiffness, f32 damping, f32 seconds)
    {
        constexpr u32 kSteps = 4;
        for (u32 i = 0; i < kSteps; ++i)
        {
            const f32 step = seconds / kSteps;
            mSpeed += ((wanted - mAngle) * stiffness - mSpeed * damping) * step;
            mAngle += mSpeed * step;
        }
        constexpr f32 kGive = 0.025f; // radians that legs sink into it before they push it
        if (mAngle < least - kGive)
        {
            mAngle = least - kGive;
            mSpeed = std::max(mSpeed, 0.0f);
        }
    }
};

class Coat
{
public:
    explicit Coat(const BodyPlan &plan) : mPlan(plan) {}

    void Step(BodyPose &pose, f32 lying, f32 seconds, const Vector3 &speed)
    {
        const PosedBody body = PlaceJoints(mPlan, pose);
        // Fills mLegs, which FindClearance reads, so it must run before any panel moves, as must
        // the lines that set mDown and mWind.
        FindLegs(body);
        const Quaternion toHips = ConjugateQuaternion(body.mJoints[kHips].mTurn);
        mDown = RotateVector3ByQuaternion(toHips, kWorldDown);
        // The coat trails against the movement: with upright hips, 4 metres a second forwards give
        // 0.18, about 10 degrees for a panel that faces straight back.
        mWind = RotateVector3ByQuaternion(toHips, speed) * -0.045f;
        for (u32 i = 0; i < kPanelCount; ++i)
        {
            MovePanel(i, lying, seconds);
        }
        // The middle of the back never sinks between its neighbours.
        const f32 sides = std::min(mHinges[2].mAngle, mHinges[3].mAngle);
        mHinges[4].mAngle = std::max(mHinges[4].mAngle, sides - 0.1f);
        for (u32 i = 0; i < kPanelCount; ++i)
        {
            pose.mTurns[kPanels[i].mBone] = Swing(i, mHinges[i].mAngle);
            if (i < kFrontPanels)
            {
                MoveLowPanel(i, lying, seconds);
                pose.mTurns[kPanels[i].mBone + 2] = Swing(i, mLowHinges[i].mAngle);
            }
        }
    }

private:
    static Quaternion Swing(u32 panel, f32 angle)
    {
        return QuaternionFromAxisAngle(Normalised(Cross3(kWorldDown, kPanels[panel].mOutwards)), angle);
    }

    void FindLegs(const PosedBody &body)
    {
        constexpr u32 kLegs[][2] = {{kThigh, kShin}, {kShin, kFoot}, {18, 19}, {19, 20}};
        const JointPlace &hips = body.mJoints[kHips];
        const Quaternion toHips = ConjugateQuaternion(hips.mTurn);
        for (u32 i = 0; i < kBalls; ++i)
        {
            const u32 limb = i / kBallsOfLimb;
            // Centres of six equal parts: ball 7 is the second on the first shin, at 0.25.
            const f32 share = (static_cast<f32>(i % kBallsOfLimb) + 0.5f) / kBallsOfLimb;
            const Vector3 place =
                LerpVector3(body.mJoints[kLegs[limb][0]].mPlace, body.mJoints[kLegs[limb][1]].mPlace, share);
            const bool isShin = limb % 2;
            mLegs[i] = {RotateVector3ByQuaternion(toHips, place - hips.mPlace),
                        isShin ? 0.085f - 0.015f * share : 0.104f};
        }
    }

    /// Returns the angle from straight down at which a panel just clears the legs. Hinge and result are in the hips'
    /// space.
    f32 FindClearance(u32 panel, const Vector3 &hinge, f32 nearest) const
    {
        constexpr f32 kHalfWidth = 0.16f;
        const Vector3 &outwards = kPanels[panel].mOutwards;
        const Vector3 across = Cross3(kWorldDown, outwards);
        f32 most = -2;
        for (const Ball &ball : mLegs)
        {
            const Vector3 way = ball.mPlace - hinge;
            const f32 out = Dot3(way, outwards);
            const f32 aside = std::max(std::fabs(Dot3(way, across)) - kHalfWidth, 0.0f);
            const f32 distance = std::sqrt(out * out + way.y * way.y);
            // A heel that is kicked up behind stays under the cloth and doesn't move it.
            const bool isHeel = panel >= kFrontPanels && way.y > 0.33f && out > 0.1f;
            const f32 thick = ball.mRadius + (panel < kFrontPanels ? 0.02f : 0); // knees press hardest
            if (aside >= thick || distance < nearest || way.y < -0.25f || isHeel)
            {
                continue;
            }
            const f32 radius = std::sqrt(thick * thick - aside * aside);
            // The angle to the ball's centre plus the angle its radius covers, so that the panel
            // just touches it. For a front panel and a thigh ball 0.4 below and 0.1 out, 0.245 +
            // 0.305 is 0.55. The limit of 1 keeps asin valid when the hinge is inside the ball.
            most = std::max(most, std::atan2(out, way.y) + std::asin(std::min(radius / distance, 1.0f)));
        }
        return most;
    }

    // Hinge angles count from the plan's own pose, not from straight down, so callers subtract
    // this from the clearance.
    f32 GetBindAngle(u32 panel, u32 bone) const
    {
        const Vector3 way = mPlan.mEnds[bone] - mPlan.mJoints[bone];
        return std::atan2(Dot3(way, kPanels[panel].mOutwards), way.y);
    }

    f32 GetHangingAngle(u32 panel) const
    {
        const Vector3 &outwards = kPanels[panel].mOutwards;
        // The lower limit on y keeps the angle under a quarter turn when the hips lie flat or
        // upside down.
        return std::atan2(Dot3(mDown, outwards) + Dot3(mWind, outwards), std::max(mDown.y, 0.15f));
    }

    void MovePanel(u32 panel, f32 lying, f32 seconds)
    {
        const u32 bone = kPanels[panel].mBone;
        const f32 bind = GetBindAngle(panel, bone);
        const f32 hanging = GetHangingAngle(panel);
        const f32 clear = FindClearance(panel, mPlan.GetOffset(bone), 0.2f) - bind - 0.09f;
        const f32 least = BlendValue(clear, -0.1f, lying);
        // With hanging at 0.1 and clear at 0.3, an upright body wants 0.3. A lying one wants -0.2,
        // but its lower limit of -0.1 stops the panel at -0.125.
        const f32 wanted = ClampValue(BlendValue(std::max(hanging, clear), -0.2f, lying), -0.6f, kMostLifted);
        mHinges[panel].Follow(
            wanted, std::min(least, kMostLifted), kPanels[panel].mStiffness, kPanels[panel].mDamping, seconds);
    }

    // Needs the angle that MovePanel and the limit for the back have left in mHinges. This panel
    // turns with the one above, so that angle is subtracted: a clearance of 0.9 under an upper
    // panel at 0.6 needs a bend of 0.3.
    void MoveLowPanel(u32 panel, f32 lying, f32 seconds)
    {
        const u32 upper = kPanels[panel].mBone;
        const u32 bone = upper + 2;
        const f32 above = mHinges[panel].mAngle;
        const Vector3 hinge =
            mPlan.GetOffset(upper) + RotateVector3ByQuaternion(Swing(panel, above), mPlan.GetOffset(bone));
        const f32 bind = GetBindAngle(panel, bone);
        const f32 clear = ClampValue(FindClearance(panel, hinge, 0.1f) - bind, -1.5f, 1.4f) - above;
        const f32 hanging = GetHangingAngle(panel) - above;
        const f32 wanted = BlendValue(std::max(hanging, clear), 0, lying);
        mLowHinges[panel].Follow(
            ClampValue(wanted, -1.5f, 0.7f), BlendValue(std::min(clear, 0.7f), -2, lying), 90, 9, seconds);
    }

    const BodyPlan &mPlan;
    Ball mLegs[kBalls];
    Vector3 mDown, mWind;
    Hinge mHinges[kPanelCount];
    Hinge mLowHinges[kFrontPanels];
};
}

void MoveCoat(const BodyPlan &plan, Span<BodyPose> poses, Span<const f32> lying, f32 seconds, const Vector3 &speed,
              bool isLoop)
{
    Coat coat(plan);
    constexpr u32 kStepsToSettle = 80;
    for (u32 i = 0; i < kStepsToSettle; ++i)
    {
        // Settles for 80 * 0.03 = 2.4 seconds on a copy, so that the clip doesn't begin with the
        // coat falling into place. There must be at least one pose.
        BodyPose still = poses[0];
        coat.Step(still, lying[0], 0.03f, speed);
    }
    // Each pass over a loop starts with the swing left by the one before and overwrites its turns,
    // so the start fits the end.
    for (u32 pass = 0; pass < (isLoop ? 4u : 1u); ++pass)
    {
        for (u32 i = 0; i < poses.mCount; ++i)
        {
            coat.Step(poses[i], lying[i], seconds, speed);
        }
    }
    if (isLoop) // the last pose repeats the first
    {
        for (const u32 bone : {33u, 34u, 35u, 36u, 37u, 38u, 39u})
        {
            poses[0].mTurns[bone] = poses[poses.mCount - 1].mTurns[bone];
        }
    }
}
}
