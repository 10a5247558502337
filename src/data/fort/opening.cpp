#include "data/fort/opening.h"

#include "data/clips/clip_files.h"
#include "data/clips/gait.h"
#include "data/clips/soldier_clips.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/level/scene_kit.h"
#include "data/weapons/weapons.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "scenes/character_events.h"
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_controller.h"
#include "scenes/screen_events.h"
#include "scenes/track_items.h"

// The watchman stands at the railing by the fire. The player's character joins him, hears what has happened, and is
// left alone with it. The last shot almost matches the first view of the game.

namespace Kovra
{
namespace
{
constexpr EntityId kControllerId = 2480;
constexpr char kScene[] = "Opening", kWatch[] = "Watch", kPlayer[] = "Player";

// Seconds
constexpr f32 kFaces = 6.2f, kParting = 13.2f, kAlone = 17.6f, kEnd = 20.6f;

constexpr Vector3 kWatchPlace = At(11.35f, -38, 0);
constexpr Vector3 kPlayerPlace = At(12.6f, -38.25f, 0);
constexpr Vector3 kNorth = {0, 0, 1};

// The player's camera when the game begins.
constexpr Vector3 kFirstEye = At(13.415f, -43.016f, 1.68f), kFirstLook = {-0.3225f, 0, 0.9466f};

constexpr f32 kPace = 1.7f, kTwoSteps = 0.88f; // of the walking clip: metres a second, seconds
constexpr f32 kHalt = 0.5f, kHaltWay = 0.26f;  // of the stopping clip: seconds, metres
}

static ArmStance HangArm()
{
    return {.mHold = 0, .mForward = 4, .mOut = 11, .mBend = 16, .mInwards = 20, .mCurl = 32};
}

// The watchman's movements

static BodyStance GetLeaningStance()
{
    BodyStance stance;
    stance.mFeet[0] = {.mRight = -0.13f, .mForward = 0.12f, .mYaw = -10};
    stance.mFeet[1] = {.mRight = 0.14f, .mForward = -0.16f, .mYaw = 24};
    stance.mHips = {0, 0.93f, -0.03f};
    stance.mHipsTurn = {-6, 4, 0};
    stance.mBelly = stance.mRibs = {-5, 0, 0};
    stance.mChest = {-4, 0, 0};
    stance.mLook = {3, 4, 0};
    for (const u32 side : {0u, 1u})
    {
        const f32 out = side == 0 ? -1.0f : 1.0f;
        stance.mArms[side] = {
            .mHold = 0, .mReach = 1, .mSpot = {0.27f * out, 1.1f, 0.46f}, .mOnGround = 1, .mCurl = 55, .mWrist = 35};
    }
    return stance;
}

static std::vector<KeyStance> GetWatchKeys()
{
    const BodyStance leans = GetLeaningStance();
    BodyStance hears = leans; // footsteps behind him
    hears.mLook = {-6, 58, 3};
    hears.mRibs.mYaw += 8;
    hears.mChest.mYaw += 10;
    BodyStance points = leans;
    points.mHipsTurn.mPitch = -2;
    points.mBelly.mPitch = points.mRibs.mPitch = -1;
    points.mChest = {0, -6, 0};
    points.mLook = {9, 2, 0};
    points.mArms[1] = {.mHold = 0, .mForward = 99, .mOut = 6, .mBend = 8, .mInwards = 4, .mCurl = 22};
    BodyStance sinks = points; // the arm falls
    sinks.mArms[1] = HangArm();
    sinks.mLook = {4, 10, -2};
    BodyStance talks = sinks; // to the player, half turned
    talks.mHipsTurn = {0, 22, 2};
    talks.mBelly = {0, 8, 0};
    talks.mRibs = {0, 12, 0};
    talks.mChest = {-1, 14, 0};
    talks.mLook = {2, 66, 5};
    talks.mArms[0].mSpot.mRight -= 0.02f;
    BodyStance shows = talks; // the road, with an open hand
    shows.mArms[1] = {.mHold = 0, .mForward = 42, .mOut = 34, .mBend = 48, .mInwards = -8, .mCurl = 10, .mWrist = 20};
    shows.mLook = {-3, 52, 8};
    BodyStance doubts = talks; // looking down into the ravine
    doubts.mLook = {-28, 14, -4};
    doubts.mShoulders = 7;
    return {{0, leans},
            {1.2f, leans},
            {2, hears},
            {2.7f, hears},
            {3.4f, points, -0.3f},
            {5, points},
            {5.9f, sinks},
            {7, talks},
            {8.6f, talks},
            {9.3f, shows},
            {10.2f, shows},
            {11, doubts},
            {12, doubts},
            {12.8f, talks},
            {14, talks}};
}

// The player's movements

static std::vector<KeyStance> GetPlayerKeys()
{
    const BodyStance ready = GetReadyStance();
    BodyStance looks = ready; // over to the tower
    looks.mLook = {10, 2, 0};
    BodyStance listens = ready;
    listens.mLook = {-2, -46, -4};
    listens.mChest.mYaw -= 8;
    listens.mRibs.mYaw -= 5;
    BodyStance nods = listens;
    nods.mLook = {-14, -44, -3};
    BodyStance sees = ready; // the dark lamp
    sees.mLook = {12, 4, 3};
    sees.mShoulders = 5;
    BodyStance sinks = ready;
    sinks.mLook = {-16, 6, 0};
    sinks.mShoulders = -2;
    return {{0, ready},
            {0.8f, looks},
            {2.2f, looks},
            {3, listens},
            {5, listens},
            {5.4f, nods},
            {5.9f, listens},
            {7.2f, sees},
            {8.6f, sees},
            {9.4f, listens},
            {10.6f, listens},
            {11, nods},
            {11.5f, listens},
            {13, listens},
            {14, sinks},
            {15, sinks},
            {16, sees},
            {18, sees}};
}

static void AddPeople(CutsceneObject &scene)
{
    constexpr u32 kWalks = AnimationEvent::Loops | AnimationEvent::IgnoresRootMotion;
    CutsceneCharacter &watch = AddPerson(scene, kWatch, "soldier_2");
    watch.AddItem<ModelItem>(kLeftOfBack).mModels[0] = scene.mModels.Add("rifle");
    AddStand(watch, 0, kWatchPlace, kNorth);
    PlayClip(scene, kWatch, 0, "opening_watch");
    // The watchman goes down to the road, and is still walking when the shot changes.
    const Vector3 leaves = kWatchPlace + At(0.58f, -1.27f, 0);
    AddWalk(watch, kParting, kEnd, leaves, leaves + At(0.14f, -0.99f, 0) * (1.45f * (kEnd - kParting)));
    PlayClip(scene, kWatch, kParting, "opening_leaves", kWalks);

    CutsceneCharacter &player = AddPerson(scene, kPlayer, "soldier");
    player.AddItem<ModelItem>("RightHand").mModels[0] = scene.mModels.Add("rifle");
    constexpr f32 kArrives = 4 * kTwoSteps;
    const Vector3 halts = kPlayerPlace - kNorth * kHaltWay;
    AddWalk(player, 0, kArrives, halts - kNorth * (kPace * kArrives), halts);
    AddStand(player, kArrives, halts, kNorth);
    AddStand(player, kArrives + kHalt, kPlayerPlace, kNorth);
    PlayClip(scene, kPlayer, 0, "soldier_walk_0", kWalks);
    PlayClip(scene, kPlayer, kArrives, "soldier_stop_walk");
    PlayClip(scene, kPlayer, kArrives + kHalt, "opening_player");
    // Where the game continues.
    const FortView &view = GetFortViews()[0];
    AddStand(player, kAlone, kFortStart, view.mTarget - view.mEye);
}

static void AddShots(CutsceneObject &scene)
{
    const Vector3 watch = kWatchPlace + At(0, 0, 1.62f), player = kPlayerPlace + At(0, 0, 1.62f);
    AddShot(scene,
            {.mName = "Fort",
             .mStart = 0,
             .mEnd = kFaces,
             .mFrom = At(13.6f, -42.5f, 1.35f),
             .mTo = At(13.45f, -42, 1.65f),
             .mLookFrom = At(9.4f, -16, 2.6f),
             .mLookTo = At(9.9f, -16, 3.6f),
             .mAngle = 38,
             .mFocus = {{0, 4.5f}, {3.6f, 4.5f}, {4.8f, 30}}});
    AddShot(scene,
            {.mName = "Faces",
             .mStart = kFaces,
             .mEnd = kParting,
             .mFrom = At(12.15f, -35.3f, 1.5f),
             .mTo = At(12.05f, -35.75f, 1.55f),
             .mLookFrom = LerpVector3(watch, player, 0.5f),
             .mLookTo = LerpVector3(watch, player, 0.45f),
             .mAngle = 21,
             .mFocus = {{kFaces, 2.8f}}});
    AddShot(scene,
            {.mName = "Parting",
             .mStart = kParting,
             .mEnd = kAlone,
             .mFrom = At(11.5f, -36.3f, 1.5f),
             .mTo = At(11.65f, -36.6f, 1.55f),
             .mLookFrom = player + At(-0.42f, 0, -0.02f),
             .mLookTo = player + At(-0.32f, 0, 0),
             .mAngle = 22,
             .mFocus = {{kParting, 2.1f}}});
    // Ends where the player's own camera begins: only the black bars disappear.
    AddShot(scene,
            {.mName = "Alone",
             .mStart = kAlone,
             .mEnd = kEnd,
             .mFrom = kFirstEye + At(-0.35f, 0.75f, 0.12f),
             .mTo = kFirstEye,
             .mLookFrom = kFortLamp + At(-5, 0, -5),
             .mLookTo = kFirstEye + kFirstLook * 60,
             .mAngle = 36.16f,
             .mUnrest = 0});
}

static void AddWords(CutsceneObject &scene)
{
    Say(scene, kWatch, 2, "Opening.Dark");
    Say(scene, kWatch, 7.1f, "Opening.Column");
    Say(scene, kWatch, 14.4f, "Opening.Part");
}

void WriteOpening(Stream &file, EntityId next)
{
    const BodyPlan &plan = GetBodyPlan(Build::Soldier);
    WriteClip(file, plan, MakePerformance("opening_watch", 14, GetWatchKeys()));
    WriteClip(file, plan, MakePerformance("opening_player", 18, GetPlayerKeys()));
    BodyStance free = GetCarriage(GaitKind::Walk);
    free.mArms[0] = free.mArms[1] = HangArm();
    ClipPlan leaves = PlanGait(plan, GaitKind::Walk, 0, free);
    leaves.mName = "opening_leaves";
    WriteClip(file, plan, MakeClip(plan, leaves));

    CutsceneObject scene(kScene);
    scene.mDuration = kEnd;
    scene.mFlags |= CutsceneObject::StartsItself;
    auto &fade = scene.AddEvent<FadeScreenEvent>(0);
    fade.mSeconds = 1.6f;
    AddPeople(scene);
    AddShots(scene);
    AddWords(scene);
    scene.mFinishLinks.AddLink(MessageId::ReadyObjective, GetInObjective);
    scene.mFinishLinks.AddLink(MessageId::Trigger, next, 0.001f);              // in the next frame
    scene.mFinishLinks.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1); // so that nobody has to see it twice
    WriteCutscene(file, scene);
    WriteEntityChunk(CutsceneController(kControllerId, kScene), 0, file);
}
}
