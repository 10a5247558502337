// The console names that the HUD's pages bind to.

#include "frontend/hud/hud_names.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "frontend/hud/awareness_meter.h"
#include "frontend/hud/hud_drawing.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/player_hud.h"
#include "frontend/hud/prompts.h"
#include "frontend/hud/scope.h"
#include "frontend/hud/tag_markers.h"
#include "game/moves/player/player_console.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/item_types.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
HUDState gHUD;

static constexpr f32 kLargest = 2147483647;

namespace
{
/// A console variable of one of three types.
struct VariableRow
{
    constexpr VariableRow(const char16_t *name, bool *value) : mName(name), mBool(value) {}
    constexpr VariableRow(const char16_t *name, i32 *value, f32 least, f32 largest)
        : mName(name), mInt(value), mLeast(least), mLargest(largest)
    {
    }
    constexpr VariableRow(const char16_t *name, f32 *value, f32 least, f32 largest)
        : mName(name), mFloat(value), mLeast(least), mLargest(largest)
    {
    }

    const char16_t *mName;
    bool *mBool = nullptr;
    i32 *mInt = nullptr;
    f32 *mFloat = nullptr;
    f32 mLeast = 0, mLargest = 0;
};
}

// clang-format off
static constexpr VariableRow kVariables[] = {
    {u"Player.InScope", &gHUD.mIsInScope},
    {u"Player.LookingThroughBins", &gHUD.mUsesBinoculars},
    {u"Dravik2.HUD.ShowNoStanceChangeIcon", &gHUD.mShowsStanceRefusal},
    {u"Dravik2.HUD.ShowExplosiveTimer", &gHUD.mShowsExplosiveTimer},
    {u"Dravik2.HUD.CanNotCrouch", &gHUD.mCannotCrouch},
    {u"Dravik2.HUD.CanNotProne", &gHUD.mCannotLieDown},
    {u"Dravik2.HUD.CanNotStand", &gHUD.mCannotStand},
    {u"Dravik2.HUD.PlayerIsCrouch", &gHUD.mIsCrouched},
    {u"Dravik2.HUD.PlayerIsProne", &gHUD.mIsProne},
    {u"Dravik2.HUD.PlayerIsStanding", &gHUD.mIsStanding},
    {u"Dravik2.HUD.Enable", &gHUD.mIsEnabled},
    {u"Dravik2.HUD.ReticuleOnlyInADS", &gHUD.mIsReticuleOnlyForAiming},
    {u"Dravik2.HUD.IsAiming", &gHUD.mIsAiming},
    {u"Dravik2.HUD.ShowAimReticule", &gHUD.mShowsReticule},
    {u"Dravik2.HUD.FadeReticuleOnWeaponUse", &gHUD.mFadesReticule},
    {u"Dravik2.HUD.ReticuleScalarY", &gHUD.mReticuleY, 0, 1},
    {u"Dravik2.HUD.ReticuleScalarX", &gHUD.mReticuleX, 0, 1},
    {u"Dravik2.HUD.ShowGrenadeIndicator", &gHUD.mFuseSeconds, 0, 4},
    {u"Dravik2.HUD.HeartBeat", &gHUD.mHasHeartBeat},
    {u"DV2.HUD.EmptyLungPossible", &gHUD.mCanHoldBreath},
    {u"DV2.HUD.HeartBeatOn", &gHUD.mIsHeartShown},
    {u"Player.ShowHeartRate", &gHUD.mShowsHeartRate},
    {u"DV2.HUD.TargetAssistPossible", &gHUD.mCanAssist},
    {u"DV2.HUD.FocusTimePossible", &gHUD.mCanFocus},
    {u"DV2.HUD.EmptyLungActive", &gHUD.mHoldsBreath},
    {u"DV2.HUD.FocusModeActive", &gHUD.mIsFocused},
    {u"DV2.HUD.EmptyLungSaturateAtDuration", &gHUD.mLongestBreath, 0, 100},
    {u"DV2.HUD.EmptyLungDurationParametric", &gHUD.mBreathUsed, 0, 1},
    {u"DV2.HUD.HeartRateAnimTimer", &gHUD.mHeartPhase, 0, 1},
    {u"DV2.HUD.HeartRateScale", &gHUD.mHeartRateScale, 0, 1},
    {u"DV2.HUD.BPMRateOfChange", &gHUD.mHeartRateChange, 0, 1},
    {u"DV2.HUD.IsPlayerHitScope", &gHUD.mIsHitInScope},
    {u"DV2.HUD.IsPlayerHit", &gHUD.mIsHit},
    {u"DV2.HUD.NearMissIndicatorActive", &gHUD.mIsNearMiss},
    {u"DV2.HUD.DisplayFSFXForHealth", &gHUD.mShowsLowHealth},
    {u"DV2.HUD.IsHealthRecharging", &gHUD.mIsHealing},
    {u"DV2.HUD.PlayerDirection", &gHUD.mDirection, -kPi, kPi},
    {u"DV2.HUD.WindStrength", &gHUD.mWindStrength, 0, 1},
    {u"DV2.HUD.WindDirection", &gHUD.mWindSide, -kPi, kPi},
    {u"DV2.HUD.RemainingHealth", &gHUD.mHealth, 0, 1},
    {u"DV2.HUD.DamageSplatter", &gHUD.mSplatter, 0, 1},
    {u"DV2.HUD.FullHealthRechargeRate", &gHUD.mFullRecharge, 0, 1},
    {u"DV2.HUD.LowHealthRechargeRate", &gHUD.mLowRecharge, 0, 1},
    {u"DV2.HUD.DisplayWeaponsAndAmmo", &gHUD.mShowsWeapon},
    {u"DV2.HUD.DisplayPetalGraph", &gHUD.mShowsWheel},
    {u"DV2.HUD.NextItemPressedModifier", &gHUD.mIsNextItemPressed},
    {u"DV2.HUD.PreviousItemPressedModifier", &gHUD.mIsPreviousItemPressed},
    {u"DV2.HUD.RiflePressedModifier", &gHUD.mIsRiflePressed},
    {u"DV2.HUD.NextWeaponPressedModifier", &gHUD.mIsNextWeaponPressed},
    {u"DV2.HUD.LowAmmoVar", &gHUD.mIsLowOnAmmo},
    {u"DV2.HUD.AlwaysShowBulletDropMarker", &gHUD.mAlwaysShowsDrop},
    {u"DV2.HUD.ShowBulletDropMarker", &gHUD.mShowsDrop},
    {u"DV2.HUD.BulletDropMarkerObscured", &gHUD.mIsDropHidden},
    {u"DV2.HUD.RifleShotFired", &gHUD.mHasFiredRifle},
    {u"DV2.HUD.RifleZoomToggled", &gHUD.mHasToggledZoom},
    {u"DV2.HUD.AimingAidAlpha", &gHUD.mAimingAidAlpha, 0, 1},
    {u"DV2.HUD.DisplayAwarenessMeter", &gHUD.mShowsAwareness},
    {u"DV2.HUD.AwarenessRenderOverride", &gHUD.mForcesAwareness},
    {u"DV2.HUD.RotateAwarenessMeterWithCamera", &gHUD.mTurnsAwareness},
    {u"DV2.HUD.IconRenderOverride", &gHUD.mForcesIcons},
    {u"DV2.HUD.DisplayWindMeter", &gHUD.mShowsWind},
    {u"DV2.HUD.RemainingAmmoInClipVar", &gHUD.mClipRounds, 0, kLargest},
    {u"DV2.HUD.RemainingAmmoVar", &gHUD.mReserveRounds, 0, kLargest},
    {u"DV2.HUD.ScopeIndex", &gHUD.mScope, -1, kLargest},
    {u"DV2.HUD.RemainingItemCount", &gHUD.mItemCount, 0, 100},
    {u"DV2.HUD.DisplaySearchProgressBar", &gHUD.mShowsSearch},
    {u"DV2.HUD.SearchProgress", &gHUD.mSearchProgress, 0, 1},
    {u"DV2.HUD.DisplayBleedoutTimer", &gHUD.mShowsDownTime},
    {u"DV2.HUD.DisplayResusitationProgress", &gHUD.mShowsRevival},
    {u"DV2.HUD.ResuscitationProgress", &gHUD.mRevival, 0, 1},
    {u"DV2.HUD.CarryingPart", &gHUD.mCarriesPart},
    {u"DV2.HUD.DisplayPartCollectedMessage", &gHUD.mShowsPartCollected},
    {u"DV2.HUD.DisplayPlacePartWarningMessage", &gHUD.mShowsPartWarning},
    {u"DV2.HUD.ObjectiveOffset", &gHUD.mObjectiveOffset, 0, 10},
    {u"DV2.HUD.HasAskedWhatToDo", &gHUD.mHasAskedWhatToDo},
    {u"DV2.HUD.IsMapOpen", &gHUD.mIsMapOpen},
    {u"DV2.HUD.DeathFadeTimer", &gHUD.mDeathFade, 0, 1},
    {u"DV2.HUD.GlobalAlpha", &gHUD.mGlobalAlpha, 0, 1},
    {u"Dravik2.HUD.AwarenessMeter.VisionTimer", &gHUD.mAwarenessVision, 0, 1},
    {u"Dravik2.HUD.AwarenessMeter.Distance", &gHUD.mAwarenessDistance, 0, 1},
    {u"Dravik2.HUD.AwarenessMeter.FadeIn", &gHUD.mAwarenessFadeIn, 0, 1},
    {u"Dravik2.HUD.AwarenessMeter.FadeOut", &gHUD.mAwarenessFadeOut, 0, 1},
    {u"Dravik2.HUDPrompt.DisplayPriorityTutorialPrompt", &gHUD.mShowsPriorityTutorial},
    {u"Dravik2.HUDPrompt.DisplayInfoPrompt", &gHUD.mShowsMessage},
    {u"DV2.HUD.Scope.DisplayAmmo", &gHUD.mShowsScopeAmmo},
    {u"DV2.HUD.Scope.DisplayStanceIcons", &gHUD.mShowsScopeStance},
    {u"DV2.HUD.Scope.DisplayHeartBeat", &gHUD.mShowsScopeHeart},
};
// clang-format on

