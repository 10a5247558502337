// Effects of the level, the weapon and the body on the player's controls.

#include "animation/animation_template.h"
#include "audio/sounds/play_sound.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/prompts.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/actor.h"
#include "game/characters/player_spawn.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/lying_down.h"
#include "game/moves/player/player_object.h"
#include "game/objects/turret.h"
#include "game/weapons/item.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "gui/draw2d/button_glyphs.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/profile/player_profile.h"
#include "tests/program/soldier.h"

namespace Kovra
{
namespace
{
template <class T>
void Send(EntityId address, MessageId id, const T &payload)
{
    EntityMessage *message = CreateEntityMessage(id, payload);
    message->mAddress = address;
    PostEntityMessage(message);
}

ActionSetPayload MakeSet(PlayerAction action)
{
    ActionSetPayload actions;
    actions.mWords[u32(action) / 32] = 1u << (u32(action) % 32);
    return actions;
}
}

TEST(Controls, AreTakenAndGivenByTheLevel)
{
    Soldier soldier(30);
    const EntityId id = soldier.Get().GetId();
    Send(id, MessageId::SetActionsDisabled, MakeSet(PlayerAction::Crouch));
    soldier.Tap('C');
    soldier.Hold({}, 3);
    EXPECT_TRUE(soldier.Get().IsStanding());
    Send(id, MessageId::SetActionsEnabled, MakeSet(PlayerAction::Crouch));
    soldier.Tap('C');
    soldier.Hold({}, 3);
    EXPECT_TRUE(soldier.Get().IsCrouched());

    const TurretClient *gun = *GetTurretClients().begin();
    const auto isLookingThere = [&]
    {
        const Vector3 way = Normalised(gun->GetPosition() - soldier.Get().GetPosition());
        return Dot3(way, soldier.GetCamera().mLookDirection) > 0.98f;
    };
    soldier.Turn(800, 0);
    Send(id, MessageId::LookAtEntity, EntityConePayload{gun->GetId(), 0.1f});
    soldier.Turn(400, 0);
    soldier.Hold({}, 60); // his head turns there
    EXPECT_TRUE(isLookingThere());
    Send(id, MessageId::LookAtEntity, EntityConePayload{});
    soldier.Turn(800, 0);
    EXPECT_FALSE(isLookingThere());

    constexpr NameHash kTexts = HashName(Names::kMenuTexts), kKey = HashName("Keys.Crouch");
    const auto getText = [](bool hasPriority = false)
    {
        const HUDPrompt &prompt = GetHUDPrompts().GetTutorial(hasPriority);
        return prompt.IsLive() ? GetPromptText(prompt) : nullptr;
    };
    Send(ToGameSystem, MessageId::ShowPrompt, PromptPayload{.mSlot = 20, .mTextCategory = kTexts, .mText = kKey});
    Send(ToGameSystem,
         MessageId::ShowPrompt,
         PromptPayload{.mSlot = 21, .mIsTimed = true, .mHasPriority = true, .mTextCategory = kTexts, .mText = kKey});
    EXPECT_TRUE(getText(true));
    soldier.Hold({}, 60);
    EXPECT_FALSE(getText(true)) << "its time is over";
    EXPECT_TRUE(getText());
    EXPECT_EQ(getText(), FindText(kTexts, kKey)) << "it stays until the level hides it";
    Send(ToGameSystem, MessageId::HidePrompt, WordPayload{20});
    EXPECT_FALSE(getText());
    gPlayerProfile.mOptions.mHasTutorials = false;
    Send(ToGameSystem, MessageId::ShowPrompt, PromptPayload{.mSlot = 20, .mTextCategory = kTexts, .mText = kKey});
    EXPECT_FALSE(getText()) << "he knows";
    EXPECT_EQ(soldier.mGame.TakeOutput(), "");
}

TEST(Controls, AreNamedBehindAWall)
{
    Soldier soldier(30);
    const auto isOffered = [](PromptId id)
    {
        for (u32 i = 0; const HUDPrompt *prompt = GetHUDPrompts().GetAction(i); ++i)
        {
            if (prompt->mId == id)
            {
                return GetPromptText(*prompt) != nullptr;
            }
        }
        return false;
    };
    soldier.Put({-5.5f, 0, -1.6f}, {0, 0, 1});
    EXPECT_FALSE(isOffered(PromptId::LeaveCover));
    soldier.Tap('Q');
    soldier.Hold({}, 6);
    ASSERT_TRUE(soldier.Get().HasStance());
    EXPECT_TRUE(isOffered(PromptId::LeaveCover));
    EXPECT_TRUE(isOffered(PromptId::Emerge));
    soldier.Tap('Q');
    soldier.Hold({}, 6);
    EXPECT_FALSE(isOffered(PromptId::LeaveCover) || isOffered(PromptId::Emerge));
}

TEST(Controls, RunningCostsBreath)
{
    Soldier soldier(30);
    const auto isHeard = [](const char *sound) { return GetPlayingCount(HashName(sound)) > 0; };
    soldier.Hold({'W'}, 6);
    soldier.Hold({}, 1);
    EXPECT_FALSE(isHeard("Breath.Run") || isHeard("Breath.Rest")) << "a few steps cost nothing";
    for (i32 turn = 0; turn < 3; ++turn)
    {
        soldier.Hold({'D'}, 4);
        soldier.Hold({'A'}, 4);
    }
    FeedKey('D', true);
    soldier.Frames(10);
    EXPECT_TRUE(isHeard("Breath.Run"));
    FeedKey('D', false);
    soldier.Frames(10);
    EXPECT_FALSE(isHeard("Breath.Run"));
    EXPECT_TRUE(isHeard("Breath.Rest"));
}

TEST(Controls, HandsDoOneThingAtATime)
{
    Soldier soldier(30);
    const auto reload = [&]
    {
        soldier.mGame.Click(0);
        soldier.Hold({}, 12);
        soldier.Tap('R');
        soldier.Hold({}, 2);
        return soldier.Get().GetCurrentWeapon()->GetActionCode() == 1;
    };
    soldier.mGame.Click(2);
    soldier.Hold({}, 4);
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    ASSERT_EQ(controller.mViewMode, ViewMode::Scope);
    ASSERT_TRUE(reload());
    EXPECT_EQ(controller.mViewMode, ViewMode::Aim) << "he has to see his hands";
    soldier.Hold({}, 30);
    EXPECT_EQ(controller.mViewMode, ViewMode::Scope);
    soldier.mGame.Click(2);
    soldier.Hold({}, 4);

    soldier.Tap('4');
    soldier.Hold({}, 4);
    const u32 grenades = soldier.Get().GetSelectedItem()->GetCount();
    ASSERT_TRUE(reload());
    soldier.Hold({'G'}, 6);
    soldier.Hold({}, 12);
    EXPECT_EQ(soldier.Get().GetSelectedItem()->GetCount(), grenades - 1);
    const Item &rifle = *soldier.Get().GetCurrentWeapon();
    EXPECT_EQ(rifle.GetState(), ItemState::Ready);
    EXPECT_FALSE(rifle.IsFull()) << "the reload was broken off";

    // The aiming toggle puts a grenade back, like the key that is held.
    gControlChoice.mKeys[u32(PlayerAction::ToggleAim)][0] = kKeyEnd;
    BindPlayerControls();
    FeedKey('G', true);
    soldier.Hold({}, 4);
    soldier.Tap(kKeyEnd);
    FeedKey('G', false);
    soldier.Hold({}, 8);
    EXPECT_EQ(soldier.Get().GetSelectedItem()->GetCount(), grenades - 1);
    EXPECT_EQ(controller.mViewMode, ViewMode::Normal);
    ResetCommandKeys();

    soldier.Put({8.2f, 0, 2.2f}, {0, 0, 1});
    soldier.mGame.Click(0);
    soldier.Hold({}, 1);
    soldier.Tap(kKeySpace);
    EXPECT_FALSE(soldier.Get().IsInMove()) << "he works the bolt";
    soldier.Hold({}, 12);
    ASSERT_TRUE(reload());
    soldier.Tap(kKeySpace);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::Vault);
    soldier.Hold({}, 12);
    EXPECT_EQ(rifle.GetState(), ItemState::Ready);
    EXPECT_FALSE(rifle.IsFull()) << "he needs the hand on the wall";
}

