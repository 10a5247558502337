#include "data/clips/stance.h"

#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kStanceNumbers = sizeof(BodyStance) / sizeof(f32);
constexpr f32 kAnkleHeight = 0.09f;
constexpr f32 kHeel = -0.065f; // metres ahead of the ankle
constexpr f32 kBall = 0.125f;
constexpr u32 kRight = 1; // side index

struct LimbBones
{
    u32 mUpper, mLower, mEnd;
};
constexpr LimbBones kLegs[] = {{kThigh, kShin, kFoot}, {18, 19, 20}};
constexpr LimbBones kArms[] = {{kUpperArm, kForearm, kPalm}, {12, 13, 14}};
constexpr u32 kToes[] = {kToe, 63};
constexpr u32 kCollars[] = {kCollar, 11};
constexpr u32 kFirstFingers[] = {kFingers, 51};
constexpr u32 kTwists[][2] = {{kForearmTwist1, kForearmTwist2}, {27, 28}};
}

Quaternion MakeTurn(const Turn &turn)
{
    return QuaternionFromAxisAngle({0, 1, 0}, turn.mYaw * kDegree) *
           QuaternionFromAxisAngle({1, 0, 0}, turn.mPitch * kDegree) *
           QuaternionFromAxisAngle({0, 0, 1}, turn.mRoll * kDegree);
}

static Vector3 ToPlace(const Spot &spot)
{
    return Measure(spot.mRight, spot.mUp, spot.mForward);
}

BodyStance MixStances(const BodyStance &a, const BodyStance &b, f32 share)
{
    BodyStance mixed;
    const auto *from = reinterpret_cast<const f32 *>(&a);
    const auto *to = reinterpret_cast<const f32 *>(&b);
    auto *out = reinterpret_cast<f32 *>(&mixed);
    for (u32 i = 0; i < kStanceNumbers; ++i)
    {
        out[i] = from[i] == to[i] ? from[i] : from[i] + (to[i] - from[i]) * share;
    }
    return mixed;
}

BodyStance Shifted(BodyStance stance, f32 up, f32 forward)
{
    stance.mHips.mUp += up;
    stance.mHips.mForward += forward;
    for (u32 side = 0; side < 2; ++side)
    {
        stance.mFeet[side].mUp += up;
        stance.mFeet[side].mForward += forward;
        stance.mArms[side].mSpot.mUp += up * stance.mArms[side].mOnGround;
        stance.mArms[side].mSpot.mForward += forward * stance.mArms[side].mOnGround;
    }
    return stance;
}

/// Holds a pistol low in front of the belly, or at arm's length before the eyes. The left palm is under the right hand.
static BodyStance HoldPistol(BodyStance stance)
{
    const f32 raised = stance.mAtShoulder;
    stance.mRifle.mRight -= 0.03f;
    stance.mRifle.mUp -= 0.085f;
    stance.mRifle.mForward += 0.03f;
    stance.mRifleTurn.mYaw += 26;
    stance.mRifleTurn.mRoll += 8;
    stance.mRecoil.mRight -= 0.065f * raised;
    stance.mRecoil.mUp += 0.045f * raised;
    stance.mRecoil.mForward += 0.1f * raised;
    stance.mLook.mRoll *= 1 - 0.8f * raised;
    const f32 atForeEnd = ClampToUnit((stance.mLeftGrip.mForward - 0.06f) / 0.05f);
    const Spot under = {-0.01f, -0.07f, 0.012f};
    stance.mLeftGrip.mRight = BlendValue(stance.mLeftGrip.mRight, under.mRight, atForeEnd);
    stance.mLeftGrip.mUp = BlendValue(stance.mLeftGrip.mUp, under.mUp, atForeEnd);
    stance.mLeftGrip.mForward = BlendValue(stance.mLeftGrip.mForward, under.mForward, atForeEnd);
    return stance;
}

