#include "frontend/hud/hud.h"

#include "core/time/frame_timer.h"
#include "frontend/hud/death.h"
#include "frontend/hud/hud_names.h"
#include "frontend/hud/hud_pages.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/player_hud.h"
#include "frontend/hud/prompts.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "gui/gui.h"
#include "render/draw2d/batch2d.h"
#include "world/flow/level_pages.h"
#include "world/flow/level_states.h"
#include "world/flow/screen_fade.h"

#include <memory>

namespace Kovra
{
static std::unique_ptr<PlayerHUD> sHUD;

PlayerHUD *GetPlayerHUD()
{
    return sHUD.get();
}

void ShowHUDTemporarily()
{
    if (sHUD)
    {
        gHUD.mShowsWeapon = true;
        sHUD->RestartWeaponTimer();
    }
}

bool IsHUDShowing()
{
    return sHUD && sHUD->GetShownTime() > 0;
}

static void DestroyPlayerHUD()
{
    if (sHUD)
    {
        if (ActorClient *owner = FindActorClient(sHUD->GetOwnerId()))
        {
            owner->mHud = nullptr;
        }
        sHUD.reset();
        ShowHUD(false);
    }
}

void ResetHUD()
{
    DestroyPlayerHUD();
    ResetDeath();
}

static void ShowHit(const ActorClient &victim, const DamageRecord &record)
{
    if (!sHUD || sHUD->GetOwnerId() != victim.GetId())
    {
        return;
    }
    constexpr f32 kAssumedDistance = 10; // of an attacker who is gone: the way that the bullet came
    const ActorClient *attacker = FindActorClient(record.mInstigator);
    sHUD->AddHitIndicator(record.mInstigator,
                          attacker ? attacker->GetPosition() : record.mPosition - record.mDirection * kAssumedDistance);
}

static HUDFrame DescribeFrame()
{
    HUDFrame frame;
    frame.mTime = gFrameTimer.mScaledFrameTime;
    frame.mGameTime = gFrameTimer.mScaledTime;
    frame.mIsPlaying = GetLevelState() == LevelState::Play && !IsScreenFadeActive();
    frame.mIsPageOpen[0] = IsMenuPageListedOpen(GetLevelPage(kPageScope));
    frame.mIsPageOpen[1] = IsMenuPageListedOpen(GetLevelPage(kPageBinoculars));
    const PictureSize picture = GetPictureSize();
    frame.mAspect = picture.mHeight > 0 ? picture.mWidth / picture.mHeight : frame.mAspect;
    return frame;
}

/// Once the camera is at the eye.
static void RequestView(const ActorClient &character)
{
    const ThirdPersonCamera *camera = character.GetCharacterCamera();
    if (!camera || camera->mState != CameraState::Scope || camera->mIsInTransition || gIsFlyCameraOn)
    {
        return;
    }
    const ViewMode mode = sHUD->GetCharacter().mViewMode;
    if (mode == ViewMode::Scope || mode == ViewMode::Binoculars)
    {
        RequestHeldMenu(mode == ViewMode::Scope ? kPageScope : kPageBinoculars);
    }
}

static void OfferMoves(const ActorClient &character)
{
    const CharacterLocomotion *loco = character.GetLocomotion();
    const LocomotionAction action = loco ? loco->mPromptCandidate : LocomotionAction::Other;
    GetHUDPrompts().OfferAction(PromptId::Vault, action == LocomotionAction::Vault);
    GetHUDPrompts().OfferAction(PromptId::Climb,
                                action != LocomotionAction::Vault && action != LocomotionAction::Other);
    struct Row
    {
        LocomotionAction mAction;
        PromptId mPrompt;
    };
    constexpr Row kUses[] = {{LocomotionAction::StealthKill, PromptId::KillSilently},
                             {LocomotionAction::SearchCorpse, PromptId::SearchBody},
                             {LocomotionAction::GrabBody, PromptId::CarryBody},
                             {LocomotionAction::DropBody, PromptId::DropBody},
                             {LocomotionAction::Mount, PromptId::ManGun},
                             {LocomotionAction::Dismount, PromptId::LeaveGun}};
    for (const Row &row : kUses)
    {
        const bool isPossible = loco && loco->mUseCandidate == row.mAction && !character.IsInMove();
        GetHUDPrompts().OfferAction(row.mPrompt, isPossible);
    }
    GetHUDPrompts().OfferAction(PromptId::Revive, character.mReviveCandidate != kNoEntity);
}

void UpdateHUD()
{
    ActorClient *character = FindLocalPlayerActor();
    if (sHUD && (!character || character->GetId() != sHUD->GetOwnerId()))
    {
        DestroyPlayerHUD();
    }
    if (!character)
    {
        return;
    }
    if (!sHUD)
    {
        sHUD = std::make_unique<PlayerHUD>(character->GetId());
        character->mHud = sHUD.get();
        ShowHUD(true);
    }
    const bool wasAiming = gHUD.mIsAiming;
    sHUD->UpdatePlayerHUD(DescribeCharacter(*character), DescribeFrame());
    if (gHUD.mIsAiming && !wasAiming)
    {
        ShowHUDTemporarily();
    }
    OfferMoves(*character);
    RequestView(*character);
    ProcessInGameMenuRequests(character->IsAlive());
    UpdateDeath(*character);
}

void StartHUD()
{
    RegisterHUDVariables();
    RegisterHUDFunctions();
    RegisterDeathNames();
    gCharacterHooks.mShowHit = ShowHit;
}
}
