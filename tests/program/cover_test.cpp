#include "core/maths/random.h"
#include "frontend/hud/prompts.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/weapons/item.h"
#include "tests/program/look.h"
#include "tests/program/soldier.h"

namespace Kovra
{
namespace
{
// The ruin in the yard that he hides behind. It runs from east to west.
constexpr Vector3 kBehindRuin = {-5.5f, 0, -1.6f};
constexpr Vector3 kNorth = {0, 0, 1}, kSouth = {0, 0, -1}, kWest = {-1, 0, 0};

Stance GetStance(const Soldier &soldier)
{
    return soldier.Get().GetCharacterStance(true);
}

/// Leans out of cover for a shot, and back.
void Shoot(Soldier &soldier, Stance expected)
{
    const Item *rifle = soldier.Get().GetCurrentWeapon();
    ASSERT_NE(rifle, nullptr);
    const i32 rounds = rifle->GetUnits();
    FeedMouseButton(1, true);
    soldier.Hold({}, 6);
    EXPECT_EQ(GetStance(soldier), expected);
    EXPECT_EQ(soldier.Get().GetPlayerController()->mViewMode, ViewMode::Aim);
    FeedMouseButton(0, true);
    soldier.Hold({}, 1);
    FeedMouseButton(0, false);
    EXPECT_EQ(rifle->GetUnits(), rounds - 1);
    FeedMouseButton(1, false);
    soldier.Hold({}, 6);
    EXPECT_FALSE(soldier.Get().IsInCoverStance());
    EXPECT_TRUE(soldier.Get().HasStance());
}

/// Goes to the wall, shoots over it and around its end, and leaves. He must end at the same place at any frame rate.
void PlayCover(f32 frameRate)
{
    Soldier soldier(frameRate);
    soldier.Put(kBehindRuin, kNorth);
    soldier.Tap('Q');
    soldier.Hold({}, 5);
    EXPECT_EQ(GetStance(soldier), Stance::InCover);
    EXPECT_TRUE(soldier.Get().IsCrouched());
    EXPECT_LT(soldier.Get().GetFacing().z, -0.98f) << "his back is at the wall";
    soldier.Hold({'D'}, 3);
    EXPECT_NEAR(soldier.GetPlace().x, -4.85f, 0.15f);
    Shoot(soldier, Stance::EmergedOver);
    soldier.Hold({'D'}, 12);
    EXPECT_EQ(GetStance(soldier), Stance::AtRightEnd);
    EXPECT_TRUE(soldier.Get().GetLocomotion()->mCanEmerge);
    Shoot(soldier, Stance::EmergedRight);
    EXPECT_EQ(GetStance(soldier), Stance::AtRightEnd);
    constexpr Vector3 kEnd = {-3.3f, 0, -0.47f};
    const Vector3 place = soldier.GetPlace();
    EXPECT_LT(Length3(place - kEnd), 0.1f) << place.x << " " << place.z;

    // He pulls away, and stands as he did before.
    soldier.Hold({'S'}, 8);
    soldier.Hold({}, 2);
    EXPECT_EQ(GetStance(soldier), Stance::None);
    EXPECT_TRUE(soldier.Get().IsStanding());
    EXPECT_LT(soldier.GetPlace().z, -1);
    EXPECT_EQ(soldier.mGame.TakeOutput(), "");
}

TEST(Cover, PlaysAt30FramesASecond)
{
    PlayCover(30);
}

TEST(Cover, PlaysAt60FramesASecond)
{
    PlayCover(60);
}

TEST(Cover, PlaysAt144FramesASecond)
{
    PlayCover(144);
}

TEST(Cover, HasALeftEndAndATopToVault)
{
    Soldier soldier(60);
    soldier.Put(kBehindRuin, kNorth);
    soldier.Tap('Q');
    soldier.Hold({'A'}, 14);
    EXPECT_EQ(GetStance(soldier), Stance::AtLeftEnd);
    Shoot(soldier, Stance::EmergedLeft);
    soldier.Hold({'D'}, 6);
    // Low down behind the wall he can also go on while he aims.
    const f32 before = soldier.GetPlace().x;
    FeedMouseButton(1, true);
    soldier.Hold({'D'}, 7);
    FeedMouseButton(1, false);
    soldier.Hold({}, 6);
    EXPECT_GT(soldier.GetPlace().x, before + 0.4f);
    EXPECT_NEAR(soldier.GetPlace().z, -0.47f, 0.03f);
    bool isVaultOffered = false;
    for (u32 i = 0; const HUDPrompt *prompt = GetHUDPrompts().GetAction(i); ++i)
    {
        isVaultOffered |= prompt->mId == PromptId::Vault;
    }
    EXPECT_TRUE(isVaultOffered);
    soldier.Tap(kKeySpace);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::Vault);
    soldier.Hold({}, 8);
    EXPECT_GT(soldier.GetPlace().z, 0.8f);
    EXPECT_TRUE(soldier.Get().IsStanding());