TEST(Controls, OpenTheScopeWhileHeAims)
{
    Soldier soldier(30);
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    FeedMouseButton(1, true);
    soldier.Hold({}, 4);
    for (const ViewMode mode : {ViewMode::Scope, ViewMode::Aim, ViewMode::Scope})
    {
        soldier.mGame.Click(2);
        soldier.Hold({}, 4);
        EXPECT_EQ(controller.mViewMode, mode);
    }
    FeedMouseButton(1, false);
    soldier.Hold({}, 4);
    EXPECT_EQ(controller.mViewMode, ViewMode::Normal);
}

/// The pad's cross zooms and raises the binoculars. Players who hold it to zoom out have a target in view.
TEST(Controls, ZoomingOutWithAPadKeepsTheRifleUp)
{
    Soldier soldier(30);
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    soldier.mGame.PressPad(kPadRightStick);
    soldier.Hold({}, 6);
    soldier.mGame.PressPad(kPadUp);
    for (u32 press = 0; press < 8; ++press)
    {
        soldier.mGame.PressPad(kPadDown);
        soldier.Hold({}, 2);
        EXPECT_EQ(controller.mViewMode, ViewMode::Scope);
    }
    soldier.mGame.PressPad(kPadRightStick);
    soldier.Hold({}, 6);
    soldier.mGame.PressPad(kPadDown);
    soldier.Hold({}, 8);
    EXPECT_EQ(controller.mViewMode, ViewMode::Binoculars);
    EXPECT_GT(GetButtonGlyphWidth(u'\uE84B', 1), 1.5f * GetButtonGlyphWidth(u'\uE83A', 1))
        << "it says that the button must be held, since a tap reloads";
}