/// Returns the rotation that turns one pair of perpendicular directions into another.
static Quaternion TurnPair(const Vector3 &along0, const Vector3 &across0, const Vector3 &along1, const Vector3 &across1)
{
    const Matrix3 from = MatrixFromAxes(along0, across0, Cross3(along0, across0));
    const Matrix3 to = MatrixFromAxes(along1, across1, Cross3(along1, across1));
    return NormalisedQuaternion(QuaternionFromMatrix3(to) * ConjugateQuaternion(QuaternionFromMatrix3(from)));
}

struct Bend
{
    Quaternion mUpper, mLower; // in world space
    f32 mMissing = 0;
};

/// Bends a limb of two bones so that it reaches from its joint to the target, the middle joint towards the pole.
static Bend BendLimb(const BodyPlan &plan, const LimbBones &limb, const Vector3 &joint, const Vector3 &target,
                     const Vector3 &pole)
{
    const Vector3 upper = plan.GetOffset(limb.mLower);
    const Vector3 lower = plan.GetOffset(limb.mEnd);
    const f32 a = Length3(upper);
    const f32 b = Length3(lower);
    Vector3 way = target - joint;
    const f32 wanted = Length3(way);
    const f32 distance = ClampValue(wanted, std::fabs(a - b) + 0.02f, (a + b) * 0.9985f);
    way = wanted > 0 ? way / wanted : kWorldDown;
    const f32 along = (a * a - b * b + distance * distance) / (2 * distance);
    const f32 out = std::sqrt(std::max(a * a - along * along, 0.0f));
    const Vector3 side = Normalised(pole - way * Dot3(pole, way));
    const Vector3 middle = way * along + side * out;
    const Vector3 normal = Normalised(Cross3(side, way));
    const Vector3 bindNormal = Normalised(Cross3(upper, lower));
    return {TurnPair(upper / a, bindNormal, middle / a, normal),
            TurnPair(lower / b, bindNormal, Normalised(way * distance - middle), normal),
            std::max(wanted - distance, 0.0f)};
}

struct FootPlace
{
    Vector3 mAnkle;
    Quaternion mTurn;
    f32 mToes; // degrees up
};

static FootPlace PlaceFoot(const FootStance &foot)
{
    const Quaternion heading = MakeTurn({.mYaw = foot.mYaw});
    const f32 pivot = foot.mPitch > 0 ? kHeel : kBall;
    const Quaternion pitch = MakeTurn({.mPitch = foot.mPitch});
    const Vector3 fromPivot = RotateVector3ByQuaternion(pitch, Measure(0, kAnkleHeight, -pivot));
    return {Measure(foot.mRight, foot.mUp, foot.mForward) +
                RotateVector3ByQuaternion(heading, fromPivot + Vector3{0, 0, pivot}),
            heading * pitch,
            std::min(std::max(-foot.mPitch, 0.0f), 75.0f)};
}

class Poser
{
public:
    Poser(const BodyPlan &plan, const BodyStance &stance)
        : mPlan(plan), mStance(plan.mHoldsPistol ? HoldPistol(stance) : stance), mPose(GetBindPose(plan))
    {
    }

    BodyPose Find(PoseFaults &faults)
    {
        mFaults = &faults;
        BendTrunk();
        for (u32 side = 0; side < 2; ++side)
        {
            BendLeg(side);
        }
        LookAhead();
        for (u32 side = 0; side < 2; ++side)
        {
            MoveShoulder(side);
        }
        mBody = PlaceJoints(mPlan, mPose);
        BendArm(kRight);
        mBody = PlaceJoints(mPlan, mPose);
        BendArm(0);
        mPose.mHips.y += mStance.mDepth;
        return mPose;
    }

private:
    void BendTrunk()
    {
        mPose.mHips = ToPlace(mStance.mHips);
        mPose.mTurns[kHips] = MakeTurn(mStance.mHipsTurn);
        mPose.mTurns[kBelly] = MakeTurn(mStance.mBelly);
        mPose.mTurns[kRibs] = MakeTurn(mStance.mRibs);
        mPose.mTurns[kChest] = MakeTurn(mStance.mChest);
        mPose.mTurns[kJaw] = MakeTurn({.mPitch = -mStance.mJaw});
        mBody = PlaceJoints(mPlan, mPose);
        LiftFromGround();
    }

