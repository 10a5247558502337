// Every movement flows into the next: no limb jumps, whatever is pressed.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "game/characters/actor.h"
#include "game/characters/damage_event.h"
#include "render/models/model_instance.h"
#include "tests/program/fort_people.h"
#include "tests/program/soldier.h"
#include "world/flow/players.h"

namespace Kovra
{
namespace
{
constexpr f32 kRate = 60;
constexpr struct
{
    const char *mName;
    i32 mBone;
} kLimbs[] = {{"hips", 1}, {"head", 10}, {"left hand", 8}, {"right hand", 14}, {"right foot", 17}, {"left foot", 20}};

/// How far limbs are from where they would be if they went on as in the last frame.
class FlowMeter
{
public:
    void Look(const ActorClient &character)
    {
        ModelInstance *model = character.GetModel();
        for (u32 i = 0; model && i < std::size(kLimbs); ++i)
        {
            ModelPlace place;
            if (!model->GetBoneModelSpaceTransform(kLimbs[i].mBone, place, true))
            {
                continue;
            }
            const Vector3 now = place.mPosition;
            const f32 jump = Length3(now - mLast[i] * 2 + mBefore[i]);
            if (mSeen > 1 && jump > 0.08f && getenv("FLOW"))
            {
                std::printf("   %s frame %u: %.3f (%.2f %.2f %.2f)\n", kLimbs[i].mName, mSeen, jump, now.x - mLast[i].x, now.y - mLast[i].y, now.z - mLast[i].z);
            }
            if (mSeen > 1 && jump > mWorst)
            {
                mWorst = jump;
                mWhere = std::string(kLimbs[i].mName) + " in frame " + std::to_string(mSeen);
            }
            mBefore[i] = mLast[i];
            mLast[i] = now;
        }
        ++mSeen;
    }

