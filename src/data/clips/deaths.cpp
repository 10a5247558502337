/*
 * Builds a figure's death clips out of hand-set key stances. One object holds the stance before
 * the hit, and its methods derive from it a row of stances that leads from the hit through the
 * fall to a lying body. Later stances are often copies of earlier ones with a few parts changed,
 * so what one sets is carried into the next; shared helpers bend the trunk, open the hands and lay
 * the body down. Each finished plan is then sampled into poses and given marks, sounds and a root
 * track. Deaths that have a side are written once and mirrored by a sign.
 */
#include "data/clips/deaths.h"

#include "animation/clip_tags.h"

namespace Kovra
{
namespace
{
/// Place of a rifle that is still in the right hand, relative to the chest.
struct RiflePlace
{
    Spot mSpot;
    Turn mTurn;
};
constexpr RiflePlace kFlungUp = {{0.3f, 1.22f, 0.24f}, {8, 30, 0}};
constexpr RiflePlace kSinking = {{0.34f, 1.15f, 0.14f}, {-30, 34, 0}};
constexpr RiflePlace kHanging = {{0.27f, 1, 0.2f}, {-42, 12, 0}};
// The trunk of a body on its back is pitched about 86 degrees (hips 86, trunk 2 + 0 - 2), so -88
// relative to the chest brings the rifle back to nearly level.
constexpr RiflePlace kOnGround = {{0.4f, 0.89f, 0.06f}, {-88, 12, 0}};

// A death as plain data, which MakeDeath turns into a clip. The times here and in the keys are
// fractions of mSeconds, so a change of mSeconds stretches the whole death and keeps its order.
// The plans below start with the untouched stance at 0 and reach a lying one well before 1.
struct DeathPlan
{
    // Ends the clip's name, so two plans for one figure must not share it. The text is not owned;
    // the plans here point to string literals.
    const char *mName;
    f32 mSeconds;
    f32 mFallsAt; // fraction of the clip from which nothing supports the body
    f32 mLandsAt; // when its sound plays; lost if the ragdoll takes over at that moment
    std::vector<KeyStance> mKeys;
    Vector3 mSpeed = {}; // at the start; fades to 0
};

/// All ways to die from a given stance.
class Dying
{
public:
    explicit Dying(const BodyStance &still) : mStill(still) {}

    DeathPlan Backward() const;
    DeathPlan Seated() const;
    DeathPlan Thrown() const;
    DeathPlan Doubled() const;
    DeathPlan Forward() const;
    DeathPlan Pitched() const;
    // side: 1 for right, -1 for left.
    DeathPlan Crumpled(const char *name, f32 side) const;
    DeathPlan Toppled(const char *name, f32 side) const;
    DeathPlan Spun(const char *name, f32 side) const;
    DeathPlan LegGone(const char *name, f32 side) const;
    DeathPlan Tripped(const char *name, f32 side) const;

private:
    static BodyStance BendTrunk(BodyStance stance, const Turn &each);
    static void OpenHands(BodyStance &stance, const ArmStance &left, const ArmStance &right, const RiflePlace &rifle);
    /// yaw: degrees turned from where the feet pointed.
    BodyStance LieOnBack(const Spot &hips, f32 yaw) const;
    BodyStance LieOnFace(const Spot &hips, f32 yaw) const;
    /// On both knees, before sinking down.
    BodyStance Kneel() const;