    /// Raises lying characters until nothing is below the ground.
    void LiftFromGround()
    {
        struct Ball
        {
            u32 mBone;
            Vector3 mPlace;
            f32 mRadius;
        };
        constexpr Ball kBalls[] = {{kHips, {0, 0, 0}, 0.13f},
                                   {kRibs, {0, 0, 0}, 0.135f},
                                   {kChest, {0, -0.05f, 0}, 0.13f},
                                   {kUpperArm, {0, 0, 0}, 0.06f},
                                   {12, {0, 0, 0}, 0.06f},
                                   {kHead, {0, -0.08f, 0.02f}, 0.11f}};
        f32 deepest = 0;
        for (const Ball &ball : kBalls)
        {
            deepest = std::max(deepest, mBody.ToWorld(ball.mBone, ball.mPlace).y + ball.mRadius);
        }
        if (deepest > 0)
        {
            mPose.mHips.y -= deepest;
            mBody = PlaceJoints(mPlan, mPose);
        }
    }

    void BendLeg(u32 side)
    {
        constexpr f32 kMostLean = 36; // degrees, of the shin over the foot
        const LimbBones &leg = kLegs[side];
        FootStance stance = mStance.mFeet[side];
        const f32 out = side == kRight ? stance.mKneeOut : -stance.mKneeOut;
        const Vector3 pole = RotateVector3ByQuaternion(
            MakeTurn({.mYaw = 0.6f * stance.mYaw + 0.4f * mStance.mHipsTurn.mYaw}), {out, 0, 1});
        FootPlace foot;
        Bend bend;
        for (u32 pass = 0; pass < 6; ++pass)
        {
            foot = PlaceFoot(stance);
            bend = BendLimb(mPlan, leg, mBody.mJoints[leg.mUpper].mPlace, foot.mAnkle, pole);
            const Vector3 shin = RotateVector3ByQuaternion(ConjugateQuaternion(foot.mTurn) * bend.mLower, kWorldUp);
            const f32 lean = std::atan2(shin.z, -shin.y) / kDegree;
            if (lean < kMostLean + 0.5f || stance.mPitch > 0 || stance.mPitch < -100)
            {
                break;
            }
            stance.mPitch -= lean - kMostLean;
        }
        mFaults->mLegMissing = std::max(mFaults->mLegMissing, bend.mMissing);
        mPose.mTurns[leg.mUpper] = ConjugateQuaternion(mBody.mJoints[kHips].mTurn) * bend.mUpper;
        mPose.mTurns[leg.mLower] = ConjugateQuaternion(bend.mUpper) * bend.mLower;
        mPose.mTurns[leg.mEnd] = ConjugateQuaternion(bend.mLower) * foot.mTurn;
        mPose.mTurns[kToes[side]] = MakeTurn({.mPitch = foot.mToes});
    }

    /// Keeps the head steady while the trunk swings.
    void LookAhead()
    {
        constexpr f32 kMost = 72 * kDegree;
        Quaternion turn = ConjugateQuaternion(mBody.mJoints[kChest].mTurn) * MakeTurn(mStance.mLook);
        turn = SlerpQuaternion(turn, {}, mStance.mLooseNeck);
        Vector3 axis;
        const f32 angle = QuaternionToAxisAngle(turn, axis);
        turn = QuaternionFromAxisAngle(Normalised(axis), ClampValue(angle, -kMost, kMost));
        mPose.mTurns[kNeck] = SlerpQuaternion({}, turn, 0.45f);
        mPose.mTurns[kHead] = ConjugateQuaternion(mPose.mTurns[kNeck]) * turn;
    }