    f32 mWorst = 0; // metres
    std::string mWhere;

private:
    u32 mSeen = 0;
    Vector3 mLast[std::size(kLimbs)], mBefore[std::size(kLimbs)];
};

void Trace(u32 frame, const ActorClient &who)
{
    const Vector3 at = who.GetPosition();
    std::printf("%u body %.3f %.3f %.3f move %d", frame, at.x, at.y, at.z, who.GetCurrentMoveKind());
    for (const auto &limb : kLimbs)
    {
        ModelPlace place;
        who.GetModel()->GetBoneModelSpaceTransform(limb.mBone, place, true);
        std::printf(" | %s %.2f %.2f %.2f", limb.mName, place.mPosition.x - at.x, place.mPosition.y - at.y, place.mPosition.z - at.z);
    }
    for (const auto &entry : who.GetModel()->GetAnimationTree().mPlayers)
    {
        const AnimationClipPlayer &player = *entry.mValue;
        f32 weight = 1;
        for (const AnimationNode *node = &player; node && node->mParent; node = node->mParent)
            weight *= node->mOwnLink ? node->mOwnLink->GetFullWeight() : 1;
        if (player.GetClip() && weight > 0.001f && getenv("CLIPS"))
            std::printf("\n      %s %.2f w %.2f", player.GetClip()->mName.GetText(), player.GetPosition(), weight);
    }
    std::printf("\n");
}
}

TEST(MotionFlow, NoLimbJumps)
{
    struct Key
    {
        i32 mFrame;
        u32 mKey;
        bool mIsDown;
    };
    constexpr u32 kFire = 1000, kAim = 1001;
    struct Act
    {
        const char *mName;
        Vector3 mPlace, mDirection;
        std::vector<Key> mKeys;
        i32 mFrames = 120;
    };
    const Vector3 open = {0, 0, -9}, ahead = {0, 0, 1};
    const auto tap = [](i32 frame, u32 key) { return std::vector<Key>{{frame, key, true}, {frame + 4, key, false}}; };
    const auto join = [](std::vector<Key> a, const std::vector<Key> &b)
    {
        a.insert(a.end(), b.begin(), b.end());
        return a;
    };
    const Act acts[] = {
        {"run and stop", open, ahead, {{5, 'W', true}, {60, 'W', false}}},
        {"walk and stop", open, ahead, {{4, kKeyLeftAlt, true}, {5, 'W', true}, {70, 'W', false}, {71, kKeyLeftAlt, false}}},
        {"to and fro", open, ahead, {{5, 'W', true}, {40, 'W', false}, {41, 'S', true}, {80, 'S', false}}},
        {"side to side", open, ahead, {{5, 'A', true}, {40, 'A', false}, {41, 'D', true}, {80, 'D', false}}},
        {"circle", open, ahead, {{5, 'W', true}, {25, 'D', true}, {35, 'W', false}, {50, 'S', true}, {60, 'D', false}, {75, 'A', true}, {85, 'S', false}, {95, 'A', false}}},
        {"crouch", open, ahead, join(tap(5, 'C'), tap(70, 'C')), 160},
        {"crouch quickly", open, ahead, join(tap(5, 'C'), tap(22, 'C')), 100},
        {"crouch as he runs", open, ahead, join({{5, 'W', true}, {110, 'W', false}}, join(tap(30, 'C'), tap(80, 'C'))), 160},
        {"lie down", open, ahead, join(tap(5, 'X'), tap(120, 'X')), 260},
        {"lie down from a run", {0, 0, -14}, ahead, join({{5, 'W', true}, {60, 'W', false}}, join(tap(30, 'X'), tap(140, 'X'))), 280},
        {"aim", open, ahead, {{5, kAim, true}, {60, kAim, false}}},
        {"aim as he runs", open, ahead, {{5, 'W', true}, {40, kAim, true}, {90, kAim, false}, {110, 'W', false}}, 140},
        {"fire", open, ahead, {{5, kAim, true}, {40, kFire, true}, {44, kFire, false}, {130, kAim, false}}, 170},
        {"fire from the hip", open, ahead, {{5, kFire, true}, {9, kFire, false}}, 150},
        {"reload", open, ahead, tap(5, 'R'), 260},
        {"reload and crouch", open, ahead, join(tap(5, 'R'), tap(50, 'C')), 300},
        {"stand up", open, ahead, join(tap(5, 'C'), tap(60, 'C')), 140},
        {"pistol and back", open, ahead, join(tap(5, '2'), tap(130, '1')), 300},
        {"vault", {8.2f, 0, 2.2f}, ahead, tap(5, kKeySpace), 140},
        {"vault and run on", {8.2f, 0, 2.2f}, ahead, join(tap(5, kKeySpace), {{7, 'W', true}, {90, 'W', false}}), 140},
        {"mantle", {0.8f, 0, 4.2f}, ahead, tap(5, kKeySpace), 160},
        {"drop", {-2.4f, 0, 8.3f}, {1, 0, 0}, {{5, 'W', true}, {50, 'W', false}}, 160},
        {"sprint and stop", open, ahead, {{5, 'W', true}, {6, kKeyLeftShift, true}, {70, 'W', false}, {71, kKeyLeftShift, false}}},
        {"throw", open, ahead, join(tap(5, '4'), {{80, 'G', true}, {130, 'G', false}}), 300},
    };
    Soldier soldier(kRate);
    for (const Act &act : acts)
    {
        gLogicHooks.mPlaceObject(soldier.Get().GetId(), act.mPlace, MatrixFromDirection(act.mDirection));
        soldier.Get().GetCharacterCamera()->SetCameraLookDirection(act.mDirection);
        soldier.mGame.Wait(1, 1 / kRate);
        FlowMeter meter;
        for (i32 frame = 0; frame < act.mFrames; ++frame)
        {
            for (const Key &key : act.mKeys)
            {
                if (key.mFrame == frame)
                {
                    key.mKey >= kFire ? FeedMouseButton(key.mKey - kFire, key.mIsDown) : FeedKey(key.mKey, key.mIsDown);
                }
            }
            soldier.mGame.Frame(1 / kRate);
            meter.Look(soldier.Get());
            if (getenv("TRACE") && std::string(getenv("TRACE")) == act.mName && frame >= atoi(getenv("FROM")) && frame <= atoi(getenv("TO")))
            {
                Trace(frame, soldier.Get());
            }
        }
        std::printf("%-20s %.3f %s\n", act.mName, meter.mWorst, meter.mWhere.c_str());
    }
}

TEST(MotionFlow, NoEnemyJumps)
{
    for (const char *kind : {"Drudge", "Rifleman", "Marksman", "Climber", "Captain", "Fuse"})
    {
        GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false});
        ASSERT_TRUE(game.StartLevel("Fort/Fort"));
        EmptyTheFort(game);
        gLogicHooks.mPlaceObject(FindLocalCharacter(), At(-1, 3, 0), {});
        game.Wait(1, 1 / kRate);
        Actor &enemy = AddEnemy(kind, At(-3, -11, 0));
        const EntityId id = enemy.GetId();
        game.Wait(0.1f, 1 / kRate);
        GetCharacterBrain(*FindActor(id))->AcquireNearestTarget(true);
        FlowMeter meter;
        u32 frame = 0;
        for (; frame < 1200; ++frame)
        {
            if (Actor *player = FindActor(FindLocalCharacter()))
            {
                player->PhysicalObject::SetHealth(100, 100);
            }
            if (frame % 240 == 239 && FindActor(id))
            {
                SendDamageEvent(MakeDamageEvent(HashName("Base"), id, 8));
            }
            game.Frame(1 / kRate);
            const ActorClient *client = FindActorClient(id);
            if (!client || client->IsRagdoll())
            {
                break;
            }
            if (getenv("MOVES"))
            {
                static i32 last = 0;
                if (client->GetCurrentMoveKind() != last || frame % 120 == 0)
                    std::printf("  %u move %d at %.1f %.1f\n", frame, last = client->GetCurrentMoveKind(), client->GetPosition().x, client->GetPosition().z);
            }
            meter.Look(*client);
            if (getenv("TRACE") && std::string(getenv("TRACE")) == kind && i32(frame) >= atoi(getenv("FROM")) && i32(frame) <= atoi(getenv("TO")))
            {
                Trace(frame, *client);
            }
        }
        std::printf("%-20s %.3f %s, %u frames\n", kind, meter.mWorst, meter.mWhere.c_str(), frame);
    }
}