/// Options that no other test sets.
TEST(Controls, FollowThePlayersOptions)
{
    Soldier soldier(60);
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    /// Returns the turn to the right in radians. outFirst: the part in the first frame.
    const auto turn = [&soldier](f32 *outFirst = nullptr)
    {
        const auto getSide = [&soldier] { return Cross3(kWorldDown, soldier.GetCamera().mLookDirection); };
        const Vector3 side = getSide();
        FeedMouseMotion(40, 0);
        soldier.Frames(1);
        const f32 first = std::acos(std::min(Dot3(Normalised(side), Normalised(getSide())), 1.0f));
        soldier.Hold({}, 3);
        const f32 all = std::acos(std::min(Dot3(Normalised(side), Normalised(getSide())), 1.0f));
        if (outFirst)
        {
            *outFirst = first / all;
        }
        return all;
    };
    f32 sharp = 0, smooth = 0;
    turn(&sharp);
    gControlOptions.mSmoothsMouse = true;
    BindPlayerControls();
    turn(&smooth);
    EXPECT_LT(smooth, sharp * 0.8f);
    gControlOptions.mSmoothsMouse = false;
    BindPlayerControls();

    const auto getSlope = [&soldier] { return std::fabs(soldier.GetCamera().mLookDirection.y); };
    soldier.Turn(0, -150);
    soldier.Hold({}, 30);
    const f32 slope = getSlope();
    EXPECT_GT(slope, 0.1f);
    gControlOptions.mAutoCentreView = true;
    soldier.Hold({}, 30);
    EXPECT_LT(getSlope(), slope / 2);

    for (const bool keepsZoom : {false, true})
    {
        gControlOptions.mKeepsZoom = keepsZoom;
        soldier.mGame.Click(2);
        soldier.Hold({}, 6);
        ASSERT_EQ(controller.mViewMode, ViewMode::Scope);
        FeedMouseWheel(1);
        soldier.Hold({}, 4);
        EXPECT_GT(controller.mZoom.mZoom, 0);
        gControlOptions.mAimSensitivityX = 0.2f;
        const f32 slow = turn();
        gControlOptions.mAimSensitivityX = 1;
        EXPECT_GT(turn(), slow * 1.5f);
        soldier.mGame.Click(2);
        soldier.Hold({}, 6);
        ASSERT_EQ(controller.mViewMode, ViewMode::Normal);
        EXPECT_EQ(controller.mZoom.mZoom > 0, keepsZoom);
    }
    soldier.Tap('B');
    soldier.Hold({}, 12);
    EXPECT_EQ(controller.mZoom.mZoom, 0) << "the binoculars have a zoom of their own";
    soldier.Tap('B');
    soldier.Hold({}, 12);
    EXPECT_GT(controller.mZoom.mZoom, 0);

    gControlOptions.mReloads = false;
    const Item &rifle = *soldier.Get().GetCurrentWeapon();
    for (u32 shot = 0; shot < 20 && rifle.GetUnits() > 0; ++shot)
    {
        soldier.mGame.Click(0);
        soldier.Hold({}, 10);
    }
    soldier.Hold({}, 40);
    EXPECT_EQ(rifle.GetUnits(), 0u) << "he does it himself";
    soldier.Tap('R');
    soldier.Hold({}, 40);
    EXPECT_TRUE(rifle.IsFull());
}