    /// The shoulder follows the arm.
    void MoveShoulder(u32 side)
    {
        const ArmStance &arm = mStance.mArms[side];
        const f32 held = BlendValue(12, side == kRight ? 6 : 24, mStance.mAtShoulder);
        const f32 reach = BlendValue(arm.mForward * 0.16f, held, arm.mHold) * (1 - arm.mReach * 0.5f);
        const f32 inwards = side == kRight ? -1 : 1;
        const f32 lift = mStance.mShoulders + std::max(arm.mForward - 80, 0.0f) * 0.25f * (1 - arm.mHold);
        mPose.mTurns[kCollars[side]] = MakeTurn({.mYaw = inwards * std::min(reach + mStance.mShouldersForward, 26.0f),
                                                 .mRoll = inwards * ClampValue(lift, -6, 22)});
    }

    Vector3 OnChest(const Spot &spot) const { return mBody.ToWorld(kChest, ToPlace(spot) - mPlan.mJoints[kChest]); }

    struct HandGoal
    {
        Vector3 mWrist;
        Quaternion mTurn;
        Vector3 mPole;
    };

    /// Returns the goal for an arm that holds nothing. It bends forwards, or across the body.
    HandGoal HangArm(u32 side) const
    {
        const ArmStance &arm = mStance.mArms[side];
        const f32 outwards = side == kRight ? 1 : -1;
        const LimbBones &bones = kArms[side];
        const Quaternion &chest = mBody.mJoints[kChest].mTurn;
        const Quaternion lift = MakeTurn({.mPitch = arm.mForward}) * MakeTurn({.mRoll = -outwards * arm.mOut});
        const Vector3 upper = RotateVector3ByQuaternion(lift, kWorldDown);
        const Vector3 bent =
            RotateVector3ByQuaternion(lift * MakeTurn({.mYaw = -outwards * arm.mInwards}), Vector3{0, 0, 1});
        const f32 angle = arm.mBend * kDegree;
        const Vector3 lower = upper * std::cos(angle) + bent * std::sin(angle);
        const Vector3 wrist =
            upper * Length3(mPlan.GetOffset(bones.mLower)) + lower * Length3(mPlan.GetOffset(bones.mEnd));
        HandGoal goal;
        goal.mWrist = mBody.mJoints[bones.mUpper].mPlace + RotateVector3ByQuaternion(chest, wrist);
        goal.mPole = RotateVector3ByQuaternion(chest, -bent + upper * 0.2f);
        return goal;
    }

    static Vector3 GetHandAlong(const BodyPlan &plan, u32 side) { return Normalised(plan.GetOffset(kArms[side].mEnd)); }

    /// Returns the hand's rotation for fingers along `along` and a palm facing `palm`, both in world space.
    Quaternion TurnHand(u32 side, const Vector3 &along, const Vector3 &palm) const
    {
        const Vector3 along0 = GetHandAlong(mPlan, side);
        const Vector3 thumb0 = Normalised(Vector3{0, 0, 1} - along0 * along0.z);
        const f32 hand = side == kRight ? -1 : 1;
        const Vector3 palm0 = Cross3(along0, thumb0) * hand;
        const Vector3 straight = Normalised(palm - along * Dot3(palm, along));
        return TurnPair(along0, palm0, along, straight);
    }

