#include "data/clips/riding.h"

#include "animation/clip_tags.h"
#include "core/maths/scalar.h"
#include "data/clips/soldier_clips.h"

// A clip begins on the floor below the hips and faces the way the rider leaves. The rifle is on the back. The rider may
// not face that way yet: the game turns him within the first third of a second.

namespace Kovra
{
namespace
{
constexpr u32 kLeft = 0, kRight = 1;
constexpr f32 kBench = 0.45f, kBoard = 0.65f; // metres above the floor: the seat, and the board to step on
constexpr f32 kBedHeight = 1.14f, kCabHeight = 0.69f;

/// Place of the body in world space: the root's path.
struct WayPoint
{
    f32 mTime, mUp, mForward;
};

struct LeavingPlan
{
    const char *mName;
    f32 mSeconds;
    std::vector<KeyStance> mKeys; // in world space
    std::vector<WayPoint> mWay;
    f32 mWeaponAt = 1; // fraction at which the rifle is back in hand
};
}

static BodyStance GetSittingStance()
{
    BodyStance stance;
    stance.mHips = {0, 0.53f, 0};
    stance.mHipsTurn = {7, 0, 0};
    stance.mBelly = {-6, 0, 0};
    stance.mRibs = {-7, 0, 0};
    stance.mChest = {-5, 0, 0};
    for (u32 side = 0; side < 2; ++side)
    {
        const f32 out = side == 0 ? -1.0f : 1.0f;
        stance.mFeet[side] = {.mRight = 0.17f * out, .mForward = 0.4f, .mYaw = 10 * out, .mKneeOut = 0.16f};
        stance.mArms[side] = {
            .mHold = 0, .mReach = 1, .mSpot = {0.15f * out, 0.66f, 0.34f}, .mCurl = 40, .mWrist = -10};
    }
    return stance;
}

/// Sits on a bench with the hands on the knees.
static void AddSitting(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance stance = GetSittingStance();
    MadeClip clip = MakeClip(plan,
                             {.mName = "soldier_sits",
                              .mSeconds = 5,
                              .mKeys = 15,
                              .mIsLoop = true,
                              .mStance = [&](f32 time)
                              {
                                  BodyStance now = Breathe(stance, time, 0.8f);
                                  now.mHips = stance.mHips;
                                  return now;
                              }});
    clip.mMarks.push_back({ClipTag::FeetFree, 0, 1}); // the feet move with the vehicle
    clips.push_back(std::move(clip));
}

static ArmStance LooseArm(f32 forward, f32 out, f32 bend)
{
    return {.mHold = 0, .mForward = forward, .mOut = out, .mBend = bend, .mInwards = 20, .mCurl = 34};
}

static ArmStance HandOn(f32 right, f32 up, f32 forward)
{
    return {.mHold = 0,
            .mForward = 70,
            .mBend = 40,
            .mReach = 1,
            .mSpot = {right, up, forward},
            .mOnGround = 1,
            .mCurl = 40,
            .mWrist = 40};
}

/// The game chooses how far to lean.
static void AddLeaning(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    constexpr u32 kPoses = 5;
    MadeClip clip = {.mName = "soldier_sits_leaning", .mKind = ClipKind::Added};
    clip.mBelow = {FindPose(plan, GetSittingStance())};
    for (u32 i = 0; i < kPoses; ++i)
    {
        const f32 back = 2 * static_cast<f32>(i) / (kPoses - 1) - 1;
        BodyStance stance = GetSittingStance();
        stance.mHipsTurn.mPitch += 3 * back;
        stance.mBelly.mPitch += 3 * back;
        stance.mRibs.mPitch += 3 * back;
        stance.mChest.mPitch += 2 * back;
        clip.mPoses.push_back(FindPose(plan, stance, &clip.mFaults));
    }
    clips.push_back(std::move(clip));
}

// Deaths on the bench

/// way: slumped over the knees, to the left, to the right, or back against the boards.
static BodyStance GetDeadStance(u32 way)
{
    BodyStance stance = GetSittingStance();
    const auto bend = [&](const Turn &hips, const Turn &each)
    {
        stance.mHipsTurn = hips;
        stance.mBelly = stance.mRibs = stance.mChest = each;
    };
    stance.mLooseNeck = 1;
    stance.mHips = {0, 0.51f, 0};
    stance.mArms[kLeft] = LooseArm(14, 6, 14);
    stance.mArms[kRight] = LooseArm(16, 6, 18);
    switch (way)
    {
    case 0:
        bend({-24, 0, 4}, {-24, 4, 2});
        stance.mArms[kLeft] = LooseArm(72, 8, 10);
        stance.mArms[kRight] = LooseArm(66, 4, 16);
        break;
    case 1:
        bend({4, 0, -9}, {-6, -4, -15});
        break;
    case 2:
        bend({4, 0, 9}, {-6, 4, 15});
        break;
    default:
        bend({15, 6, 0}, {7, 2, 3});
        break;
    }
    stance.mFeet[kLeft].mYaw -= 14;
    stance.mFeet[kRight].mForward += 0.1f;
    stance.mFeet[kRight].mYaw += 18;
    return stance;
}

static void AddSeatedDeaths(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    for (u32 way = 0; way < 4; ++way)
    {
        const BodyStance dead = GetDeadStance(way);
        BodyStance struck = GetSittingStance();
        struck.mChest.mPitch += way == 0 ? 16 : -16;
        struck.mHipsTurn.mPitch += way == 0 ? 8 : -6;
        struck.mShoulders = 12;
        const std::vector<KeyStance> keys = {
            {0, GetSittingStance()}, {0.14f, struck, -0.8f}, {0.8f, dead, 0.7f}, {1, dead}};
        const std::string ending = std::to_string(way);
        clips.push_back(
            MakeClip(plan, {.mName = "soldier_dies_sitting_" + ending, .mSeconds = 0.9f, .mStance = [&](f32 time) {
                                return FindBetween(keys, time);
                            }}));
        clips.back().mSounds = {{0.1f, "cloth", ""}};
        clips.back().mMarks = {{ClipTag::FeetFree, 0, 1}};
        clips.push_back(MakeClip(
            plan, {.mName = "soldier_dead_sitting_" + ending, .mIsLoop = true, .mStance = [&](f32) { return dead; }}));
        clips.back().mMarks = {{ClipTag::FeetFree, 0, 1}};
    }
}

/// Falls sideways out of a car's open door. The ragdoll takes over in the air.
static void AddFallsOut(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    for (const u32 side : {kLeft, kRight})
    {
        const f32 out = side == kLeft ? -1.0f : 1.0f;
        BodyStance leans = GetDeadStance(1 + side), falls = leans;
        falls.mHips = {1.15f * out, 0.3f, 0.05f};
        falls.mHipsTurn.mRoll = 45 * out;
        const std::vector<KeyStance> keys = {{0, GetSittingStance()}, {0.45f, leans}, {1, falls, 0.7f}};
        clips.push_back(MakeClip(plan,
                                 {.mName = side == kLeft ? "soldier_falls_out_left" : "soldier_falls_out_right",
                                  .mSeconds = 0.8f,
                                  .mStance = [&](f32 time) { return FindBetween(keys, time); }}));
        clips.back().mSounds = {{0.1f, "cloth", ""}};
        clips.back().mMarks = {{ClipTag::FeetFree, 0, 1}};
    }
}

// Getting off

/// Stands with empty hands.
static BodyStance GetUpright()
{
    BodyStance stance = GetReadyStance();
    stance.mArms[kLeft] = LooseArm(12, 14, 34);
    stance.mArms[kRight] = LooseArm(8, 14, 38);
    return stance;
}

/// Standing on both feet somewhere along the path.
static BodyStance Stepping(const Spot &hips, const FootStance &left, const FootStance &right, f32 lean)
{
    BodyStance stance = GetUpright();
    stance.mHips = hips;
    stance.mHipsTurn = {-lean * 0.5f, 0, 0};
    stance.mBelly = stance.mRibs = stance.mChest = {-lean / 6, 0, 0};
    stance.mLook = {-22, 0, 0};
    stance.mFeet[kLeft] = left;
    stance.mFeet[kRight] = right;
    return stance;
}

/// In the air. up: height of the feet above the floor that the rider left.
static BodyStance Flying(f32 up, f32 forward)
{
    BodyStance stance = Stepping({0, up + 0.78f, forward},
                                 {.mRight = -0.15f, .mForward = forward + 0.2f, .mUp = up + 0.08f, .mPitch = -20},
                                 {.mRight = 0.15f, .mForward = forward - 0.02f, .mUp = up, .mPitch = -30},
                                 10);
    stance.mArms[kLeft] = LooseArm(34, 58, 40);
    stance.mArms[kRight] = LooseArm(20, 50, 46);
    stance.mLook.mPitch = -34;
    return stance;
}

/// Touching down, before the knees give.
static BodyStance Touching(f32 up, f32 forward)
{
    BodyStance stance = Shifted(GetUpright(), up, forward);
    stance.mHips.mUp -= 0.03f;
    stance.mArms[kLeft] = LooseArm(28, 36, 44);
    stance.mArms[kRight] = LooseArm(20, 32, 48);
    stance.mLook.mPitch = -16;
    return stance;
}

static JointPlace FindWay(const std::vector<WayPoint> &way, f32 time)
{
    size_t next = 1;
    while (next + 1 < way.size() && way[next].mTime < time)
    {
        ++next;
    }
    const WayPoint &from = way[next - 1], &to = way[next];
    const f32 share = ClampToUnit((time - from.mTime) / (to.mTime - from.mTime));
    const f32 fall = to.mUp < from.mUp ? share * share : share;
    return {Measure(0, BlendValue(from.mUp, to.mUp, fall), BlendValue(from.mForward, to.mForward, share)), {}};
}

static void AddLeaving(const BodyPlan &plan, const LeavingPlan &leaving, std::vector<MadeClip> &clips)
{
    const auto findStance = [&](f32 time)
    {
        const JointPlace root = FindWay(leaving.mWay, time);
        return Shifted(FindBetween(leaving.mKeys, time), root.mPlace.y, -root.mPlace.z);
    };
    MadeClip clip = MakeClip(plan, {.mName = leaving.mName, .mSeconds = leaving.mSeconds, .mStance = findStance});
    for (size_t i = 0; i < clip.mPoses.size(); ++i)
    {
        clip.mRoot.push_back(FindWay(leaving.mWay, static_cast<f32>(i) / static_cast<f32>(clip.mPoses.size() - 1)));
    }
    clip.mMarks = {{ClipTag::FeetFree, 0, 1}, {ClipTag::WeaponToHand, leaving.mWeaponAt, 1}};
    clip.mSounds = {{0.1f, "cloth", ""}};
    clips.push_back(std::move(clip));
}

/// Steps up on the bench behind and on the board, and jumps down.
static LeavingPlan LeaveOverSide(const char *name, f32 seconds)
{
    const BodyStance rise = Stepping({0, 0.74f, 0.06f},
                                     {.mRight = -0.15f, .mForward = 0.16f, .mYaw = -8},
                                     {.mRight = 0.15f, .mForward = 0.1f, .mYaw = 8},
                                     44);
    BodyStance bench = Stepping({0, 1.12f, -0.04f},
                                {.mRight = -0.12f, .mForward = 0.08f, .mUp = kBench, .mPitch = -6},
                                {.mRight = 0.14f, .mForward = -0.3f, .mUp = 0.08f, .mPitch = -46},
                                34);
    bench.mArms[kLeft] = HandOn(-0.32f, kBoard + 0.02f, 0.38f);
    BodyStance board = Stepping({0.02f, 1.36f, 0.36f},
                                {.mRight = -0.12f, .mForward = 0.14f, .mUp = kBench + 0.06f, .mPitch = -46},
                                {.mRight = 0.1f, .mForward = 0.4f, .mUp = kBoard, .mPitch = -20},
                                40);
    board.mArms[kLeft] = HandOn(-0.3f, kBoard + 0.02f, 0.4f);
    return {
        .mName = name,
        .mSeconds = seconds,
        .mKeys = {{0, GetSittingStance()},
                  {0.2f, rise},
                  {0.4f, bench},
                  {0.56f, board},
                  {0.76f, Flying(0.1f, 0.95f), 0.3f},
                  {0.98f, Touching(-kBedHeight, 1.5f), 0.7f},
                  {1, Touching(-kBedHeight, 1.5f)}},
        .mWay = {{0, 0, 0}, {0.35f, 0, 0}, {0.58f, kBoard, 0.4f}, {0.98f, -kBedHeight, 1.5f}, {1, -kBedHeight, 1.5f}}};
}

/// Takes two paces across the bed, then steps over the bench and board of the other side.
static LeavingPlan LeaveAcross(const char *name, f32 seconds)
{
    const BodyStance rise =
        Stepping({0, 0.8f, 0.26f}, {.mRight = -0.15f, .mForward = 0.4f}, {.mRight = 0.15f, .mForward = 0.4f}, 48);
    const BodyStance step = Stepping({0, 0.92f, 0.68f},
                                     {.mRight = -0.13f, .mForward = 0.94f, .mPitch = 8},
                                     {.mRight = 0.14f, .mForward = 0.4f, .mPitch = -40},
                                     24);
    BodyStance bench = Stepping({0, 1.14f, 1.2f},
                                {.mRight = -0.13f, .mForward = 0.98f, .mUp = 0.06f, .mPitch = -46},
                                {.mRight = 0.13f, .mForward = 1.36f, .mUp = kBench, .mPitch = -4},
                                34);
    bench.mArms[kLeft] = HandOn(-0.3f, kBoard + 0.02f, 1.7f);
    BodyStance board = Stepping({-0.02f, 1.38f, 1.66f},
                                {.mRight = -0.08f, .mForward = 1.71f, .mUp = kBoard, .mPitch = -20},
                                {.mRight = 0.13f, .mForward = 1.4f, .mUp = kBench + 0.06f, .mPitch = -46},
                                38);
    board.mArms[kLeft] = HandOn(-0.32f, kBoard + 0.02f, 1.71f);
    return {.mName = name,
            .mSeconds = seconds,
            .mKeys = {{0, GetSittingStance()},
                      {0.16f, rise},
                      {0.3f, step},
                      {0.47f, bench},
                      {0.6f, board},
                      {0.79f, Flying(0.1f, 2.25f), 0.3f},
                      {0.98f, Touching(-kBedHeight, 2.8f), 0.7f},
                      {1, Touching(-kBedHeight, 2.8f)}},
            .mWay = {{0, 0, 0},
                     {0.16f, 0, 0.26f},
                     {0.4f, 0, 1.1f},
                     {0.62f, kBoard, 1.71f},
                     {0.98f, -kBedHeight, 2.8f},
                     {1, -kBedHeight, 2.8f}}};
}

/// Takes a pace to the open tail and jumps down.
static LeavingPlan LeaveOverTail(const char *name, f32 seconds)
{
    const BodyStance step = Stepping({0, 0.84f, 0.2f},
                                     {.mRight = -0.13f, .mForward = 0.02f, .mPitch = -30},
                                     {.mRight = 0.12f, .mForward = 0.42f},
                                     22);
    const BodyStance crouch = Stepping({0, 0.62f, 0.42f},
                                       {.mRight = -0.14f, .mForward = 0.44f, .mPitch = -24},
                                       {.mRight = 0.13f, .mForward = 0.4f, .mPitch = -30},
                                       52);
    return {.mName = name,
            .mSeconds = seconds,
            .mKeys = {{0, GetUpright()},
                      {0.26f, step},
                      {0.48f, crouch},
                      {0.72f, Flying(0, 1.1f), 0.3f},
                      {0.98f, Touching(-kBedHeight, 1.6f), 0.7f},
                      {1, Touching(-kBedHeight, 1.6f)}},
            .mWay = {{0, 0, 0},
                     {0.12f, 0, 0},
                     {0.48f, 0, 0.42f},
                     {0.6f, 0.1f, 0.75f},
                     {0.98f, -kBedHeight, 1.6f},
                     {1, -kBedHeight, 1.6f}}};
}

/// Stands up from the bench.
static LeavingPlan StandUp(const char *name, f32 seconds)
{
    constexpr f32 kFeet = 0.4f;
    const BodyStance lean = Stepping({0, 0.6f, 0.14f},
                                     {.mRight = -0.17f, .mForward = kFeet, .mYaw = -10},
                                     {.mRight = 0.17f, .mForward = kFeet, .mYaw = 10},
                                     64);
    return {.mName = name,
            .mSeconds = seconds,
            .mKeys = {{0, GetSittingStance()}, {0.4f, lean}, {1, Shifted(GetUpright(), 0, kFeet)}},
            .mWay = {{0, 0, 0}, {0.2f, 0, 0}, {1, 0, kFeet}}};
}

/// Ducks under the roof, steps on the running board, and down.
static LeavingPlan LeaveByDoor(const char *name, f32 seconds)
{
    BodyStance turned = GetSittingStance();
    turned.mHips = {0, 0.55f, 0.08f};
    turned.mFeet[kLeft] = {.mRight = -0.13f, .mForward = 0.42f, .mUp = 0.05f};
    turned.mFeet[kRight] = {.mRight = 0.15f, .mForward = 0.36f};
    turned.mArms[kLeft] = LooseArm(50, 30, 40);
    turned.mLook.mPitch = -20;
    const BodyStance duck = Stepping({0, 0.6f, 0.42f},
                                     {.mRight = -0.13f, .mForward = 0.72f, .mUp = -0.3f, .mPitch = -16},
                                     {.mRight = 0.14f, .mForward = 0.4f, .mPitch = -14},
                                     78);
    const BodyStance down = Stepping({0, 0.42f, 0.86f},
                                     {.mRight = -0.14f, .mForward = 0.74f, .mUp = -0.28f, .mPitch = -46},
                                     {.mRight = 0.15f, .mForward = 1.12f, .mUp = -0.5f, .mPitch = -16},
                                     40);
    BodyStance landed = Shifted(GetUpright(), -kCabHeight, 1.28f);
    landed.mHips.mUp -= 0.16f;
    landed.mHipsTurn.mPitch = -16;
    return {
        .mName = name,
        .mSeconds = seconds,
        .mKeys = {{0, GetSittingStance()},
                  {0.26f, turned},
                  {0.48f, duck},
                  {0.66f, down},
                  {0.8f, landed, 0.5f},
                  {1, Shifted(GetUpright(), -kCabHeight, 1.3f)}},
        .mWay = {{0, 0, 0}, {0.3f, 0, 0.1f}, {0.6f, -0.25f, 0.75f}, {0.8f, -kCabHeight, 1.26f}, {1, -kCabHeight, 1.3f}},
        .mWeaponAt = 0.85f};
}

void AddRidingMoves(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    AddSitting(plan, clips);
    AddLeaning(plan, clips);
    AddSeatedDeaths(plan, clips);
    AddFallsOut(plan, clips);
    const LeavingPlan ways[] = {LeaveByDoor("soldier_leaves_cab", 1.5f),
                                LeaveByDoor("soldier_leaves_cab_fast", 1.1f),
                                StandUp("soldier_rises", 0.8f),
                                LeaveOverTail("soldier_leaves_tail", 1.2f),
                                LeaveOverSide("soldier_leaves_side", 1.3f),
                                LeaveAcross("soldier_leaves_across", 1.8f)};
    for (const LeavingPlan &way : ways)
    {
        AddLeaving(plan, way, clips);
    }
}
}
