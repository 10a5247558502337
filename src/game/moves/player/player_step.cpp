#include "game/moves/player/player_step.h"

#include "core/input/devices.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/triggers/action_trigger.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/hud.h"
#include "frontend/hud/prompts.h"
#include "frontend/screens/pause_menu.h"
#include "game/cameras/fly_camera.h"
#include "game/characters/action_names.h"
#include "game/characters/actor_client.h"
#include "game/match/match.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/cover.h"
#include "game/moves/player/player_console.h"
#include "game/moves/player/player_object.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/chat_display.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "resources/data_names.h"

namespace Kovra
{
/// Returns the player whose controls are active, or null.
static PlayerObject *FindActingPlayer()
{
    PlayerObject *player = GetLocalPlayer();
    return player && player->IsPlaying() && !gIsFlyCameraOn ? player : nullptr;
}

void SelectPlayerActionMaps()
{
    PlayerObject *player = FindActingPlayer();
    if (!player)
    {
        return;
    }
    PlayerController &controller = player->mController;
    if (IsInCutscene())
    {
        controller.SwitchActionMap(ControlMap::Cutscene);
    }
    else if (IsBulletCamActive())
    {
        controller.SwitchActionMap(ControlMap::BulletCam);
    }
    else if (controller.mIsSpecialMapActive)
    {
        controller.SwitchActionMap(ControlMap::Special);
    }
    else
    {
        controller.ReturnToGameMap();
    }
}

template <u32 N>
static bool IsAnyPressed(const PlayerController &controller, const PlayerAction (&actions)[N])
{
    for (const PlayerAction action : actions)
    {
        if (controller.IsPressed(action))
        {
            return true;
        }
    }
    return false;
}

/// Returns true if he neither looks, moves nor fights.
static bool HasNoCombatInput(const PlayerController &controller)
{
    constexpr PlayerAction kActions[] = {PlayerAction::LookUp,
                                         PlayerAction::LookRight,
                                         PlayerAction::MoveForward,
                                         PlayerAction::MoveRight,
                                         PlayerAction::Fire,
                                         PlayerAction::FireWeapon,
                                         PlayerAction::UseItem,
                                         PlayerAction::ReadyItem};
    const ViewMode mode = controller.mViewMode;
    return !IsAnyPressed(controller, kActions) && mode != ViewMode::Aim && mode != ViewMode::Scope &&
           mode != ViewMode::Binoculars;
}

static bool HasNoActivityInput(const PlayerController &controller)
{
    constexpr PlayerAction kActions[] = {PlayerAction::Crouch,
                                         PlayerAction::Prone,
                                         PlayerAction::PreviousWeapon,
                                         PlayerAction::NextWeapon,
                                         PlayerAction::Rifle,
                                         PlayerAction::Pistol,
                                         PlayerAction::ThirdWeapon,
                                         PlayerAction::PreviousItem,
                                         PlayerAction::NextItem,
                                         PlayerAction::Reload,
                                         PlayerAction::UseItem,
                                         PlayerAction::Interact};
    return HasNoCombatInput(controller) && !IsAnyPressed(controller, kActions);
}

namespace
{
/// Warns players who are idle in a menu, which hides the prompt.
class AwayBox final : public MessageBox
{
public:
    static constexpr NameHash kText = HashName("Match.Away");