    HandGoal HoldRifle(u32 side) const
    {
        HandGoal goal;
        if (side == kRight)
        {
            constexpr Vector3 kPocket = Measure(0.074f, 0.172f, 0.13f); // of the shoulder, relative to the chest
            constexpr Vector3 kButt = Measure(0, -0.03f, -0.355f);
            const RifleGrip &grip = GetRifleGrip();
            const Quaternion aim = MakeTurn(mStance.mAim);
            const Quaternion carried = mBody.mJoints[kChest].mTurn * MakeTurn(mStance.mRifleTurn);
            const Quaternion rifle = SlerpQuaternion(carried, aim, mStance.mAtShoulder);
            const Vector3 place = LerpVector3(OnChest(mStance.mRifle),
                                              mBody.ToWorld(kChest, kPocket) - RotateVector3ByQuaternion(aim, kButt),
                                              mStance.mAtShoulder) +
                                  RotateVector3ByQuaternion(rifle, ToPlace(mStance.mRecoil));
            goal.mTurn = rifle * ConjugateQuaternion(grip.mTurn);
            goal.mWrist = place - RotateVector3ByQuaternion(goal.mTurn, grip.mPlace + mPlan.GetOffset(22));
            goal.mPole = RotateVector3ByQuaternion(mBody.mJoints[kChest].mTurn, {0.75f, 1, -0.35f});
            return goal;
        }
        const JointPlace rifle = FindRifle(mBody);
        const auto turn = [&](const Vector3 &way) { return RotateVector3ByQuaternion(rifle.mTurn, way); };
        // Near the magazine, the hand comes from the side.
        const f32 near = ClampToUnit((0.29f - mStance.mLeftGrip.mForward) / 0.2f);
        const Vector3 along = LerpVector3({0.5f, -0.12f, 0.86f}, {0.9f, -0.36f, 0.34f}, near);
        goal.mTurn = TurnHand(side, turn(Normalised(along)), turn({0.1f, -1, 0}));
        // The fore-end lies across the palm.
        goal.mWrist = rifle.mPlace + turn(ToPlace(mStance.mLeftGrip) + Vector3{0, 0.028f, 0}) -
                      RotateVector3ByQuaternion(goal.mTurn, GetHandAlong(mPlan, side) * 0.075f);
        goal.mPole = RotateVector3ByQuaternion(mBody.mJoints[kChest].mTurn, {-0.55f, 1, 0.05f});
        return goal;
    }

    void BendArm(u32 side)
    {
        const ArmStance &arm = mStance.mArms[side];
        const LimbBones &bones = kArms[side];
        HandGoal goal = HangArm(side);
        if (arm.mReach > 0)
        {
            const Vector3 place = LerpVector3(OnChest(arm.mSpot), ToPlace(arm.mSpot), arm.mOnGround);
            goal.mWrist = LerpVector3(goal.mWrist, place, arm.mReach);
        }
        goal.mWrist.y = std::min(goal.mWrist.y, -0.035f); // not below the ground
        const Vector3 &shoulder = mBody.mJoints[bones.mUpper].mPlace;
        Bend bend = BendLimb(mPlan, bones, shoulder, goal.mWrist, goal.mPole);
        // Relaxed, the back of the hand continues the forearm.
        const f32 outwards = side == kRight ? 1 : -1;
        const Vector3 along0 = GetHandAlong(mPlan, side);
        const Vector3 thumb0 = Normalised(Vector3{0, 0, 1} - along0 * along0.z);
        goal.mTurn = bend.mLower * QuaternionFromAxisAngle(thumb0, outwards * arm.mWrist * kDegree);
        if (arm.mHold > 0)
        {
            const HandGoal held = HoldRifle(side);
            goal.mWrist = LerpVector3(goal.mWrist, held.mWrist, arm.mHold);
            goal.mPole = LerpVector3(goal.mPole, held.mPole, arm.mHold);
            goal.mTurn = SlerpQuaternion(goal.mTurn, held.mTurn, arm.mHold);
            bend = BendLimb(mPlan, bones, shoulder, goal.mWrist, goal.mPole);
        }
        mFaults->mArmMissing = std::max(mFaults->mArmMissing, bend.mMissing);
        mPose.mTurns[bones.mUpper] = ConjugateQuaternion(mBody.mJoints[kCollars[side]].mTurn) * bend.mUpper;
        mPose.mTurns[bones.mLower] = ConjugateQuaternion(bend.mUpper) * bend.mLower;
        TurnWrist(side, ConjugateQuaternion(bend.mLower) * goal.mTurn);
        CurlFingers(side);
    }

