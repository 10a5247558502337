#include "game/moves/player/player_controller.h"

#include "core/input/devices.h"
#include "core/maths/scalar.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_ids.h"
#include "frontend/hud/match_clocks.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/player/airlock_constraint.h"
#include "game/moves/player/control_options.h"
#include "gui/draw2d/button_glyphs.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
ControllerTuning gControllerTuning;
bool gIsOverlayOpen;

static constexpr f32 kInputBlockTime = 1; // seconds after a start

namespace
{
struct TuningValue
{
    const char *mName;
    f32 ControllerTuning::*mMember;
    f32 mUnit = 1; // factor for stored values
};

struct SensitivityValue
{
    const char *mName; // followed by "Mouse" for the mouse
    f32 LookSensitivity::*mMember;
};
}

using Tuning = ControllerTuning;
static constexpr TuningValue kScopeValues[] = {
    {"LookMotionThreshold", &Tuning::mLookMotionThreshold},
    {"TurnAngleThreshold", &Tuning::mTurnAngleThreshold, kDegree},
    {"SwaySuspendTime", &Tuning::mSwaySuspendTime},
    {"KickStandingBonus", &Tuning::mKickStandingBonus},
    {"KickFatigueScale", &Tuning::mKickFatigueScale},
    {"DamageKickMin", &Tuning::mDamageKickMin},
    {"DamageKickMax", &Tuning::mDamageKickMax},
    {"Spring", &Tuning::mSpring},
    {"Damp", &Tuning::mDamp},
    {"XFreq", &Tuning::mXFreq},
    {"XFreqFatigueScale", &Tuning::mXFreqFatigueScale},
    {"XFreqStandingBonus", &Tuning::mXFreqStandingBonus},
    {"YFreq", &Tuning::mYFreq},
    {"YFreqFatigueScale", &Tuning::mYFreqFatigueScale},
    {"YFreqStandingBonus", &Tuning::mYFreqStandingBonus},
    {"XAmp", &Tuning::mXAmp, kDegree},
    {"XAmpFatigueScale", &Tuning::mXAmpFatigueScale, kDegree},
    {"YAmp", &Tuning::mYAmp, kDegree},
};

static constexpr TuningValue kAimAssistValues[] = {
    {"Max_Range", &Tuning::mAimAssistRange},
    {"Min_Range", &Tuning::mAimAssistInnerRange},
    {"Far_Scale", &Tuning::mAimAssistFarScale},
    {"Near_Scale", &Tuning::mAimAssistNearScale},
};

static constexpr SensitivityValue kSensitivityValues[] = {
    {"MinXSensitivity", &LookSensitivity::mMinX},
    {"MinYSensitivity", &LookSensitivity::mMinY},
    {"MaxXSensitivity", &LookSensitivity::mMaxX},
    {"MaxYSensitivity", &LookSensitivity::mMaxY},
    {"ExpXSensitivity", &LookSensitivity::mExpX},
    {"ExpYSensitivity", &LookSensitivity::mExpY},
};

static void ReadTuning(const Blueprint *blueprint, Span<const TuningValue> values)
{
    for (const TuningValue &value : values)
    {
        f32 &target = gControllerTuning.*value.mMember;
        // Values that the data lacks stay exactly as they are.
        const f32 stored = GetBlueprintFloat(blueprint, HashName(value.mName), target / value.mUnit);
        target = stored == target / value.mUnit ? target : stored * value.mUnit;
    }
}

static void ReadSensitivity(const Blueprint *blueprint, const char *suffix, LookSensitivity &sensitivity)
{
    for (const SensitivityValue &value : kSensitivityValues)
    {
        f32 &target = sensitivity.*value.mMember;
        target = GetBlueprintFloat(blueprint, HashNameContinue(HashName(value.mName), suffix), target);
    }
}

