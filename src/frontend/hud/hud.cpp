#include "frontend/hud/hud.h"

#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "frontend/hud/awareness_ring.h"
#include "frontend/hud/death.h"
#include "frontend/hud/hud_effects.h"
#include "frontend/hud/hud_names.h"
#include "frontend/hud/hud_pages.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/map_view.h"
#include "frontend/hud/match_clocks.h"
#include "frontend/hud/match_notices.h"
#include "frontend/hud/noise_meter.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/objective_panel.h"
#include "frontend/hud/player_hud.h"
#include "frontend/hud/prompts.h"
#include "frontend/hud/shot_scores.h"
#include "frontend/hud/supplies.h"
#include "frontend/hud/team_mates.h"
#include "frontend/hud/waves.h"
#include "frontend/hud/weapon_wheel.h"
#include "frontend/match/kill_notes.h"
#include "frontend/match/match_end.h"
#include "frontend/match/mode_notices.h"
#include "frontend/match/scoreboard.h"
#include "frontend/screens/achievement_page.h"
#include "frontend/screens/career_statistics.h"
#include "frontend/screens/level_pages.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/exertion_meter.h"
#include "game/characters/game_statistics.h"
#include "game/characters/kill_report.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/player_object.h"
#include "game/moves/player/player_step.h"
#include "game/triggers/interaction_trigger.h"
#include "gui/gui.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/screen_fade.h"
#include "render/draw2d/batch2d.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <memory>

namespace Kovra
{
static std::unique_ptr<PlayerHUD> sHUD;
static bool sIsHiddenForCutscene;
static f32 sPartNewsTime; // seconds left to show that the player took or delivered a part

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

void PulseHudMarkers()
{
    if (sHUD)
    {
        gHUD.mHasAskedWhatToDo = true;
        GetObjectivePanel().ShowAll();
        ShowHUDTemporarily();
        ShowAllSupplies();
        PulsePlaceSigns();
    }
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
        ClearAwarenessRing();
        ResetWeaponWheel();
        ResetSupplies();
        UpdateMap(false);
        ShowHUD(false);
        sIsHiddenForCutscene = false; // the next HUD must be hidden, too
        sPartNewsTime = 0;
        ClearHUDEffects();
    }
}

void ResetHUD()
{
    DestroyPlayerHUD();
    GetHUDPrompts().ClearHUDPrompts();
    EndShownReward();
    GetObjectivePanel().Clear();
    SaveProfile();
    ResetNoiseMeter();
    ResetDeath();
    ResetWaves();
    ResetTeamMates();
    ResetMatchNotices();
    ResetKillNotes();
    ResetModeNotices();
    ResetTeamNotices();
}

static void ShowHit(const ActorClient &victim, const DamageRecord &record)
{
    if (!sHUD || sHUD->GetOwnerId() != victim.GetId())
    {
        return;
    }
    constexpr f32 kAssumedDistance = 10; // metres back along the bullet's path, if the attacker is gone
    const ActorClient *attacker = FindActorClient(record.mInstigator);
    sHUD->AddHitIndicator(record.mInstigator,
                          attacker ? attacker->GetPosition() : record.mPosition - record.mDirection * kAssumedDistance);
    constexpr f32 kJoltTime = 0.35f;
    FlashScreenEffect(HashName(kHitPicture), kJoltTime);
}

static void ShowNearMiss(const ActorClient &character)
{
    if (sHUD && sHUD->GetOwnerId() == character.GetId())
    {
        sHUD->TriggerNearMiss();
    }
}