    /// The forearm takes part of the hand's roll; otherwise the wrist would look wrung.
    void TurnWrist(u32 side, const Quaternion &turn)
    {
        const Vector3 along = GetHandAlong(mPlan, side);
        const Vector3 pointed = RotateVector3ByQuaternion(turn, along);
        const Quaternion swing = QuaternionFromVectors(along, pointed);
        const Quaternion roll = ConjugateQuaternion(swing) * turn;
        mFaults->mWrist = std::max(mFaults->mWrist, std::acos(ClampValue(Dot3(along, pointed), -1, 1)) / kDegree);
        mPose.mTurns[kArms[side].mEnd] = turn;
        mPose.mTurns[kTwists[side][0]] = SlerpQuaternion({}, roll, 0.33f);
        mPose.mTurns[kTwists[side][1]] = SlerpQuaternion({}, roll, 0.75f);
    }

    void CurlFingers(u32 side)
    {
        const ArmStance &arm = mStance.mArms[side];
        const Vector3 along = GetHandAlong(mPlan, side);
        const Vector3 thumb = Normalised(Vector3{0, 0, 1} - along * along.z);
        const f32 hand = side == kRight ? -1 : 1;
        const Vector3 palm = Cross3(along, thumb) * hand;
        const Vector3 fold = Normalised(Cross3(along, palm));
        const u32 first = kFirstFingers[side];
        for (u32 finger = 0; finger < 5; ++finger)
        {
            // The fingertips of the right hand lie on the neck of the stock.
            const f32 heldTip = side == kRight && finger > 1 ? 1.75f : 1.2f;
            const bool isTrigger = side == kRight && finger == 1;
            const f32 held = finger == 0 ? 34 : isTrigger ? 8 : 62;
            const f32 loose = arm.mCurl * (finger == 0 ? 0.5f : 0.75f + 0.08f * static_cast<f32>(finger));
            const f32 curl = BlendValue(loose, held, arm.mHold);
            mPose.mTurns[first + 2 * finger] = QuaternionFromAxisAngle(fold, curl * kDegree);
            mPose.mTurns[first + 2 * finger + 1] =
                QuaternionFromAxisAngle(fold, curl * BlendValue(1.2f, heldTip, arm.mHold) * kDegree);
        }
    }

    const BodyPlan &mPlan;
    const BodyStance mStance;
    BodyPose mPose;
    PosedBody mBody;
    PoseFaults *mFaults = nullptr;
};

BodyPose FindPose(const BodyPlan &plan, const BodyStance &stance, PoseFaults *outFaults)
{
    PoseFaults faults;
    return Poser(plan, stance).Find(outFaults ? *outFaults : faults);
}

/// The muzzle doesn't point quite where the hand does, as with any pistol grip.
const RifleGrip &GetRifleGrip()
{
    static const RifleGrip grip = []
    {
        const BodyPlan &plan = GetBodyPlan(Build::Soldier);
        const Vector3 along = Normalised(plan.GetOffset(14));
        const Vector3 thumb = Normalised(Vector3{0, 0, 1} - along * along.z);
        const Vector3 palm = Cross3(thumb, along);
        const Vector3 forward = Normalised(along - palm * 0.34f + thumb * 0.3f);
        const Vector3 down = Normalised(-thumb + forward * Dot3(thumb, forward));
        return RifleGrip{palm * 0.026f - along * 0.012f + thumb * 0.012f,
                         QuaternionFromMatrix3(MatrixFromAxes(Cross3(down, forward), down, forward))};
    }();
    return grip;
}

JointPlace FindRifle(const PosedBody &body)
{
    constexpr u32 kRightHold = 22;
    return {body.ToWorld(kRightHold, GetRifleGrip().mPlace), body.mJoints[kRightHold].mTurn * GetRifleGrip().mTurn};
}
}