/// Also actions that have no key by default.
TEST(Controls, HaveTheKeyThatThePlayerChooses)
{
    Soldier soldier(30);
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    for (u32 command = 0; command < kKeyCommandCount; ++command)
    {
        ResetCommandKeys();
        SetCommandKey(command, kKeyEnd);
        soldier.Frames(1);
        FeedKey(kKeyEnd, true);
        soldier.Frames(1);
        u32 count = 0;
        for (u32 action = 0; action < kPlayerActionCount; ++action)
        {
            count += controller.IsPressed(static_cast<PlayerAction>(action));
        }
        EXPECT_GT(count, 0u) << GetKeyCommandName(command);
        FeedKey(kKeyEnd, false);
        soldier.Frames(1);
    }
    ResetCommandKeys();
}

TEST(Controls, AnEmptyWeaponIsLoadedWithoutThem)
{
    Soldier soldier(30);
    const Item &rifle = *soldier.Get().GetCurrentWeapon();
    const auto isHinted = []
    {
        const HUDPrompt *prompt = GetHUDPrompts().GetInformation();
        return prompt && prompt->mId == PromptId::ReloadSooner && GetPromptText(*prompt);
    };
    for (const bool isFirstTime : {true, false})
    {
        for (u32 shot = 0; shot < 20 && rifle.GetUnits() > 0; ++shot)
        {
            soldier.mGame.Click(0);
            soldier.Hold({}, 10);
        }
        ASSERT_EQ(rifle.GetUnits(), 0u);
        EXPECT_EQ(isHinted(), isFirstTime);
        soldier.Hold({}, 40);
        EXPECT_TRUE(rifle.IsFull());
    }
}

