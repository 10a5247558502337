// Every movement flows into the next: no limb jumps, whatever is pressed or happens. A limb's jump is its distance, at
// 60 frames a second, from where it would be if it continued as in the last frame. To see what plays when one is found,
// print the model's players around that frame.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "animation/character/stance_table.h"
#include "data/fort/fort_plan.h"
#include "game/characters/actor.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/moves/framework/move_requests.h"
#include "render/models/model_instance.h"
#include "tests/program/fort_people.h"
#include "tests/program/soldier.h"

namespace Kovra
{
namespace
{
constexpr f32 kFrame = 1.0f / 60;
constexpr u32 kFire = 0, kAim = 1; // buttons of the mouse
constexpr f32 kMost = 0.17f;       // metres; a quick hand that turns round comes near it
constexpr struct
{
    const char *mName;
    i32 mBone;
} kLimbs[] = {{"hips", 1}, {"head", 10}, {"left hand", 8}, {"right hand", 14}, {"left foot", 17}, {"right foot", 20}};

class FlowMeter
{
public:
    void Look(const ActorClient &character)
    {
        for (u32 i = 0; i < std::size(kLimbs); ++i)
        {
            ModelPlace place;
            ASSERT_TRUE(character.GetModel()->GetBoneModelSpaceTransform(kLimbs[i].mBone, place, true));
            const f32 jump = Length3(place.mPosition - mLast[i] * 2 + mBefore[i]);
            if (mFrame > 1 && jump > mWorst)
            {
                mWorst = jump;
                mWhere = std::string(kLimbs[i].mName) + " in frame " + std::to_string(mFrame);
            }
            mBefore[i] = mLast[i];
            mLast[i] = place.mPosition;
        }
        ++mFrame;
    }

