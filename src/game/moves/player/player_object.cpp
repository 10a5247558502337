#include "game/moves/player/player_object.h"

#include "core/input/devices.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/match_clocks.h"
#include "frontend/hud/prompts.h"
#include "frontend/hud/waves.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/moves/player/player_checkpoint.h"
#include "gui/core/open_pages.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "render/core/view.h"
#include "saves/profile/player_profile.h"

#include <cmath>
#include <new>

namespace Kovra
{
RespawnDisplay gRespawnDisplay;

static PlayerObject *sLocalPlayer;

PlayerObject::PlayerObject()
    : PlayerObjectBase(kClass, kNoEntity, true), mCamera(kNoEntity), mController(GetId()), mTagging(GetId())
{
    ResetPlayerObject();
}

PlayerObject::~PlayerObject()
{
    mTagging.ResetTagging();
    for (ActorClient *character : GetActorClients())
    {
        if (character->mPlayerController == &mController)
        {
            character->mPlayerController = nullptr;
        }
    }
    if (sLocalPlayer == this)
    {
        sLocalPlayer = nullptr;
    }
}

void PlayerObject::SetControlledEntity(EntityId character)
{
    if (character == mControlledEntity)
    {
        return;
    }
    mBulletCam.StopBulletCam(false);
    mControlledEntity = character;
    mCamera = PlayerCamera(character);
    if (character == kNoEntity) // a level without view points keeps the last view
    {
        mCamera.mPosition = GetCurrentView().mPosition;
        mCamera.mOrientation = GetCurrentView().mOrientation;
    }
    mController.mControlledEntity = character;
    mController.LoadControllerTuning();
    mIsActive = character != kNoEntity;
}

void PlayerObject::ResetPlayerObject()
{
    mIsActive = false;
    mBulletCam.StopBulletCam(false);
    mBulletCamFrequency = {};
    mController.ResetPlayerController();
    mControlledEntity = mController.mControlledEntity = kNoEntity;
    mController.LoadControllerTuning();
    mTagging.LoadTaggingTuning();
    mTagging.ResetTagging();
    mAwareness = {};
    mHasAskedForRespawn = false;
    mRespawnCountdown = 0;
    gRespawnDisplay = {};
    mPausedTime = 0;
}

/// Returns whether the character has handled it, or `otherwise` if there is no character.
static bool ForwardToCharacter(EntityId id, const EntityMessage &message, bool otherwise)
{
    ActorClient *character = FindActorClient(id);
    return character ? character->HandleMessage(message) : otherwise;
}

/// Shows the player a hint from the level. It stays until the level hides it, unless it is timed.
static void ShowPrompt(const PromptPayload &payload)
{
    GetHUDPrompts().AddPrompt({.mId = static_cast<PromptId>(payload.mSlot),
                               .mList = HUDPrompt::List::Tutorial,
                               .mHasPriority = payload.mHasPriority != 0,
                               .mTextCategory = payload.mTextCategory,
                               .mTextKey = payload.mText,
                               .mTimeLeft = payload.mIsTimed != 0 ? 0.0f : -1.0f});
}

bool PlayerObject::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ShowPrompt:
        if (const auto *prompt = message.GetPayload<PromptPayload>(); prompt && gPlayerProfile.mOptions.mHasTutorials)
        {
            ShowPrompt(*prompt);
        }
        return true;
    case MessageId::HidePrompt:
        if (const auto *slot = message.GetPayload<WordPayload>())
        {
            GetHUDPrompts().FinishPrompt(static_cast<PromptId>(slot->mValue));
        }
        return true;
    case MessageId::WaveStarts:
        StartWaveHud(message);
        return true;
    case MessageId::WaveEnds:
        mTagging.ResetTagging();
        EndWaveHud();
        return true;
    case MessageId::ForwardToCharacter:
        return ForwardToCharacter(mControlledEntity, message, false);
    case MessageId::ForwardToPlayerCharacter:
        return ForwardToCharacter(mControlledEntity, message, true);
    case MessageId::PlayerCharacterReady:
        mIsActive = true;
        return true;
    case MessageId::Tag:
        if (const auto *tag = message.GetPayload<TagPayload>())
        {
            mTagging.HandleTagMessage(*tag, mControlledEntity);
        }
        return true;
    case MessageId::EndLevel:
        RequestLevelState(LevelState::End);
        return true;
    default:
        return PlayerObjectBase::HandleMessage(message);
    }
}

/// Returns the highest alertness of all enemies who know of a player.
static i32 FindHighestAwareness()
{
    i32 highest = 0;
    for (const ActorClient *character : GetActorClients())
    {
        bool knows = false;
        for (const bool knowsOne : character->mFlags.mIsAwareOfPlayer)
        {
            knows |= knowsOne;
        }
        if (knows && character->IsAlive() && !character->IsDowned())
        {
            const i32 level = static_cast<i32>(character->GetAlertness());
            highest = level > highest ? level : highest;
        }
    }
    return highest;
}