TEST(Controls, GoOnAfterAPauseWithWhatIsHeld)
{
    Soldier soldier(30);
    const auto pause = [&]
    {
        soldier.mGame.PressKey(kKeyEscape);
        soldier.mGame.Wait(1);
        EXPECT_TRUE(IsPauseMenuShown());
        soldier.mGame.PressKey(kKeyEscape);
        soldier.mGame.Wait(0.5f);
        soldier.Hold({}, 3);
    };
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    FeedMouseButton(1, true);
    soldier.Hold({}, 4);
    pause();
    EXPECT_EQ(controller.mViewMode, ViewMode::Aim);
    FeedMouseButton(1, false);
    soldier.Hold({}, 4);
    FeedKey('W', true);
    soldier.Hold({}, 2);
    pause();
    EXPECT_EQ(soldier.Get().GetSpeedClass(), SpeedClass::Medium);
    FeedKey('W', false);

    soldier.Tap('4');
    soldier.Hold({}, 4);
    const u32 grenades = soldier.Get().GetSelectedItem()->GetCount();
    FeedKey('G', true);
    soldier.Hold({}, 6);
    soldier.Tap('C');
    EXPECT_TRUE(soldier.Get().IsStanding() && gHUD.mCannotCrouch) << "he is told that he needs his hand";
    pause();
    const Item &grenade = *soldier.Get().GetSelectedItem();
    EXPECT_EQ(grenade.GetState(), ItemState::Acting) << "it is still in his hand";
    FeedKey('G', false);
    soldier.Hold({}, 12);
    EXPECT_EQ(grenade.GetState(), ItemState::Ready);
    EXPECT_EQ(grenade.GetCount(), grenades - 1);
}

TEST(Controls, ShowWhoLeadsAndOpenTheChatInAMatch)
{
    Soldier soldier(30);
    // The pages' names are lost, so names with the same hashes are used.
    const MenuPage *board = CreateMenuPage("boardboqxnyu", {}), *chat = CreateMenuPage("gamebgkxrjf", {});
    const auto isOpen = [](const MenuPage *page) { return IsMenuPageOpen(page->GetId()); };
    soldier.Hold({kKeyTab, 'T'}, 1);
    EXPECT_FALSE(isOpen(board) || isOpen(chat)) << "he plays alone";
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsAdversarial = true;
    FeedKey(kKeyTab, true);
    soldier.Frames(2);
    EXPECT_TRUE(isOpen(board));
    FeedKey(kKeyTab, false);
    soldier.Frames(2);
    EXPECT_FALSE(isOpen(board));
    soldier.Tap('T');
    EXPECT_TRUE(isOpen(chat));
    CloseMenuPage(chat->GetId(), true);
    ResetGameSettings();
}

TEST(Controls, HeComesBackByHimselfInAMatch)
{
    Soldier soldier(30);
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsAdversarial = true;
    soldier.Frames(2);
    KillCharacter(soldier.Get().GetId());
    soldier.mGame.Wait(1.5f);
    EXPECT_FALSE(soldier.Get().IsAlive() || gRespawnDisplay.mShowsTimer) << "he sees who it was";
    soldier.mGame.Wait(1.2f);
    EXPECT_TRUE(gRespawnDisplay.mShowsTimer);
    EXPECT_EQ(gRespawnDisplay.mSeconds, 3);
    soldier.mGame.Wait(3);
    EXPECT_TRUE(soldier.Get().IsAlive());
    EXPECT_FALSE(gRespawnDisplay.mShowsTimer);

    // If the host wants it, the player has to ask for his respawn, but chat messages don't count.
    gGameSettings.mOptions.mForcesRespawn = false;
    FindActor(soldier.Get().GetId())->mDowned.mProtectionTime = 0; // he has just come
    KillCharacter(soldier.Get().GetId());
    soldier.mGame.Wait(6.5f);
    EXPECT_TRUE(!soldier.Get().IsAlive() && gRespawnDisplay.mShowsMessage);
    soldier.Tap('T');
    soldier.mGame.Type("Wait for me");
    soldier.mGame.PressKey(kKeyEscape);
    soldier.mGame.Wait(0.8f);
    EXPECT_TRUE(!soldier.Get().IsAlive() && gRespawnDisplay.mShowsMessage);
    soldier.mGame.PressKey(kKeyEscape);
    soldier.mGame.Wait(0.5f);
    soldier.mGame.HoldKey(kKeyDown, 0.3f);
    EXPECT_TRUE(IsPauseMenuShown());
    soldier.mGame.PressKey(kKeyEscape);
    soldier.mGame.Wait(0.8f);
    EXPECT_FALSE(IsPauseMenuShown() || soldier.Get().IsAlive()) << "nor by what he does in the menu";
    soldier.mGame.HoldKey('W', 0.3f);
    soldier.mGame.Wait(0.3f);
    EXPECT_TRUE(soldier.Get().IsAlive() && !gRespawnDisplay.mShowsMessage);
    ResetGameSettings();
}