void PlayerController::LoadControllerTuning()
{
    if (const Blueprint *sprint = FindBlueprint(kPlayerCategory, HashName("Sprint")))
    {
        mSprint.mMaxTime = GetBlueprintFloat(sprint, HashName("Sprint Max Time"), 5);
        mSprint.mCoolDownTime = GetBlueprintFloat(sprint, HashName("Sprint Cool Down Time"), 3);
        mSprint.mTurnScale = GetBlueprintFloat(sprint, HashName("Sprint Turn Scale"), 0.05f);
    }
    const NameHash scope = GetBlueprintInt(GetGameRulesBlueprint(), HashName("ScopeMovementBlueprint"), 0);
    ReadTuning(FindBlueprint(HashName("ScopeMovement"), scope), kScopeValues);
    const Blueprint *controls = FindBlueprint(kPlayerCategory, HashName("ControlSettings"));
    ReadSensitivity(controls, "", gControllerTuning.mPad);
    ReadSensitivity(controls, "Mouse", gControllerTuning.mMouse);
    ReadTuning(FindBlueprint(kPlayerCategory, HashName("Aim_Assist")), kAimAssistValues);
}

static void BindActionMap(ActionMap &map, const char *layout, bool usesChosenKeys)
{
    NameHash names[kPlayerActionCount];
    for (u32 action = 0; action < kPlayerActionCount; ++action)
    {
        names[action] = GetActionBindingName(action);
    }
    RemoveActionSources(map);
    BuildActionMapFromBlueprints(map, FindControlLayout(layout, false), names);
    if (usesChosenKeys)
    {
        ApplyChosenKeys(map);
    }
    if (ActionMap *padMap = GetOrCreateActionMap(map, kFirstPad))
    {
        RemoveActionSources(*padMap);
        BuildActionMapFromBlueprints(*padMap, FindControlLayout(layout, true), names);
        ApplyChosenButtons(*padMap);
    }
}

/// The bindings include everything. Removes what the player has turned off.
static void ApplyMouseOptions(ActionMap &map)
{
    for (u32 action = 0; action <= u32(PlayerAction::LookUpBreathHeld); ++action)
    {
        for (InputBindingSource *source = map.mActions[action].mSources; source; source = source->mNext)
        {
            BindingSettings &settings = source->mSettings;
            settings.mExponent = gControlOptions.mAcceleratesMouse ? settings.mExponent : 1;
            settings.mRiseTime = gControlOptions.mSmoothsMouse ? settings.mRiseTime : 0;
            settings.mFallTime = gControlOptions.mSmoothsMouse ? settings.mFallTime : 0;
        }
    }
}

void PlayerController::BindControls()
{
    constexpr const char *kLayouts[] = {"Game", "Cutscene", "Special", "BulletCam"};
    // Scenes and bullet cameras are skipped with the key for vaulting. Players without one keep the default key.
    const bool hasSkipKey = GetActionKey(u32(PlayerAction::ContextMove)) != kNoInput;
    for (u32 map = 0; map < u32(ControlMap::Count); ++map)
    {
        InitActionMap(mActionMaps[map], kPlayerActionCount);
        BindActionMap(mActionMaps[map], kLayouts[map], map == 0 || hasSkipKey);
    }
    ApplyMouseOptions(mActionMaps[0]);
}

PlayerController::PlayerController(EntityId player) : mPlayer(player)
{
    BindControls();
    mCurrentMap = &mActionMaps[0];
    AddOwnerActionMap(this, mActionMaps[0]);
    SetButtonControls(mCurrentMap);
    LoadControllerTuning();
    mZoomMin = GetBlueprintFloat(FindBlueprint(kPlayerCategory, HashName("Zoom")), HashName("Zoom.Min"), 0);
    ClearAirlockBlock();
}

PlayerController::~PlayerController()
{
    SetButtonControls(nullptr);
    RemoveOwnerActionMaps(this);
}

ActorClient *PlayerController::FindCharacter() const
{
    return FindActorClient(mControlledEntity);
}

void PlayerController::StopPlayerMovement()
{
    mMoveDirection = mMoveInput = {};
    if (ActorClient *character = FindCharacter())
    {
        character->SetSpeedClass(SpeedClass::Idle);
        character->mMoveInput = {};
    }
}