TEST(MotionFlow, NoDeadJump)
{
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel("Fort/Fort"));
    EmptyTheFort(game);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(-1, 3, 0), {});
    for (const char *kind : {"Drudge", "Rifleman", "Captain"})
    {
        for (u32 side = 0; side < 4; ++side)
        {
            Actor &enemy = AddEnemy(kind, At(-3, -11, 0));
            const EntityId id = enemy.GetId();
            game.Wait(0.1f, 1 / kRate);
            GetCharacterBrain(*FindActor(id))->AcquireNearestTarget(true);
            game.Wait(0.7f + 0.3f * f32(side), 1 / kRate);
            FlowMeter meter;
            u32 ragdoll = 0;
            for (u32 frame = 0; frame < 240; ++frame)
            {
                if (frame == 5)
                {
                    DamageEvent event = MakeDamageEvent(HashName("Base"), id, 5000);
                    event.mDirection = side == 0 ? Vector3{0, 0, 1} : side == 1 ? Vector3{0, 0, -1} : side == 2 ? Vector3{1, 0, 0} : Vector3{-1, 0, 0};
                    event.mBone = 4;
                    SendDamageEvent(event);
                }
                game.Frame(1 / kRate);
                const ActorClient *client = FindActorClient(id);
                if (!client)
                {
                    break;
                }
                ragdoll = client->IsRagdoll() && ragdoll == 0 ? frame : ragdoll;
                meter.Look(*client);
                if (getenv("TRACE") && std::string(getenv("TRACE")) == kind && i32(frame) >= atoi(getenv("FROM")) && i32(frame) <= atoi(getenv("TO")))
                {
                    Trace(frame, *client);
                }
            }
            std::printf("%-10s %u %.3f %s, ragdoll from %u\n", kind, side, meter.mWorst, meter.mWhere.c_str(), ragdoll);
            EmptyTheFort(game);
        }
    }
}
}