    AwayBox() : MessageBox(Confirm, kUsualPriority, kText) {}
    Result Poll() override { return IsLevelComplete() ? Result::Remove : Result::Keep; }
};
}

/// Removes players from a match who have been idle for too long, even if they die and respawn meanwhile. Players who
/// use a menu or read the results aren't idle. The host can't leave his own match.
static void LeaveMatchWhenAway(PlayerController &controller, const ActorClient &character)
{
    constexpr f32 kLongest = 180, kWarned = 30; // seconds
    const bool isAway = IsAdversarialGame() && !IsHost() && !IsLevelComplete() && HasNoActivityInput(controller) &&
                        !IsAnyDeviceInputActive(true);
    const bool wasWarned = controller.mAwayTime > kLongest - kWarned;
    controller.mAwayTime = isAway ? controller.mAwayTime + gFrameTimer.mFrameTime : 0;
    const bool isWarned = controller.mAwayTime > kLongest - kWarned;
    GetHUDPrompts().OfferAction(
        {.mId = PromptId::Away, .mTextCategory = HashName(Names::kMenuTexts), .mTextKey = AwayBox::kText}, isWarned);
    const bool isPromptHidden = GetFocusedPage() && !IsMenuPageOpen(kChatEntryPage);
    if (isWarned && !wasWarned && isPromptHidden)
    {
        ShowMessageBox(*new AwayBox, true);
    }
    if (controller.mAwayTime < kLongest)
    {
        return;
    }
    controller.mAwayTime = 0;
    if (EntityMessage *message = CreateEntityMessage(MessageId::LeaveIdlePlayer))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = character.GetPlayerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

static void UpdateIdleTime(const PlayerController &controller, ActorClient &character)
{
    if (!character.IsAlive() || character.IsDowned() || !HasNoActivityInput(controller))
    {
        character.mIdleTime = 0;
    }
    else if (character.mIdleTime >= 0)
    {
        character.mIdleTime += gFrameTimer.mFrameTime;
    }
}

static constexpr NameHash kStandTrigger = 0x6E371176;
static constexpr NameHash kProneTrigger = 0x6E0C16C4;

static void ToggleCrouch(ActorClient &character)
{
    if (character.HasStance())
    {
        character.mPostureRequest = Posture::Stand; // he leaves cover first
        return;
    }
    const bool standsUp = character.IsCrouched();
    FireActionTriggers(standsUp ? kStandTrigger : PlayerDeed::kCrouches);
    character.SetCharacterPosture(standsUp ? Posture::Stand : Posture::Crouch, false);
}

static void ToggleProne(ActorClient &character)
{
    if (character.IsProne())
    {
        FireActionTriggers(kStandTrigger);
        character.SetCharacterPosture(Posture::Stand, false);
        return;
    }
    FireActionTriggers(kProneTrigger);
    if (character.HasStance())
    {
        character.mPostureRequest = Posture::Prone;
    }
    else
    {
        character.SetCharacterPosture(Posture::Prone, false);
    }
}

void UpdateStanceToggles(PlayerController &controller, ActorClient &character)
{
    if (character.mFlags.mIsScripted || character.mCarriesBody || character.IsDowned() ||
        controller.mHasCancelledItem || !character.IsCurrentMoveInterruptible())
    {
        return;
    }
    if (controller.IsPressed(PlayerAction::Crouch) && CanToggleCrouch(character))
    {
        ToggleCrouch(character);
    }
    const bool isProneDown = controller.IsPressed(PlayerAction::Prone);
    if (isProneDown && !controller.mIsProneLatched && CanToggleProne(character))
    {
        ToggleProne(character);
    }
    controller.mIsProneLatched = isProneDown;
}

/// Hides him behind cover while he watches his bullet: in a match the others go on.
static void HideFromOthers(PlayerController &controller, ActorClient *character)
{
    CharacterLocomotion *loco = character ? character->GetLocomotion() : nullptr;
    if (!IsAdversarialGame() || !loco || !character->IsAlive() || !character->IsInCoverStance())
    {
        return;
    }
    LowerSight(controller);
    loco->CacheLocomotionState();
    UpdateCoverMovement(*loco, {}, {});
}

/// Returns false during cutscenes and bullet cameras: he can't chat then either.
static bool ControlCharacter(PlayerObject &player, ActorClient *character)
{
    constexpr NameHash kMarkersTrigger = 0xA0F8C73D;
    PlayerController &controller = player.mController;
    if (IsInCutscene() && gFrameTimer.mScaledFrameTime > 0)
    {
        LowerSight(controller);
        SetPlayerControlMode(controller, ViewMode::Normal); // he breathes out, too
        controller.StopPlayerMovement();
        return false;
    }
    if (controller.mIsSpecialMapActive)
    {
        return true;
    }
    if (IsBulletCamActive())
    {
        HideFromOthers(controller, character);
        return false;
    }
    if (controller.IsPressed(PlayerAction::ShowMarkers))
    {
        PulseHudMarkers();
        FireActionTriggers(kMarkersTrigger);
    }
    if (!character || !character->IsAlive())
    {
        LowerSight(controller); // or it would be up again when he respawns
        SetPlayerControlMode(controller, ViewMode::Normal);
        return true;
    }
    UpdatePlayerLook(controller, *character);
    UpdatePlayerMovement(controller, *character);
    UpdateStanceToggles(controller, *character);
    UpdateViewMode(controller, *character);
    player.mTagging.UpdateTagging(controller, *character);
    UpdateWeaponSelection(controller, *character);
    UpdateItemSelection(controller, *character);
    UpdatePlayerInteraction(controller, *character);
    UpdateTriggerUse(controller, *character);
    return true;
}

/// Shows the scoreboard while its key is held, and opens the chat with everyone or with his team.
static void UpdateMatchPages(const PlayerController &controller, bool mayChat)
{
    if (IsAdversarialGame())
    {
        const bool isWanted = controller.IsHeld(PlayerAction::Scoreboard) && !IsLevelComplete();
        isWanted ? OpenMenuPage(kScoreboardPage, false) : CloseMenuPage(kScoreboardPage, true);
    }
    const bool isForTeam = controller.IsPressed(PlayerAction::TeamChat) && IsTeamGameType(gGameSettings.mMode);
    if (mayChat && IsMultiplayerGame() && (isForTeam || controller.IsPressed(PlayerAction::Chat)))
    {
        gUsesTeamChat = isForTeam;
        ShowChatBox(true);
        OpenMenuPage(kChatEntryPage);
    }
}

void RunPlayerSteps()
{
    if (PlayerObject *player = GetLocalPlayer())
    {
        player->Update();
    }
    PlayerObject *player = FindActingPlayer();
    if (!player)
    {
        return;
    }
    PlayerController &controller = player->mController;
    ActorClient *character = controller.FindCharacter();
    controller.mHasFiredOutOfCover = false;
    controller.mIsInteractionOffered = false;
    if (character)
    {
        UpdateIdleTime(controller, *character);
        LeaveMatchWhenAway(controller, *character);
    }
    // A match goes on behind the pause menu.
    const bool mayChat = (!IsPauseMenuShown() || IsAdversarialGame()) && ControlCharacter(*player, character);
    if (controller.IsPressed(PlayerAction::Pause))
    {
        RequestPauseMenu();
    }
    UpdateMatchPages(controller, mayChat);
    if (controller.mInputBlockTimer > 0)
    {
        controller.mInputBlockTimer -= gFrameTimer.mScaledFrameTime;
    }
}
}