bool PlayerObject::RequestRespawn(bool onlyIfAllowed)
{
    const PlayerInfoClient *info = GetPlayerInfoClients().FindClassInstance(GetId());
    const bool isAllowed =
        info && (info->mState.mFlags & PlayerInfoState::MayRespawn) && mRespawnCountdown <= 0 && !mHasAskedForRespawn;
    if (onlyIfAllowed && !isAllowed)
    {
        return mHasAskedForRespawn;
    }
    struct Payload
    {
        u8 mAsks = 1;
        u8 mOption = 0;
    };
    if (EntityMessage *message = CreateEntityMessage(MessageId::RequestRespawn, Payload(), GetClassId()))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = GetId();
        message->mReliable = true;
        PostEntityMessage(message);
        mHasAskedForRespawn = true;
        gRespawnDisplay.mShowsMessage = false;
    }
    return mHasAskedForRespawn;
}

/// Returns true if he presses a key to respawn. Keys for menus and chat don't count, and those that end them only after
/// they have been released.
static bool HasPressedSomething(const PlayerController &controller)
{
    static bool sMeansOther = false;
    bool meansOther = GetFocusedPage() || IsPauseKeyPressed();
    for (const PlayerAction action : {PlayerAction::Pause, PlayerAction::Chat, PlayerAction::TeamChat})
    {
        meansOther = meansOther || controller.IsPressed(action);
    }
    const bool isHeld = IsAnyDeviceInputActive(false);
    sMeansOther = isHeld && (sMeansOther || meansOther);
    return isHeld && !sMeansOther;
}

/// In multiplayer games he respawns after a delay: automatically, or when he presses a key, as the rules say.
void PlayerObject::UpdateRespawn()
{
    constexpr f32 kAskAgain = -1; // seconds
    const f32 delay = static_cast<f32>(gGameSettings.mOptions.mRespawnTime);
    const ActorClient *character = FindActorClient(mControlledEntity);
    if ((character && character->IsAlive() && character->IsActive()) || !IsMultiplayerGame() || IsLevelComplete())
    {
        mHasAskedForRespawn = false;
        mRespawnCountdown = IsMultiplayerGame() ? delay : 0;
        gRespawnDisplay.mShowsTimer = gRespawnDisplay.mShowsMessage = false;
        return;
    }
    const PlayerInfoClient *info = GetPlayerInfoClients().FindClassInstance(GetId());
    if (!info || !(info->mState.mFlags & PlayerInfoState::MayRespawn))
    {
        return;
    }
    mRespawnCountdown -= gFrameTimer.mFrameTime;
    const bool comesByHimself = gGameSettings.mOptions.mForcesRespawn;
    const bool wantsBack = comesByHimself || HasPressedSomething(mController);
    if (mHasAskedForRespawn ? mRespawnCountdown <= kAskAgain : mRespawnCountdown <= 0)
    {
        mRespawnCountdown = 0;
        if (mHasAskedForRespawn || wantsBack)
        {
            RequestRespawn(false);
        }
    }
    gRespawnDisplay.mShowsMessage = mRespawnCountdown <= 0 && !mHasAskedForRespawn && !comesByHimself;
    constexpr f32 kLeastDelay = 4, kShownAfter = 2; // seconds: he first sees his killer
    gRespawnDisplay.mSeconds = static_cast<i32>(std::ceil(std::fmax(mRespawnCountdown, 0)));
    gRespawnDisplay.mShowsTimer =
        delay > kLeastDelay && delay - mRespawnCountdown >= kShownAfter && gRespawnDisplay.mSeconds != 0;
}

/// Between two turns of attack and defend, all players wait for their new starts.
static void ShowTurnPause()
{
    if (gMatchClocks.mTurnPause > 0 && !IsLevelComplete())
    {
        gRespawnDisplay = {.mShowsTimer = true, .mSeconds = static_cast<i32>(std::ceil(gMatchClocks.mTurnPause))};
    }
}

void PlayerObject::Update()
{
    if (!mIsActive)
    {
        return;
    }
    UpdateRespawn();
    ShowTurnPause();
    mTagging.UpdateMarkers(FindActorClient(mControlledEntity));
    mBulletCamFrequency.Update(gFrameTimer.mScaledFrameTime);
    mAwareness.mLevel = FindHighestAwareness();
    const bool isPaused = gGameSettings.mIsCampaign ? gFrameTimer.mTimeScale <= 0 : IsPauseMenuShown();
    if (isPaused)
    {
        mPausedTime += gFrameTimer.mFrameTime;
    }
}

PlayerObject *GetLocalPlayer()
{
    return sLocalPlayer;
}

void CreateLocalPlayer()
{
    DestroyLocalPlayer();
    sLocalPlayer = new (std::nothrow) PlayerObject;
    if (sLocalPlayer)
    {
        TakeRestoredControls(sLocalPlayer->mController);
    }
}

void DestroyLocalPlayer()
{
    delete sLocalPlayer;
    sLocalPlayer = nullptr;
}

EntityId GetLocalPlayerEntityId()
{
    return sLocalPlayer ? sLocalPlayer->GetId() : kNoEntity;
}

void GetOtherPlayerIds(EntityId (&outIds)[3])
{
    outIds[0] = outIds[1] = outIds[2] = kNoEntity;
    u32 count = 0;
    for (const PlayerInfoClient *info : GetPlayerInfoClients())
    {
        if (info->GetId() != GetLocalPlayerEntityId() && count < 3)
        {
            outIds[count++] = info->GetId();
        }
    }
}

bool IsBulletCamActive()
{
    return sLocalPlayer && sLocalPlayer->mBulletCam.IsActive();
}
}