/// Pages can read these but not set them.
static constexpr const char16_t *kReadOnly[] = {u"DV2.HUD.ShowBulletDropMarker", u"DV2.HUD.BulletDropMarkerObscured"};

void RegisterHUDVariables()
{
    for (const VariableRow &row : kVariables)
    {
        if (row.mBool)
        {
            RegisterBoolVariable(row.mName, row.mBool);
        }
        else if (row.mInt)
        {
            const i32 largest = row.mLargest == kLargest ? 0x7FFFFFFF : static_cast<i32>(row.mLargest);
            RegisterIntVariable(row.mName, row.mInt, static_cast<i32>(row.mLeast), largest);
        }
        else
        {
            RegisterFloatVariable(row.mName, row.mFloat, row.mLeast, row.mLargest);
        }
    }
    for (const char16_t *name : kReadOnly)
    {
        FindConsoleVariable(name)->mReadOnly = true;
    }
}

// Commands. Those that take a number do nothing without one.

/// Prints the text whose key is the name, or the name itself if it has no text.
static bool PrintThing(const char *name)
{
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(name));
    return text ? ConsolePrintLine(text) : ConsolePrint(u"%s", name);
}

static bool PrintReserve(i32, bool noArgument)
{
    return noArgument || gHUD.mReserveRounds >= kUnlimitedRounds || ConsolePrint(u"%03d", gHUD.mReserveRounds);
}