/// Hides the HUD during cutscenes and shows it again afterwards.
static void HideForCutscene()
{
    const bool isPlaying = IsInCutscene();
    if (isPlaying != sIsHiddenForCutscene && (gHUD.mIsEnabled || sIsHiddenForCutscene))
    {
        sIsHiddenForCutscene = isPlaying;
        ShowHUD(!isPlaying);
    }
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

/// Opens the page of the scope or binoculars once the camera has reached the eye.
static void RequestView(const ActorClient &character)
{
    const ThirdPersonCamera *camera = character.GetCharacterCamera();
    if (!camera || camera->mState != CameraState::Scope || camera->mIsInTransition || gIsFlyCameraOn || IsInCutscene())
    {
        return;
    }
    const ViewMode mode = sHUD->GetCharacter().mViewMode;
    if (mode == ViewMode::Scope || mode == ViewMode::Binoculars)
    {
        RequestHeldMenu(mode == ViewMode::Scope ? kPageScope : kPageBinoculars);
    }
}

/// Offers to hold the breath while looking through a scope.
static void OfferBreath(const ActorClient &character)
{
    const ThirdPersonCamera *camera = character.GetCharacterCamera();
    const ExertionMeter *meter = character.GetExertionMeter();
    const bool aims = meter && camera && camera->mState == CameraState::Scope &&
                      sHUD->GetCharacter().mViewMode == ViewMode::Scope &&
                      HasControl(character, PlayerAction::HoldBreath);
    const bool isHeld = aims && meter->IsHoldingBreath();
    const bool canHold = aims && !isHeld && meter->CanHoldBreath();
    GetHUDPrompts().OfferAction(PromptId::HoldBreath, canHold && !meter->CanFocus());
    GetHUDPrompts().OfferAction(PromptId::Concentrate, canHold && meter->CanFocus());
    GetHUDPrompts().OfferAction(PromptId::BreatheOut, isHeld && !meter->IsFocused());
    GetHUDPrompts().OfferAction(PromptId::EndConcentration, isHeld && meter->IsFocused());
}

static void OfferMoves(const ActorClient &character)
{
    OfferBreath(character);
    const CharacterLocomotion *loco = character.GetLocomotion();
    const LocomotionAction action = loco ? loco->mPromptCandidate : LocomotionAction::Other;
    const bool isHidden = character.HasStance(true) && !character.IsInCoverStance() && !character.IsInMove();
    const LocomotionAction wayOver = loco && isHidden ? loco->mWayOverCover : action;
    const bool canMove = HasControl(character, PlayerAction::ContextMove);
    const bool climbs = wayOver == LocomotionAction::Mantle || wayOver == LocomotionAction::ClimbUp ||
                        wayOver == LocomotionAction::ClimbHigh;
    GetHUDPrompts().OfferAction(PromptId::Vault, wayOver == LocomotionAction::Vault && canMove);
    GetHUDPrompts().OfferAction(PromptId::Climb, climbs && canMove);
    GetHUDPrompts().OfferAction(PromptId::Cover,
                                action == LocomotionAction::EnterCover && HasControl(character, PlayerAction::Cover));
    GetHUDPrompts().OfferAction(PromptId::Emerge,
                                isHidden && action == LocomotionAction::CoverEmerge &&
                                    HasControl(character, PlayerAction::Aim));
    GetHUDPrompts().OfferAction(PromptId::LeaveCover, isHidden && HasControl(character, PlayerAction::Cover));
    GetHUDPrompts().OfferAction(PromptId::CancelItem,
                                CanPutItemBack(character) && HasControl(character, PlayerAction::CancelItem));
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
    const bool canUse = HasControl(character, PlayerAction::ContextUse);
    for (const Row &row : kUses)
    {
        const bool isPossible = canUse && loco && loco->mUseCandidate == row.mAction && !character.IsInMove();
        GetHUDPrompts().OfferAction(row.mPrompt, isPossible);
    }
    GetHUDPrompts().OfferAction(
        PromptId::Revive, character.mReviveCandidate != kNoEntity && HasControl(character, PlayerAction::Interact));
}

/// Shows for some seconds that the player has taken a part or delivered it.
static void ShowPart(bool isCarried, f32 time)
{
    constexpr f32 kShownTime = 4; // seconds
    sPartNewsTime = isCarried != gHUD.mCarriesPart ? kShownTime : std::max(sPartNewsTime - time, 0.0f);
    gHUD.mCarriesPart = isCarried;
    gHUD.mShowsPartCollected = sPartNewsTime > 0;
}

/// Shows what the player can use where he stands, and how far he has got with it.
static void OfferTrigger(const ActorClient &character, f32 time)
{
    const TriggerOffer &offer = GetTriggerOffer();
    const bool canUse = HasControl(character, offer.mIsSearched ? PlayerAction::Search : PlayerAction::Interact);
    GetHUDPrompts().OfferAction({.mId = PromptId::UseTrigger, .mText = offer.mPrompt}, canUse && offer.mPrompt);
    gHUD.mShowsSearch = offer.mIsSearching;
    gHUD.mSearchProgress = offer.mProgress;
    ShowPart(character.mFlags.mCarriesPart, time);
    gHUD.mShowsPartWarning = offer.mHasHandsFull;
}

/// Shows the player's own revival while he is down, else that of the friend he is reviving.
static void ShowRevival(const ActorClient &character)
{
    gHUD.mShowsDownTime = character.IsAlive() && character.IsDowned();
    gHUD.mDownTime = std::max(character.mDownTimeLeft, 0.0f);
    const ActorClient *lying = gHUD.mShowsDownTime     ? &character
                               : character.mIsReviving ? FindActorClient(character.mReviveCandidate)
                                                       : nullptr;
    gHUD.mShowsRevival = character.IsAlive() && lying && lying->mReviver != kNoEntity && lying->mReviveDuration > 0;
    gHUD.mRevival =
        gHUD.mShowsRevival ? ClampToUnit(1 - std::max(lying->mReviveTimeLeft, 0.0f) / lying->mReviveDuration) : 0;
}

/// Shows the map while the player holds the key.
static void ShowObjectives(const ActorClient &character, const HUDFrame &frame)
{
    constexpr f32 kMapDelay = 0.25f; // seconds
    static f32 sHeldTime;
    if (IsAdversarialGame())
    {
        return; // in matches the same key shows the scoreboard
    }
    const PlayerController *controls = frame.mIsPlaying ? character.GetPlayerController() : nullptr;
    const bool isHeld = controls && controls->IsHeld(PlayerAction::Objectives) && character.IsAlive();
    sHeldTime = isHeld ? sHeldTime + frame.mTime : 0;
    UpdateMap(sHeldTime >= kMapDelay);
    if (controls && GetMapView())
    {
        const i32 inwards =
            controls->IsPressed(PlayerAction::PreviousWeaponWheel) - controls->IsPressed(PlayerAction::NextWeaponWheel);
        if (inwards != 0)
        {
            ZoomMapAt(character.GetPosition(), static_cast<f32>(inwards));
        }
    }
    if (frame.mIsPlaying)
    {
        GetObjectivePanel().Update(frame.mTime);
    }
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
        UpdateDeath(nullptr); // the character may be removed before the picture has faded
        SilenceTeamMates();
        return;
    }
    if (!sHUD)
    {
        sHUD = std::make_unique<PlayerHUD>(character->GetId());
        ResetShotScoreState(); // by now the level has its statistics
        character->mHud = sHUD.get();
        ShowHUD(true);
    }
    HideForCutscene();
    const bool wasAiming = gHUD.mIsAiming;
    const HUDFrame frame = DescribeFrame();
    sHUD->UpdatePlayerHUD(DescribeCharacter(*character), frame);
    UpdateHealthEffects(sHUD->GetCharacter(), frame.mTime);
    if (gHUD.mIsAiming && !wasAiming)
    {
        ShowHUDTemporarily();
    }
    if (frame.mIsPlaying && character->IsAlive())
    {
        NotePlay(character->GetPosition(), frame.mTime);
    }
    if (frame.mIsPlaying)
    {
        UpdateCareer(); // also for dead players: the death counts whatever comes next
    }
    const bool isSeen = !IsBulletCamActive() && !IsInCutscene() && !IsScreenFadeActive();
    if (frame.mIsPlaying && isSeen)
    {
        ShowAchievementNotices();
    }
    UpdateWaves(*character, frame.mTime);
    UpdateMatchNotices(frame.mTime);
    UpdateTeamMates(*character, gFrameTimer.mFrameTime);
    UpdateNoiseMeter(*character, frame.mTime);
    UpdateWeaponWheel(*character, frame.mTime);
    UpdateSupplies(*character);
    UpdateShotScores(frame.mTime, gFrameTimer.mFrameTime, isSeen);
    OfferMoves(*character);
    OfferTrigger(*character, frame.mTime);
    ShowRevival(*character);
    ShowObjectives(*character, frame);
    RequestView(*character);
    ProcessInGameMenuRequests();
    UpdateDeath(character);
}

void StartHUD()
{
    RegisterHUDVariables();
    RegisterNoiseVariables();
    RegisterHUDFunctions();
    RegisterDeathNames();
    RegisterWeaponWheel();
    RegisterSupplies();
    RegisterShotScores();
    RegisterWaves();
    RegisterMatchNotices();
    RegisterMatchClocks();
    RegisterMatchNames();
    RegisterTeamMates();
    StartObjectivePanel();
    StartMap();
    StartHUDEffects();
    StartAwarenessRing();
    gCharacterHooks.mShowHit = ShowHit;
    gCharacterHooks.mShowNearMiss = ShowNearMiss;
    gShowKill = ShowKill;
}
}