    f32 mWorst = 0; // metres
    std::string mWhere;

private:
    u32 mFrame = 0;
    Vector3 mLast[std::size(kLimbs)], mBefore[std::size(kLimbs)];
};

struct Key
{
    i32 mFrame;
    u32 mKey;
    bool mIsDown;
};

struct Act
{
    const char *mName;
    std::vector<Key> mKeys;
    i32 mFrames;
    Vector3 mPlace{0, 0, -9}, mDirection{0, 0, 1};
};

std::vector<Key> Tap(std::initializer_list<std::pair<i32, u32>> keys)
{
    std::vector<Key> result;
    for (const auto &[frame, key] : keys)
    {
        result.push_back({frame, key, true});
        result.push_back({frame + 4, key, false});
    }
    return result;
}

void Play(Span<const Act> acts)
{
    Soldier soldier(60);
    for (const Act &act : acts)
    {
        gLogicHooks.mPlaceObject(soldier.Get().GetId(), act.mPlace, MatrixFromDirection(act.mDirection));
        soldier.Get().GetCharacterCamera()->SetCameraLookDirection(act.mDirection);
        soldier.mGame.Wait(0.6f, kFrame);
        FlowMeter meter;
        for (i32 frame = 0; frame < act.mFrames; ++frame)
        {
            for (const Key &key : act.mKeys)
            {
                if (key.mFrame == frame)
                {
                    key.mKey <= kAim ? FeedMouseButton(key.mKey, key.mIsDown) : FeedKey(key.mKey, key.mIsDown);
                }
            }
            soldier.mGame.Frame(kFrame);
            ASSERT_NO_FATAL_FAILURE(meter.Look(soldier.Get()));
        }
        EXPECT_LT(meter.mWorst, kMost) << act.mName << ": " << meter.mWhere;
    }
}
}

TEST(MotionFlow, NoLimbJumps)
{
    const Act acts[] = {
        {"turns as he runs",
         {{5, 'W', true},
          {25, 'D', true},
          {35, 'W', false},
          {50, 'S', true},
          {60, 'D', false},
          {75, 'A', true},
          {85, 'S', false},
          {95, 'A', false}},
         110},
        {"crouches and rises", Tap({{5, 'C'}, {60, 'C'}}), 100},
        {"lies down from a run", {{5, 'W', true}, {30, 'X', true}, {34, 'X', false}, {60, 'W', false}}, 90},
        {"rises", Tap({{5, 'X'}}), 100},
        {"aims and fires", {{5, kAim, true}, {40, kFire, true}, {44, kFire, false}, {60, kAim, false}}, 90},
        {"throws", {{5, '4', true}, {9, '4', false}, {60, 'G', true}, {110, 'G', false}}, 150}};
    Play(acts);
}

TEST(MotionFlow, AClipThatLeadsToAnotherGaitKeepsHisBearing)
{
    Soldier soldier(60);
    TransitionMoveRequest request;
    request.mMove = MoveId::kMovementStateTransition;
    request.mClip = HashName("soldier_start_walk");
    request.mParameters[0] = static_cast<u32>(SpeedClass::Slow);
    request.mParameters[1] = static_cast<u32>(PoseAim::Ready);
    ASSERT_TRUE(RequestMove(soldier.Get().GetId(), request));
    FeedKey(kKeyLeftAlt, true);
    FeedKey('W', true);
    FlowMeter meter;
    f32 own = 0; // how much is seen of it
    for (u32 frame = 0; frame < 90; ++frame)
    {
        soldier.mGame.Frame(kFrame);
        ASSERT_NO_FATAL_FAILURE(meter.Look(soldier.Get()));
        for (const auto &entry : soldier.Get().GetModel()->GetAnimationTree().mBlendNodes)
        {
            const auto &parts = entry.mValue->mChildren;
            const AnimationClipPlayer *clip = parts.IsEmpty() ? nullptr : parts[0]->AsPlayer();
            if (clip && clip->GetClipId() == request.mClip)
            {
                ASSERT_EQ(parts.GetCount(), 2u);
                own = std::max(own, parts[1]->mOwnLink->GetFullWeight());
            }
        }
    }
    FeedKey('W', false);
    FeedKey(kKeyLeftAlt, false);
    EXPECT_EQ(own, 1);
    EXPECT_LT(meter.mWorst, kMost) << meter.mWhere;
}

// A long one, for changes to how people move.
TEST(MotionFlow, DISABLED_NoLimbJumps)
{
    const Vector3 behindRuin = {-5.5f, 0, -1.6f}, lowWall = {8.2f, 0, 2.2f}, ledge = {-0.7f, 2.1f, 8.3f};
    const Act acts[] = {
        {"runs and stops", {{5, 'W', true}, {60, 'W', false}}, 120},
        {"to and fro", {{5, 'W', true}, {40, 'W', false}, {41, 'S', true}, {80, 'S', false}}, 120},
        {"side to side", {{5, 'A', true}, {40, 'A', false}, {41, 'D', true}, {80, 'D', false}}, 120},
        {"crouches as he runs",
         {{5, 'W', true}, {30, 'C', true}, {34, 'C', false}, {80, 'C', true}, {84, 'C', false}, {110, 'W', false}},
         160},
        {"reloads and crouches", Tap({{5, 'R'}, {50, 'C'}}), 300},
        {"rises", Tap({{5, 'C'}}), 80},
        {"pistol and back", Tap({{5, '2'}, {130, '1'}}), 300},
        {"binoculars", Tap({{5, 'B'}, {120, 'B'}}), 220},
        {"vaults and runs on",
         {{5, kKeySpace, true}, {7, 'W', true}, {9, kKeySpace, false}, {90, 'W', false}},
         140,
         lowWall},
        {"mantles", Tap({{5, kKeySpace}}), 160, {0.8f, 0, 4.2f}},
        {"climbs", Tap({{5, kKeySpace}}), 200, ledge, {-1, 0, 0}},
        {"shoots from cover",
         {{5, 'Q', true},
          {9, 'Q', false},
          {70, kAim, true},
          {130, kFire, true},
          {134, kFire, false},
          {230, kAim, false},
          {300, 'S', true},
          {340, 'S', false}},
         380,
         behindRuin},
        {"stands about", {}, 1500}};
    Play(acts);
}

TEST(MotionFlow, EnemiesTakeCoverAndDieWithoutAJump)
{
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(-1, 3, 0), {});
    const EntityId id = AddEnemy("Rifleman", At(-3, -11, 0)).GetId();
    game.Wait(0.1f, kFrame);
    GetCharacterBrain(*FindActor(id))->AcquireNearestTarget(true);
    FlowMeter meter;
    bool hasMoved = false; // to cover, and out of it
    for (u32 frame = 0; frame < 600; ++frame)
    {
        FindActor(FindLocalCharacter())->PhysicalObject::SetHealth(100, 100);
        game.Frame(kFrame);
        hasMoved |= FindActorClient(id)->IsInMove();
        ASSERT_NO_FATAL_FAILURE(meter.Look(*FindActorClient(id)));
    }
    EXPECT_TRUE(hasMoved);
    EXPECT_LT(meter.mWorst, kMost) << meter.mWhere;

    // He falls by a clip, whatever else the host sends about him in that frame.
    for (u32 i = 0; i < 6; ++i)
    {
        const EntityId other = AddEnemy("Drudge", At(-3, -11, 0)).GetId();
        game.Wait(0.3f + f32(i) * kFrame, kFrame);
        DamageEvent event = MakeDamageEvent(HashName("Base"), other, 500);
        event.mDirection = {0, 0, 1};
        event.mBone = 4;
        SendDamageEvent(event);
        game.Wait(0.4f, kFrame);
        EXPECT_FALSE(FindActorClient(other)->IsAlive());
        EXPECT_FALSE(FindActorClient(other)->IsRagdoll()) << i;
        DestroyEntityAndNotify(*FindActor(other));
    }
}
}