static bool PrintItemName(i32, bool noArgument)
{
    const PlayerHUD *hud = GetPlayerHUD();
    return noArgument || (hud && hud->GetCharacter().mItem.mExists ? PrintThing(hud->GetCharacter().mItem.mName)
                                                                   : ConsolePrintLine(u""));
}

static bool PrintDownTime(i32, bool noArgument)
{
    const i32 seconds = static_cast<i32>(gHUD.mDownTime);
    return noArgument || ConsolePrint(u"%02d:%02d", seconds / 60, seconds % 60);
}

static bool PrintPartText()
{
    return !gHUD.mShowsPartCollected || PrintThing(gHUD.mCarriesPart ? "Part.Taken" : "Part.Placed");
}

static bool PrintProgressText()
{
    const PlayerHUD *hud = GetPlayerHUD();
    if (!hud || !(gHUD.mShowsSearch || gHUD.mShowsRevival))
    {
        return true;
    }
    if (gHUD.mShowsSearch && GetTriggerOffer().mDeed)
    {
        return ConsolePrintLine(GetTriggerOffer().mDeed);
    }
    const bool isDown = hud->GetCharacter().mPosture == Posture::Down;
    return PrintThing(!gHUD.mShowsSearch          ? (isDown ? "Progress.IsHelped" : "Progress.Helps")
                      : gHUD.mSearchProgress >= 1 ? "Progress.Found"
                                                  : "Progress.Searches");
}