void PlayerController::ResetPlayerController()
{
    StopPlayerMovement();
    mLookMotion = 0;
    mSway = {.mFade = 1};
    mSprint.mUsed = mSprint.mCoolDown = 0;
    mSprint.mIsExhausted = mSprint.mIsToggled = false;
    mIsHeldViewSwitched = mIsScopeToggled = mIsAimToggled = mAreBinocularsToggled = false;
    mIsSpecialMapActive = false;
    mViewMode = mRequestedViewMode = ViewMode::Normal;
    mViewModeTime = 0;
    mIsLookAtActive = mIsScopeLookAtActive = false;
    mLookAtTarget = kNoEntity;
    mLookAtCone = 0;
    mTurretPitchLeft = mTurretYawLeft = 0;
    mPendingWeapon = 0;
    mWeaponSelectDelay = 0;
    mInteractionOfferFrame = 0;
    ClearAirlockBlock();
    for (bool &isBlocked : mBlockedActions)
    {
        isBlocked = false;
    }
    if (!IsAdversarialGame())
    {
        mInputBlockTimer = kInputBlockTime;
    }
}

/// Nobody moves or shoots before a match or a turn begins.
static bool IsBlockedBeforeMatch(PlayerAction action)
{
    switch (action)
    {
    case PlayerAction::MoveForward:
    case PlayerAction::MoveRight:
    case PlayerAction::Fire:
    case PlayerAction::FireWeapon:
    case PlayerAction::UseItem:
    case PlayerAction::ReadyItem:
        return IsMatchTimeRemaining() || gMatchClocks.mTurnPause > 0;
    default:
        return false;
    }
}

bool PlayerController::IsActionBlocked(PlayerAction action) const
{
    const u32 index = static_cast<u32>(action);
    return IsBlockedBeforeMatch(action) || mInputBlockTimer > 0 ||
           (index < kPlayerActionCount && mBlockedActions[index]);
}

f32 PlayerController::ReadControllerInput(PlayerAction action) const
{
    return gIsOverlayOpen || IsActionBlocked(action) ? 0 : GetActionValue(*mCurrentMap, static_cast<u32>(action));
}

bool PlayerController::IsSkipPressed() const
{
    constexpr u32 kSkip = static_cast<u32>(PlayerAction::ContextMove);
    return !gIsOverlayOpen && !mBlockedActions[kSkip] && GetActionValue(*mCurrentMap, kSkip) != 0;
}

void PlayerController::SetControlActionDisabled(u32 action, bool isDisabled)
{
    if (action < kPlayerActionCount)
    {
        mBlockedActions[action] = isDisabled;
    }
}

void PlayerController::SwitchActionMap(ControlMap map)
{
    ActionMap &wanted = mActionMaps[u32(map)];
    if (mCurrentMap == &wanted)
    {
        return;
    }
    PushOwnerActionMap(this, wanted);
    mCurrentMap = &wanted;
    StopPlayerMovement();
}

void PlayerController::ReturnToGameMap()
{
    if (mCurrentMap != &mActionMaps[0])
    {
        RemoveOwnerActionMaps(this);
        AddOwnerActionMap(this, mActionMaps[0]);
        mCurrentMap = &mActionMaps[0];
    }
}

void PlayerController::HandleMessage(const EntityMessage &message)
{
    if (const auto *look = message.mId == MessageId::LookAtEntity ? message.GetPayload<EntityConePayload>() : nullptr)
    {
        look->mThroughScope ? SetScopeLookAtTarget(look->mEntity, look->mCone)
                            : SetLookAtTarget(look->mEntity, look->mCone);
        return;
    }
    const bool isDisabled = message.mId == MessageId::SetActionsDisabled;
    const auto *actions =
        isDisabled || message.mId == MessageId::SetActionsEnabled ? message.GetPayload<ActionSetPayload>() : nullptr;
    for (u32 action = 0; actions && action < kPlayerActionCount; ++action)
    {
        if (actions->Contains(action))
        {
            SetControlActionDisabled(action, isDisabled);
        }
    }
}

void PlayerController::SetLookAtTarget(EntityId target, f32 cone)
{
    mIsLookAtActive = target != kNoEntity;
    mIsScopeLookAtActive = mIsScopeLookAtActive && mIsLookAtActive;
    mLookAtTarget = target;
    mLookAtCone = cone;
}

void PlayerController::SetScopeLookAtTarget(EntityId target, f32 cone)
{
    SetLookAtTarget(target, cone);
    mIsScopeLookAtActive = target != kNoEntity;
}
}