    // A copy of its own, so the plans don't depend on the caller's stance. The lying and kneeling
    // stances start from it too: what they leave unset is as it was before the hit.
    const BodyStance mStill;
};
}

// The comparison serves as the index: side 1 gives foot 1, the right one, and -1 gives foot 0.
// Pass -side for the opposite foot. The result refers into the stance, so a caller can replace the
// whole foot by assignment.
static FootStance &GetFoot(BodyStance &stance, f32 side)
{
    return stance.mFeet[side > 0];
}

// Adds the same turn to all three parts of the trunk, so the whole bend is three times what is
// passed: {-15, 0, 0} folds the body by 45 degrees. Negative pitch bends forwards, positive
// backwards. The caller's stance stays as it was, and bending a result again adds up.
BodyStance Dying::BendTrunk(BodyStance stance, const Turn &each)
{
    for (Turn *turn : {&stance.mBelly, &stance.mRibs, &stance.mChest})
    {
        turn->mPitch += each.mPitch;
        turn->mYaw += each.mYaw;
        turn->mRoll += each.mRoll;
    }
    return stance;
}

/// Lets go with both hands. If there was a rifle, the right hand keeps it.
void Dying::OpenHands(BodyStance &stance, const ArmStance &left, const ArmStance &right, const RiflePlace &rifle)
{
    // Save the grip first: both arms are replaced as a whole below, which would overwrite it.
    const f32 hold = stance.mArms[1].mHold;
    stance.mArms[0] = left;
    stance.mArms[1] = right;
    stance.mArms[0].mHold = 0;
    stance.mArms[1].mHold = hold;
    stance.mAtShoulder = 0;
    stance.mRifle = rifle.mSpot;
    stance.mRifleTurn = rifle.mTurn;
}

// The end of each fall that finishes face up. It starts from the stance before the hit, not from
// the previous key, so these deaths end alike except for place and yaw. The feet are placed
// relative to the hips and so follow them to wherever the fall ends.
BodyStance Dying::LieOnBack(const Spot &hips, f32 yaw) const
{
    BodyStance lying = mStill;
    lying.mLying = 1;
    lying.mHips = hips;
    lying.mHipsTurn = {86, yaw, 0};
    lying.mBelly = {2, 2, 0};
    lying.mRibs = {0, 3, 2};
    lying.mChest = {-2, 4, 3};
    lying.mLooseNeck = 0.75f;
    lying.mLook = {70, 25, 10};
    // The legs point where the character faced, one drawn up more.
    const Quaternion turn = MakeTurn({.mYaw = yaw - 8});
    for (u32 side = 0; side < 2; ++side)
    {
        // Offsets from the hips before turning. The right ankle is 0.6 ahead and the left one
        // 0.75, which is why the right knee bends more. Both turn with the body: for a yaw of -62
        // the legs are turned by -70.
        const Vector3 ankle = RotateVector3ByQuaternion(turn, {side ? 0.17f : -0.2f, 0, side ? 0.6f : 0.75f});
        lying.mFeet[side] = {.mRight = hips.mRight + ankle.x,
                             .mForward = hips.mForward + ankle.z,
                             .mPitch = side ? 30.0f : 52.0f,
                             .mYaw = yaw + (side ? 18 : -40),
                             .mKneeOut = side ? 0.9f : 0.7f};
    }
    OpenHands(lying,
              {.mForward = -8, .mOut = 66, .mBend = 42, .mInwards = -86, .mCurl = 40},
              {.mForward = 0, .mOut = 34, .mBend = 74, .mInwards = 62, .mCurl = 45},
              kOnGround);
    return lying;
}

// The counterpart of LieOnBack for falls that finish face down. The hips are pitched -88 instead
// of 86, and the ankles lie behind them, because the body has fallen ahead of its feet. A foot
// pitch beyond -90 turns the soles upwards.
BodyStance Dying::LieOnFace(const Spot &hips, f32 yaw) const
{
    BodyStance lying = mStill;
    lying.mLying = 1;
    lying.mHips = hips;
    lying.mHipsTurn = {-88, yaw, 0};
    lying.mBelly = {4, 0, 0};
    lying.mRibs = {2, 0, 4};
    lying.mChest = {0, 0, 4};
    lying.mLooseNeck = 0.85f;
    lying.mLook = {-80, 60, 0};
    const Quaternion turn = MakeTurn({.mYaw = yaw - 6});
    for (u32 side = 0; side < 2; ++side)
    {
        const Vector3 ankle = RotateVector3ByQuaternion(turn, {side ? 0.16f : -0.19f, 0, side ? -0.8f : -0.88f});
        lying.mFeet[side] = {.mRight = hips.mRight + ankle.x,
                             .mForward = hips.mForward + ankle.z,
                             .mPitch = side ? -122.0f : -124.0f,
                             .mYaw = yaw + (side ? 16 : -26),
                             .mKneeOut = side ? 0.9f : 0.4f};
    }
    // kOnGround is meant for a body on its back. Face down, the rifle needs a place of its own.
    OpenHands(lying,
              {.mForward = 4, .mOut = 112, .mBend = 70, .mInwards = -88, .mCurl = 40},
              {.mForward = 4, .mOut = 30, .mBend = 24, .mInwards = 80, .mCurl = 45},
              {{0.36f, 1, 0.07f}, {-86, 10, 0}});
    return lying;
}

// Starting point for Forward and Doubled. The ankles are 0.42 and 0.46 behind the hips, and a foot
// pitch of -78 points the toes at the ground, so the shins trail behind the knees. The trunk is
// left as it was before the hit; callers bend it themselves.
BodyStance Dying::Kneel() const
{
    BodyStance knees = mStill;
    knees.mHips = {0, 0.5f, 0.12f};
    knees.mHipsTurn = {-6, 6, 0};
    knees.mFeet[0] = {.mRight = -0.14f, .mForward = -0.3f, .mPitch = -78, .mYaw = -8, .mKneeOut = 0.15f};
    knees.mFeet[1] = {.mRight = 0.14f, .mForward = -0.34f, .mPitch = -78, .mYaw = 10, .mKneeOut = 0.15f};
    knees.mLooseNeck = 0.6f;
    knees.mLook = {-40, 0, 8};
    OpenHands(knees,
              {.mForward = 26, .mOut = 12, .mBend = 46, .mInwards = 34, .mCurl = 30},
              {.mForward = 10, .mOut = 14, .mBend = 24, .mInwards = 30, .mCurl = 30},
              kHanging);
    return knees;
}

/// Reels back a step and falls on the back.
DeathPlan Dying::Backward() const
{
    // Three bends of 8 throw the trunk back by 24 degrees while the look drops by 14, so the head
    // lags behind the blow.
    BodyStance hit = BendTrunk(mStill, {8, 0, 0});
    hit.mHips.mForward -= 0.05f;
    hit.mHips.mUp -= 0.03f;
    hit.mLook.mPitch -= 14;
    BodyStance reeling = hit;
    // From here on the hips get fixed places instead of offsets, so the fall ends in the same spot
    // whatever stance it began from. The right foot steps back to -0.46, behind the hips at -0.24,
    // and catches the body for a moment.
    reeling.mHips = {0.01f, 0.86f, -0.24f};
    reeling.mHipsTurn = {16, 6, 0};
    reeling.mFeet[1] = {.mRight = 0.14f, .mForward = -0.46f, .mPitch = -24, .mYaw = 20};
    reeling.mLook.mPitch = 20;
    reeling.mLooseNeck = 0.5f;
    OpenHands(reeling,
              {.mForward = 62, .mOut = 34, .mBend = 66, .mInwards = 10, .mCurl = 18},
              {.mForward = 48, .mOut = 42, .mBend = 72, .mInwards = 10, .mCurl = 18},
              kFlungUp);
    BodyStance falling = reeling;
    falling.mHips = {0, 0.5f, -0.5f};
    falling.mHipsTurn = {46, 8, 0};
    falling.mFeet[0] = {.mRight = -0.17f, .mForward = 0.12f, .mPitch = 20, .mYaw = -18, .mKneeOut = 0.3f};
    falling.mFeet[1] = {.mRight = 0.16f, .mForward = -0.12f, .mPitch = 0, .mYaw = 22, .mKneeOut = 0.5f};
    // Arms and rifle are changed one by one here, so that the spread, bend and curl set for the
    // reeling stance carry on.
    falling.mArms[0].mForward = 84;
    falling.mArms[1].mForward = 70;
    falling.mRifle = kSinking.mSpot;
    falling.mRifleTurn = kSinking.mTurn;
    // Support ends at 0.46 of 1.5 seconds, which is 0.69 seconds. The sound of the landing comes
    // at 0.6, or 0.9 seconds, together with the lying key.
    return {"backward",
            1.5f,
            0.46f,
            0.6f,
            {{0, mStill},
             {0.07f, hit, -1},
             {0.3f, reeling},
             {0.5f, falling, 0.6f},
             {0.6f, LieOnBack({0, 0.125f, -0.55f}, 8), 1}}};
}

/// Knees give way; sits down hard and sinks back.
DeathPlan Dying::Seated() const
{
    BodyStance hit = BendTrunk(mStill, {-7, 0, 0});
    hit.mHips.mForward -= 0.09f;
    hit.mHips.mUp -= 0.06f;
    hit.mLook.mPitch -= 24;
    // Built on the hit, so the bends add up: -7 and -3 make -10 for each part, or 30 degrees
    // forwards in all.
    BodyStance sinking = BendTrunk(hit, {-3, 4, 0});
    sinking.mHips = {0.03f, 0.56f, -0.26f};
    sinking.mHipsTurn = {6, -12, 3};
    sinking.mLooseNeck = 0.7f;
    OpenHands(sinking,
              {.mForward = 34, .mOut = 16, .mBend = 62, .mInwards = 56, .mCurl = 30},
              {.mForward = 8, .mOut = 24, .mBend = 26, .mInwards = 20, .mCurl = 30},
              kHanging);
    BodyStance sitting = sinking;
    sitting.mHips = {0.04f, 0.17f, -0.42f};
    sitting.mHipsTurn = {18, -18, 4};
    // While the hips drop to 0.17, the feet slide 0.2 ahead and the toes come up. This way the
    // legs end up in front of the body and not under it.
    for (FootStance &foot : sitting.mFeet)
    {
        foot.mForward += 0.2f;
        foot.mPitch = 26;
        foot.mKneeOut = 0.4f;
    }
    // Replacing the whole arm replaces its grip as well, so mHold has to be given as 0 again.
    sitting.mArms[0] = {.mHold = 0, .mForward = 12, .mOut = 24, .mBend = 30, .mInwards = 30, .mCurl = 30};
    BodyStance sagging = BendTrunk(sitting, {3, 0, 3});
    sagging.mHipsTurn.mPitch = 34;
    // Here the landing comes before the loss of support. The seat hits the ground at 0.34 of 1.8
    // seconds, about 0.61 seconds, but the body still sits there until 0.56, about 1.01 seconds,
    // before it sinks back.
    return {"seated",
            1.8f,
            0.56f,
            0.34f,
            {{0, mStill},
             {0.06f, hit, -1},
             {0.22f, sinking, 0.7f},
             {0.34f, sitting, 1},
             {0.56f, sagging, 0.5f},
             {0.74f, LieOnBack({0.04f, 0.125f, -0.45f}, -18), 1}}};
}

/// Thrown off both feet.
DeathPlan Dying::Thrown() const
{
    BodyStance flung = BendTrunk(mStill, {-12, 3, 0});
    // The feet are raised below as well, by 0.12 and 0.06, so that neither stands on the ground.
    flung.mHips = {0, 0.98f, -0.34f};
    flung.mHipsTurn = {30, -6, 4};
    flung.mLook.mPitch = -34;
    flung.mLooseNeck = 0.3f;
    flung.mFeet[0] = {.mRight = -0.14f, .mForward = 0.2f, .mUp = 0.12f, .mPitch = 20, .mYaw = -16, .mKneeOut = 0.2f};
    flung.mFeet[1] = {.mRight = 0.15f, .mForward = 0.02f, .mUp = 0.06f, .mPitch = -20, .mYaw = 14, .mKneeOut = 0.2f};
    OpenHands(flung,
              {.mForward = 78, .mOut = 22, .mBend = 24, .mInwards = 10, .mCurl = 14},
              {.mForward = 70, .mOut = 30, .mBend = 30, .mInwards = 10, .mCurl = 14},
              kFlungUp);
    BodyStance flying = flung;
    // The hips sink from 0.98 to 0.62 while the feet rise to 0.34 and 0.2, which tips the body
    // over backwards. The whole way back, 1.1 in the end, is made by the hips: this plan has no
    // speed, so the root stays in place.
    flying.mHips = {0, 0.62f, -0.86f};
    flying.mHipsTurn = {64, -8, 6};
    flying.mFeet[0].mForward = -0.08f;
    flying.mFeet[0].mUp = 0.34f;
    flying.mFeet[0].mPitch = 50;
    flying.mFeet[1].mForward = -0.2f;
    flying.mFeet[1].mUp = 0.2f;
    flying.mFeet[1].mPitch = 30;
    // Nothing supports the body from 0.24 on, which lies between the two keys in the air at 0.12
    // and 0.3.
    return {"thrown",
            1.1f,
            0.24f,
            0.42f,
            {{0, mStill}, {0.12f, flung, -1}, {0.3f, flying}, {0.44f, LieOnBack({0, 0.125f, -1.1f}, -8), 1}}};
}

/// Folds over the wound, drops to the knees and rolls over.
DeathPlan Dying::Doubled() const
{
    BodyStance folded = BendTrunk(mStill, {-15, 0, 0});
    folded.mHips = {0, 0.84f, -0.16f};
    folded.mHipsTurn = {-16, 4, 0};
    folded.mLook = {-46, 0, 6};
    OpenHands(folded,
              {.mForward = 30, .mOut = 14, .mBend = 100, .mInwards = 74, .mCurl = 30},
              {.mForward = 22, .mOut = 16, .mBend = 96, .mInwards = 70, .mCurl = 30},
              kHanging);
    // Kneel starts from the stance before the hit, so the fold and both arms are copied over from
    // the previous stance. Without that, the body would straighten up on its way to the knees.
    BodyStance knees = Kneel();
    knees.mHips.mUp = 0.46f;
    knees.mBelly = folded.mBelly;
    knees.mRibs = folded.mRibs;
    knees.mChest = folded.mChest;
    knees.mArms[0] = folded.mArms[0];
    knees.mArms[1] = folded.mArms[1];
    // A roll of 5 in each part tilts the trunk by 15 degrees, which begins the roll that ends in
    // the lying key.
    BodyStance sinking = BendTrunk(knees, {-4, 0, 5});
    sinking.mHips = {0.08f, 0.4f, 0.16f};
    sinking.mHipsTurn = {-30, 12, 12};
    // The second folded key bends 6 degrees deeper between 0.12 and 0.24, so the body keeps moving
    // instead of freezing in the fold. The sound at 0.7 comes just ahead of the loss of support at
    // 0.72.
    return {"doubled",
            2.1f,
            0.72f,
            0.7f,
            {{0, mStill},
             {0.12f, folded, -1},
             {0.24f, BendTrunk(folded, {-2, 0, 0})},
             {0.42f, knees, 0.7f},
             {0.6f, sinking},
             {0.76f, LieOnFace({0.1f, 0.135f, 0.3f}, 24), 1}}};
}

/// Drops to the knees, sways and falls on the face.
DeathPlan Dying::Forward() const
{
    BodyStance hit = BendTrunk(mStill, {-9, 0, 0});
    hit.mHips.mUp -= 0.05f;
    hit.mLook.mPitch -= 26;
    // The kneeling stance again, with the hips 0.05 further ahead and pitched -18 instead of -6,
    // so that the weight moves forwards over the knees. Between the two keys pass 0.18 of 1.8
    // seconds, about a third of a second.
    BodyStance swaying = BendTrunk(Kneel(), {-3, 0, 0});
    swaying.mHips.mForward += 0.05f;
    swaying.mHipsTurn.mPitch = -18;
    return {"forward",
            1.8f,
            0.66f,
            0.7f,
            {{0, mStill},
             {0.06f, hit, -1},
             {0.32f, Kneel(), 0.7f},
             {0.5f, swaying},
             {0.7f, LieOnFace({0, 0.135f, 0.38f}, 6), 1}}};
}

/// Struck from behind: arches the back and falls flat on the face.
DeathPlan Dying::Pitched() const
{
    BodyStance arched = BendTrunk(mStill, {11, 0, 0});
    arched.mHips.mForward += 0.12f;
    arched.mHips.mUp -= 0.03f;
    arched.mLook.mPitch = 34;
    OpenHands(arched,
              {.mForward = -20, .mOut = 52, .mBend = 40, .mInwards = 10, .mCurl = 16},
              {.mForward = -10, .mOut = 48, .mBend = 44, .mInwards = 10, .mCurl = 16},
              kSinking);
    // Takes back 6 of the 11 degrees in each part, so the trunk is still arched by 15 while it
    // goes down.
    BodyStance falling = BendTrunk(arched, {-6, 0, 2});
    falling.mHips = {0.02f, 0.74f, 0.42f};
    falling.mHipsTurn = {-46, -6, 4};
    falling.mFeet[0].mPitch = -56;
    // The right foot still steps ahead to 0.26, but the hips are already at 0.42, so the step
    // comes too late to hold the body.
    falling.mFeet[1] = {.mRight = 0.13f, .mForward = 0.26f, .mPitch = -40, .mYaw = 10, .mKneeOut = 0.2f};
    falling.mLooseNeck = 0.6f;
    falling.mArms[0].mForward = 50;
    falling.mArms[1].mForward = 30;
    return {"pitched",
            1.3f,
            0.54f,
            0.59f,
            {{0, mStill}, {0.12f, arched, -1}, {0.4f, falling, 0.6f}, {0.56f, LieOnFace({0, 0.135f, 0.75f}, -8), 1}}};
}

/// Collapses like a puppet whose strings were cut.
DeathPlan Dying::Crumpled(const char *name, f32 side) const
{
    // In this and the following methods, what points sideways in the keys (right, yaw, roll) is
    // multiplied by side, while pitch, height and forward are not. The arms are not mirrored
    // either, as the rifle stays in the right hand both ways.
    BodyStance hit = mStill;
    hit.mHips.mUp -= 0.04f;
    hit.mLook.mPitch += 22;
    hit.mLook.mRoll += 14 * side;
    // Starts from the stance before the hit, so that the jerk of the head is not carried on into
    // the fall.
    BodyStance sinking = BendTrunk(mStill, {-5, 4 * side, 5 * side});
    sinking.mHips = {0.07f * side, 0.44f, -0.04f};
    sinking.mHipsTurn = {-4, 16 * side, 14 * side};
    // The feet stay where they stood. Only their heels rise and the knees part, so the hips can
    // sink almost straight down to 0.44.
    for (FootStance &foot : sinking.mFeet)
    {
        foot.mPitch = -38;
        foot.mKneeOut = 0.5f;
    }
    sinking.mLooseNeck = 1;
    OpenHands(sinking,
              {.mForward = 16, .mOut = 20, .mBend = 24, .mInwards = 20, .mCurl = 30},
              {.mForward = 10, .mOut = 18, .mBend = 18, .mInwards = 20, .mCurl = 30},
              kHanging);
    return {name,
            1.2f,
            0.36f,
            0.5f,
            {{0, mStill},
             {0.08f, hit, -1},
             {0.38f, sinking, 1},
             {0.56f, LieOnBack({0.14f * side, 0.125f, -0.2f}, -62 * side), 1}}};
}

/// Struck from the side: one foot steps out to break the fall, then the body topples over it.
DeathPlan Dying::Toppled(const char *name, f32 side) const
{
    BodyStance hit = BendTrunk(mStill, {0, 5 * side, 7 * side});
    hit.mHips.mRight += 0.06f * side;
    hit.mLook.mRoll -= 16 * side;
    BodyStance reeling = hit;
    reeling.mHips = {0.24f * side, 0.84f, -0.02f};
    reeling.mHipsTurn = {0, 10 * side, 16 * side};
    // The foot on the side of the fall lands at 0.4, outside the hips at 0.24, so it can still
    // prop the body up.
    GetFoot(reeling, side) = {.mRight = 0.4f * side, .mForward = 0.06f, .mYaw = 24 * side, .mKneeOut = 0.4f};
    GetFoot(reeling, -side).mPitch = -30;
    reeling.mLooseNeck = 0.5f;
    OpenHands(reeling,
              {.mForward = 20, .mOut = 58, .mBend = 40, .mInwards = 10, .mCurl = 18},
              {.mForward = 14, .mOut = 54, .mBend = 46, .mInwards = 10, .mCurl = 18},
              kSinking);
    BodyStance falling = reeling;
    // Now the hips are at 0.5, past the foot at 0.4, and it no longer holds them. The other foot
    // is dragged along by 0.12.
    falling.mHips = {0.5f * side, 0.52f, -0.04f};
    falling.mHipsTurn = {4, 4 * side, 48 * side};
    GetFoot(falling, -side).mRight += 0.12f * side;
    GetFoot(falling, side).mKneeOut = 0.8f;
    return {name,
            1.4f,
            0.48f,
            0.62f,
            {{0, mStill},
             {0.07f, hit, -1},
             {0.3f, reeling},
             {0.5f, falling, 0.7f},
             {0.64f, LieOnBack({0.55f * side, 0.125f, -0.05f}, -74 * side), 1}}};
}

/// Spun round by the hit, then down over one knee.
DeathPlan Dying::Spun(const char *name, f32 side) const
{
    BodyStance hit = BendTrunk(mStill, {0, 9 * side, 3 * side});
    hit.mHips.mUp -= 0.04f;
    BodyStance turning = hit;
    // The hips turn by 48 degrees and the feet by 24 and 60, so the legs follow the spin instead
    // of twisting under it. The lying key, with a yaw of 42, keeps most of that turn.
    turning.mHips = {0.08f * side, 0.62f, -0.16f};
    turning.mHipsTurn = {4, 48 * side, 8 * side};
    GetFoot(turning,
            -side) = {.mRight = -0.08f * side, .mForward = 0.1f, .mPitch = -22, .mYaw = 24 * side, .mKneeOut = 0.1f};
    GetFoot(turning,
            side) = {.mRight = 0.2f * side, .mForward = -0.26f, .mPitch = -40, .mYaw = 60 * side, .mKneeOut = 0.2f};
    turning.mLooseNeck = 0.6f;
    OpenHands(turning,
              {.mForward = 44, .mOut = 40, .mBend = 50, .mInwards = 20, .mCurl = 25},
              {.mForward = -12, .mOut = 42, .mBend = 40, .mInwards = 20, .mCurl = 25},
              {{0.32f, 1.08f, 0.14f}, {-30, 32, 0}});
    return {name,
            1.5f,
            0.48f,
            0.62f,
            {{0, mStill},
             {0.08f, hit, -1},
             {0.36f, turning, 0.3f},
             {0.62f, LieOnBack({0.16f * side, 0.125f, -0.46f}, 42 * side), 1}}};
}

/// One leg buckles, and the body goes down over that knee.
DeathPlan Dying::LegGone(const char *name, f32 side) const
{
    BodyStance hit = BendTrunk(mStill, {-6, 0, -3 * side});
    // The hips tip by 10 degrees towards the failing leg, and the three trunk rolls of -3 nearly
    // level the shoulders again.
    hit.mHips.mUp -= 0.14f;
    hit.mHipsTurn.mRoll += 10 * side;
    GetFoot(hit, side).mPitch = -30;
    // Starts again from the stance before the hit, so the bends of the first key don't add to
    // these. The other foot is not touched and stays planted.
    BodyStance knee = BendTrunk(mStill, {-9, -3 * side, 3 * side});
    knee.mHips = {0.08f * side, 0.5f, 0.06f};
    knee.mHipsTurn = {-12, -10 * side, 14 * side};
    // This knee is on the ground: the foot has the same pitch as in Kneel, and its ankle is 0.42
    // behind the hips.
    GetFoot(knee,
            side) = {.mRight = 0.16f * side, .mForward = -0.36f, .mPitch = -78, .mYaw = 14 * side, .mKneeOut = 0.2f};
    knee.mLook = {-30, 0, 10 * side};
    OpenHands(knee,
              {.mForward = 40, .mOut = 20, .mBend = 34, .mInwards = 20, .mCurl = 24},
              {.mForward = 34, .mOut = 22, .mBend = 30, .mInwards = 20, .mCurl = 24},
              kHanging);
    BodyStance falling = BendTrunk(knee, {-3, 0, 4 * side});
    falling.mHips = {0.22f * side, 0.36f, 0.16f};
    falling.mHipsTurn = {-34, -4 * side, 34 * side};
    falling.mLooseNeck = 0.7f;
    return {name,
            1.6f,
            0.61f,
            0.66f,
            {{0, mStill},
             {0.07f, hit, -1},
             {0.28f, knee, 0.8f},
             {0.52f, falling, 0.5f},
             {0.66f, LieOnFace({0.26f * side, 0.135f, 0.34f}, 40 * side), 1}}};
}

/// Shot while running: the legs stay behind, and momentum carries the body over them.
DeathPlan Dying::Tripped(const char *name, f32 side) const
{
    BodyStance hit = BendTrunk(mStill, {-8, 8 * side, 3 * side});
    hit.mHips = {0.02f * side, 0.8f, 0.08f};
    hit.mHipsTurn = {-16, 6 * side, 4 * side};
    GetFoot(hit, side) = {.mRight = 0.1f * side, .mForward = -0.3f, .mUp = 0.1f, .mPitch = -60, .mYaw = 6 * side};
    GetFoot(hit, -side).mForward = 0.16f;
    BodyStance diving = BendTrunk(hit, {-2, 4 * side, 3 * side});
    diving.mHips = {0.06f * side, 0.56f, 0.24f};
    diving.mHipsTurn = {-52, 14 * side, 18 * side};
    GetFoot(diving, side) = {.mRight = 0.12f * side, .mForward = -0.5f, .mUp = 0.16f, .mPitch = -90, .mYaw = 8 * side};
    // Both feet now trail, at -0.5 and -0.3, while the hips are at 0.24, so there is no foot left
    // under the body.
    GetFoot(diving, -side) = {.mRight = -0.12f * side, .mForward = -0.3f, .mPitch = -70, .mYaw = -8 * side};
    diving.mLooseNeck = 0.5f;
    OpenHands(diving,
              {.mForward = 74, .mOut = 20, .mBend = 34, .mInwards = 14, .mCurl = 16},
              {.mForward = 52, .mOut = 26, .mBend = 40, .mInwards = 14, .mCurl = 16},
              kSinking);
    // The one plan with a speed. The root moves 3.6 a second at first and covers 1.98 in all, in
    // addition to what the hips move within the stances.
    return {name,
            1.1f,
            0.34f,
            0.46f,
            {{0, mStill}, {0.12f, hit, -1}, {0.36f, diving, 0.6f}, {0.5f, LieOnFace({0, 0.135f, 0.5f}, 20 * side), 1}},
            {0, 0, 3.6f}};
}

// The stance function refers to `death` and doesn't copy it, so it must not be called once that
// plan is gone.
static MadeClip MakeDeath(const BodyPlan &plan, const std::string &figure, const DeathPlan &death)
{
    MadeClip clip = MakeClip(
        plan, {.mName = figure + "_death_" + death.mName, .mSeconds = death.mSeconds, .mStance = [&](f32 time) {
                   return FindBetween(death.mKeys, time);
               }});
    // Decided begins and ends at the same time: it marks a moment, not a span.
    clip.mMarks = {{ClipTag::FeetFree, 0, 1}, {ClipTag::Decided, death.mFallsAt, death.mFallsAt}};
    clip.mSounds = {{0.03f, "death", ""}, {death.mLandsAt, "body_falls", ""}};
    // Write the root's track even without movement, or the body would keep the speed it had.
    for (size_t key = 0; key < clip.mPoses.size(); ++key)
    {
        // Falls evenly from 1 at the first pose to 0 at the last, as does the speed. Summed over
        // time, that gives seconds * (1 - left * left) / 2: with a speed of 3.6 over 1.1 seconds,
        // the body has moved 1.485 halfway and 1.98 at the end, where it comes to rest. Relies on
        // the clip having at least two poses.
        const f32 left = 1 - static_cast<f32>(key) / static_cast<f32>(clip.mPoses.size() - 1);
        clip.mRoot.push_back({death.mSpeed * (death.mSeconds * (1 - left * left) / 2), {}});
    }
    return clip;
}

// Appends 16 clips: six deaths without a side, and five that come in a right and a left form.
// Names are put together like figure_death_spun_left.
void AddDeaths(const BodyPlan &plan, const std::string &figure, const BodyStance &still, std::vector<MadeClip> &clips)
{
    const Dying dying(still);
    for (const DeathPlan &death : {dying.Backward(),
                                   dying.Seated(),
                                   dying.Thrown(),
                                   dying.Doubled(),
                                   dying.Forward(),
                                   dying.Pitched(),
                                   dying.Crumpled("crumpled_right", 1),
                                   dying.Crumpled("crumpled_left", -1),
                                   dying.Toppled("toppled_right", 1),
                                   dying.Toppled("toppled_left", -1),
                                   dying.Spun("spun_right", 1),
                                   dying.Spun("spun_left", -1),
                                   dying.LegGone("leg_right", 1),
                                   dying.LegGone("leg_left", -1),
                                   dying.Tripped("tripped_right", 1),
                                   dying.Tripped("tripped_left", -1)})
    {
        clips.push_back(MakeDeath(plan, figure, death));
    }
}
}