static bool PrintWeaponName(i32, bool noArgument)
{
    const PlayerHUD *hud = noArgument ? nullptr : GetPlayerHUD();
    const bool hasWeapon =
        hud && hud->GetCharacter().mWeapon.mExists && hud->GetCharacter().mWeapon.mType != ItemType::kBinoculars;
    return !hasWeapon || PrintThing(hud->GetCharacter().mWeapon.mName);
}

static void RegisterHUDCallbacks()
{
    RegisterUnsignedCommand(u"Dravik2.CMD.HeartRate",
                            [](i32, bool noArgument) { return noArgument || ConsolePrint(u"%d", gHUD.mHeartRate); });
    RegisterUnsignedCommand(u"DV2.HUD.RemainingAmmo", PrintReserve);
    RegisterUnsignedCommand(u"DV2.HUD.RemainingAmmoInClip",
                            [](i32, bool noArgument) { return noArgument || ConsolePrint(u"%02d", gHUD.mClipRounds); });
    RegisterUnsignedCommand(u"DV2.HUD.RemainingItems",
                            [](i32, bool noArgument) { return noArgument || ConsolePrint(u"%d", gHUD.mItemCount); });
    RegisterUnsignedCommand(u"DV2.HUD.ItemName", PrintItemName);
    RegisterCommand(u"DV2.HUD.PopulateChatBox",
                    [] { return ConsolePrintLine(GetMenuText(gUsesTeamChat ? "Chat.ForTeam" : "Chat.Write")); });
    RegisterCommand(u"DV2.HUD.RenderFuse", [] { return ConsolePrint(u"%d", gHUD.mFuseSeconds); });
    RegisterUnsignedCommand(u"DV2.HUD.WeaponName", PrintWeaponName);
    RegisterUnsignedCommand(u"DV2.HUD.RenderBleedoutTimer", PrintDownTime);
    RegisterUnsignedCommand(u"DV2.HUD.RenderBleedoutText",
                            [](i32, bool noArgument) { return noArgument || PrintThing("Down.Waits"); });
    RegisterCommand(u"DV2.HUD.RenderPartCollectedText", PrintPartText);
    RegisterCommand(u"DV2.HUD.ProgressBarText", PrintProgressText);
    RegisterCommand(u"DV2.HUD.RenderAwarenessMeter", DrawAwarenessMeterOnHUD);
    RegisterCommand(u"DV2.HUD.UpdateAwarenessMeter", UpdateAwarenessMeter);
    RegisterCommand(u"HUD.Scope.RenderImpact", DrawImpact);
    RegisterCommand(u"HUD.Scope.RenderAwarenessMeter2D", DrawAwarenessMeterOnHUD);
    RegisterCommand(u"DV2.HUD.RenderHitDirections", DrawHitDirections);
    RegisterCommand(u"DV2.HUD.RenderLowHealth", DrawLowHealth);
    RegisterCommand(u"DV2.HUD.RenderObjectiveIndicator", DrawObjectiveMarkers);
    RegisterHUDPromptFunctions();
}

void RegisterHUDFunctions()
{
    RegisterHUDCallbacks();
    RegisterScopeCommands();
    RegisterBinocularCommands();
    RegisterTagMarkerCommands();
}
}