    // A higher wall he climbs.
    soldier.Put({14.4f, 0, -11.5f}, kSouth);
    soldier.Tap('Q');
    soldier.Hold({}, 5);
    EXPECT_EQ(GetStance(soldier), Stance::InCover);
    soldier.Tap(kKeySpace);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::ClimbUp);
    soldier.Hold({}, 18);
    EXPECT_LT(soldier.GetPlace().y, -1.9f);

    // Pressing the key again on the way to the cover cancels it.
    soldier.Put(kBehindRuin, kNorth);
    soldier.Tap('Q');
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::EnterCover);
    soldier.Tap('Q');
    soldier.Hold({}, 8);
    EXPECT_EQ(GetStance(soldier), Stance::None);
}

TEST(Cover, GoesRoundAnInnerCorner)
{
    Soldier soldier(60);
    soldier.Put({-7.5f, 0, -5.4f}, kSouth);
    soldier.Tap('Q');
    soldier.Hold({}, 5);
    ASSERT_EQ(GetStance(soldier), Stance::InCover);
    EXPECT_GT(soldier.Get().GetFacing().z, 0.98f);
    // He can't lean out to aim here, and must not shoot the wall.
    const i32 rounds = soldier.Get().GetCurrentWeapon()->GetUnits();
    FeedMouseButton(1, true);
    soldier.Hold({}, 2);
    FeedMouseButton(0, true);
    soldier.Hold({}, 2);
    FeedMouseButton(0, false);
    FeedMouseButton(1, false);
    soldier.Hold({}, 2);
    ASSERT_EQ(GetStance(soldier), Stance::InCover);
    EXPECT_EQ(soldier.Get().GetCurrentWeapon()->GetUnits(), rounds);
    bool hasTurned = false;
    FeedKey('D', true);
    for (i32 frame = 0; frame < 120; ++frame)
    {
        soldier.Frames(1);
        hasTurned |= soldier.Get().GetCurrentMoveKind() == MoveKind::CornerTurn;
    }
    FeedKey('D', false);
    EXPECT_TRUE(hasTurned);
    EXPECT_TRUE(soldier.Get().HasStance());
    EXPECT_GT(soldier.Get().GetFacing().x, 0.98f);
}

TEST(Cover, IsNoneAtRailsAndSlopes)
{
    Soldier soldier(60);
    soldier.Put({-5, -5, -14}, kNorth); // the wall walk
    soldier.Tap('Q');
    soldier.Hold({}, 4);
    EXPECT_EQ(GetStance(soldier), Stance::None);
    soldier.Put({0, 0, -9}, kNorth); // nothing is near
    soldier.Tap('Q');
    EXPECT_EQ(GetStance(soldier), Stance::None);
    EXPECT_FALSE(soldier.Get().IsInMove());
}

TEST(Soldier, StepsOffTheCrateBelowTheHatch)
{
    constexpr f32 kFloor = 3.2f;
    Soldier soldier(60);
    for (const Vector3 &way : {kNorth, kWest})
    {
        soldier.Put({-0.7f, 2.3f, 8.3f}, way);
        soldier.Hold({'W'}, 12);
        EXPECT_NEAR(soldier.GetPlace().y, kFloor, 0.1f) << "caught under the ceiling";
    }
}

TEST(Soldier, ClimbsOutOfTheCellar)
{
    Soldier soldier(60);
    soldier.Put({-0.7f, 2.3f, 8.3f}, kWest);
    soldier.Tap(kKeySpace);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::ClimbUp);
    soldier.Hold({}, 16);
    EXPECT_NEAR(soldier.GetPlace().y, 0, 0.05f);
    EXPECT_LT(soldier.GetPlace().x, -1.6f);
    EXPECT_FALSE(soldier.Get().IsInMove());
    soldier.Hold({}, 5);
    EXPECT_FALSE(soldier.Get().IsCurrentWeaponPutAway());
}