TEST(Controls, ThrowsFromBehindAWall)
{
    Soldier soldier(30);
    soldier.Put({-5.5f, 0, -1.6f}, {0, 0, 1});
    soldier.Tap('4');
    soldier.Tap('Q');
    soldier.Hold({}, 6);
    ASSERT_TRUE(soldier.Get().HasStance());
    const u32 grenades = soldier.Get().GetSelectedItem()->GetCount();
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    FeedKey('G', true);
    soldier.Hold({}, 10);
    EXPECT_EQ(controller.mViewMode, ViewMode::ItemAim);
    EXPECT_TRUE(soldier.Get().IsInCoverStance()) << "he has to see where it goes";
    FeedKey('G', false);
    soldier.Hold({}, 16);
    EXPECT_EQ(soldier.Get().GetSelectedItem()->GetCount(), grenades - 1);
    EXPECT_EQ(controller.mViewMode, ViewMode::Normal);
    EXPECT_EQ(soldier.Get().GetCharacterStance(true), Stance::InCover);
}

TEST(Controls, BinocularsTakeHimAwayFromAHighWall)
{
    Soldier soldier(30);
    soldier.Put({-5, 0, -12}, {0, 0, -1}); // the outer wall
    soldier.Tap('Q');
    soldier.Hold({}, 6);
    ASSERT_TRUE(soldier.Get().HasStance());
    soldier.Tap('B');
    soldier.Hold({}, 12);
    EXPECT_FALSE(soldier.Get().HasStance());
    EXPECT_EQ(soldier.Get().GetPlayerController()->mViewMode, ViewMode::Binoculars);
}

TEST(Controls, HeFallsWhereThereIsRoom)
{
    Soldier soldier(30);
    const auto find = [&](const Vector3 &place, const Vector3 &direction, Vector3 &outPosition)
    {
        soldier.Put(place, direction);
        CharacterLocomotion &loco = *soldier.Get().GetLocomotion();
        loco.CacheLocomotionState();
        return CanLieDownAt(loco, outPosition);
    };
    Vector3 position;
    EXPECT_TRUE(find({0, 0, -9}, {0, 0, 1}, position));
    EXPECT_EQ(position, Vector3()) << "in the open";
    EXPECT_TRUE(find({8.2f, 0, 2.4f}, {0, 0, -1}, position));
    EXPECT_LT(position.z, 1.6f) << "away from the wall behind him";
}

/// Without a target place he goes where the template's clips take him.
TEST(Moves, FollowTheClipsOfATemplate)
{
    constexpr u32 kScene = 4711;
    Soldier soldier(30);
    auto *scene = new AnimTemplate;
    scene->mId = kScene;
    scene->mEntries.GrowAndAppend(
        {.mFlags = AnimTemplateEntry::NamesClip | AnimTemplateEntry::MovesRoot, .mClip = HashName("soldier_vault")});
    ASSERT_TRUE(RegisterAnimTemplate(scene));
    TemplateMoveRequest request;
    request.mMove = MoveId::kAnimTemplate;
    request.mTemplate = kScene;
    const Vector3 before = soldier.GetPlace();
    Send(soldier.Get().GetId(), MessageId::RequestMove, request);
    soldier.Hold({}, 2);
    EXPECT_TRUE(soldier.Get().IsInMove());
    soldier.Hold({}, 12);
    EXPECT_FALSE(soldier.Get().IsInMove());
    const Vector3 way = soldier.GetPlace() - before;
    EXPECT_GT(way.z, 0.8f);
    EXPECT_LT(std::fabs(way.x), 0.2f);
}
}