// Requests also come from other machines: any of these moves, with payloads of any length.
TEST(Cover, MovesWithstandAnyRequest)
{
    Soldier soldier(30);
    constexpr const char *kMoves[] = {"Dravik2_Move_EnterCover",
                                      "Dravik2_Move_ExitCover",
                                      "Dravik2_Move_Cover_CornerTurn",
                                      "Dravik2_Move_CoverEmerge",
                                      "Dravik2_Move_Cover_StopAtEnd",
                                      "Dravik2_Move_ClimbUp",
                                      "Dravik2_GenericMove_With_Pos_And_Ori",
                                      "Dravik2_Move_AICover_Enter",
                                      "Dravik2_Move_AICover_ReturnHigh",
                                      "Dravik2_Move_AICover_InHigh"};
    RandomState random(8);
    for (i32 round = 0; round < 200; ++round)
    {
        PositionedMoveRequest request;
        u32 *words = reinterpret_cast<u32 *>(&request);
        for (u32 word = 2; word < sizeof(request) / 4; ++word)
        {
            words[word] = RandomIntInRange(random, 0, 2)
                              ? 0
                              : static_cast<u32>(RandomIntInRange(random, -2000000000, 2000000000));
        }
        request.mMove = HashName(kMoves[RandomIntInRange(random, 0, 9)]);
        request.mFlags = RandomIntInRange(random, 0, 3) == 0 ? MoveForced : 0;
        if (RandomIntInRange(random, 0, 1))
        {
            request.mPosition = soldier.GetPlace();
            words[5] = words[6] = 0;
            words[7] = 0x3F800000; // the direction of a locomotion request
        }
        PostMoveRequest(
            soldier.Get().GetId(), request, RandomIntInRange(random, sizeof(MoveRequestPayload), sizeof(request)));
        soldier.mGame.Wait(0.2f, 1.0f / 30);
        const Vector3 place = soldier.GetPlace();
        ASSERT_TRUE(std::isfinite(place.x + place.y + place.z)) << round;
        if (round % 10 == 9)
        {
            EXPECT_TRUE(RequestMoveEnd(soldier.Get().GetId()));
            soldier.mGame.Wait(0.2f, 1.0f / 30);
            gLogicHooks.mPlaceObject(soldier.Get().GetId(), {0, 0, -9}, {});
        }
    }
    EXPECT_TRUE(RequestMoveEnd(soldier.Get().GetId()));
    soldier.mGame.Wait(2, 1.0f / 30);
    EXPECT_FALSE(soldier.Get().IsInMove());
    EXPECT_FALSE(soldier.Get().HasStance());
    EXPECT_EQ(soldier.Get().GetPhysicsComponent()->GetKind(), BodyKind::FrameMoved);
    const Vector3 before = soldier.GetPlace();
    soldier.Hold({'W'}, 6);
    EXPECT_GT(Length3(soldier.GetPlace() - before), 0.3f);
}

TEST(Cover, DISABLED_Looks)
{
    Soldier soldier(15, true);
    soldier.Put(kBehindRuin, kNorth);
    soldier.Tap('Q');
    soldier.Frames(15);
    Look(soldier.mGame, "cover_inside");
    FeedKey('D', true);
    soldier.Frames(8);
    Look(soldier.mGame, "cover_sneaks");
    FeedKey('D', false);
    FeedMouseButton(1, true);
    soldier.Frames(12);
    Look(soldier.mGame, "cover_shoots_over");
    FeedMouseButton(1, false);
    soldier.Frames(10);
    soldier.Hold({'D'}, 12);
    Look(soldier.mGame, "cover_looks_past_the_end");
    FeedMouseButton(1, true);
    soldier.Frames(12);
    Look(soldier.mGame, "cover_shoots_past_the_end");
    FeedMouseButton(1, false);
    soldier.Put({-0.7f, 2.3f, 8.3f}, kWest);
    soldier.Tap(kKeySpace);
    soldier.Frames(14);
    Look(soldier.mGame, "soldier_climbs");
}
}
}
