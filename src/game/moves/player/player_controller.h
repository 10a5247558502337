#pragma once

// Turns what the player presses into what his character does. Each frame player_step.h has it read the controls and set
// the character's look, speed, posture and view. Angles in radians, times in seconds.
//
// Main thread.

#include "core/input/action_map.h"
#include "core/maths/vector.h"
#include "game/moves/player/player_actions.h"
#include "physics/body_id.h"

namespace Kovra
{
class ActorClient;
class Stream;
struct EntityMessage;

/// How the player sees the world.
enum class ViewMode : i32
{
    Normal = 1,
    Aim = 2,
    Scope = 3,
    Binoculars = 4,
    ItemAim = 5,
};

/// Which controls are read.
enum class ControlMap : u32
{
    Game,
    Cutscene,
    Special,
    BulletCam,
    Count,
};

/// Sway of the scope: it follows the breath, and jumps with shots and hits.
struct ScopeSway
{
    f32 mYaw = 0, mPitch = 0; // added to the look in the last frame
    f32 mPhaseX = 0, mPhaseY = 0;
    f32 mFade = 0;  // 0 to 1
    f32 mPause = 0; // seconds without sway
    f32 mKickStrength = 0;
    f32 mKickYaw = 0, mKickPitch = 0;
    f32 mKickYawVelocity = 0, mKickPitchVelocity = 0;
    f32 mLastHealth = 0;
};

/// The magnification of a scope or of binoculars: 0 is the widest view, 1 the narrowest.
struct ZoomState
{
    f32 mZoom = 0;
    f32 mMiddle = 0.5f; // a stop between the two ends
    i32 mLevels = 1;    // only one: always the narrowest
};

struct SprintStamina
{
    f32 mUsed = 0;
    f32 mMaxTime = 5;
    f32 mCoolDownTime = 3;
    f32 mCoolDown = 0;
    f32 mTurnScale = 0; // of the mouse while he sprints
    bool mIsExhausted = false;
    bool mIsToggled = false;
};

/// True while an overlay of the online service covers the game and has the keys. Set by the code that talks to the
/// service.
extern bool gIsOverlayOpen;

class PlayerController
{
public:
    explicit PlayerController(EntityId player);
    ~PlayerController();
    PlayerController(const PlayerController &) = delete;
    PlayerController &operator=(const PlayerController &) = delete;

    /// Binds the controls again after the player has chosen other keys.
    void BindControls();
    /// Reads blueprints. Keeps values that the data doesn't have.
    void LoadControllerTuning();
    /// Resets the controls, with nothing pressed. Outside matches, input is then ignored for a second.
    void ResetPlayerController();
    void StopPlayerMovement();

    // Reading. 0 while the input is blocked.
    f32 ReadControllerInput(PlayerAction action) const;
    bool IsPressed(PlayerAction action) const { return ReadControllerInput(action) != 0; }
    bool IsHeld(PlayerAction action) const { return ReadControllerInput(action) > 0; }
    /// Returns true if the player skips a scene. Works from its first moment, although other input is still ignored.
    bool IsSkipPressed() const;
    bool IsActionBlocked(PlayerAction action) const;
    bool IsInputBlockTimerRunning() const { return mInputBlockTimer > 0; }
    void SetControlActionDisabled(u32 action, bool isDisabled);

    /// Stops the character. Does nothing if the map is current.
    void SwitchActionMap(ControlMap map);
    void ReturnToGameMap();
    /// Returns the controls that are read now.
    const ActionMap &GetCurrentMap() const { return *mCurrentMap; }

    /// Handles messages with which the level disables and enables controls, or has the player look somewhere.
    void HandleMessage(const EntityMessage &message);

    // The look stays within a cone around an entity; with a cone of 0 it points there. kNoEntity sets it free.
    void SetLookAtTarget(EntityId target, f32 cone);
    /// Like SetLookAtTarget, for the look through the scope.
    void SetScopeLookAtTarget(EntityId target, f32 cone);

    ActorClient *FindCharacter() const;

    // State for checkpoints: the look-at target and the disabled actions.
    void TransferFields(RecordFields &fields) const;

    const EntityId mPlayer;
    EntityId mControlledEntity = kNoEntity;

    // Input space: x right, z forward.
    Vector3 mMoveDirection; // unit vector, or 0
    Vector3 mMoveInput;     // as it was read

    f32 mInputBlockTimer = 1;
    f32 mLookMotion = 0; // radians, since the look came into motion
    f32 mNoLookTime = 0;
    f32 mAwayTime = 0; // seconds in which he has done nothing in a match, in all his lives
    ScopeSway mSway;
    SprintStamina mSprint;

    ViewMode mViewMode = ViewMode::Normal;
    ViewMode mRequestedViewMode = ViewMode::Normal;
    f32 mViewModeTime = 0;            // real seconds
    bool mIsHeldViewSwitched = false; // scope to aim, or aim to scope, for as long as its key is held
    bool mIsScopeToggled = false;
    bool mIsAimToggled = false;
    bool mAreBinocularsToggled = false;
    ZoomState mZoom;               // of the binoculars if he holds them, else of the scope
    f32 mOtherZoom = 0;            // of the other one
    bool mHoldsBinoculars = false; // in the last frame
    f32 mZoomMin = 0;              // the zoom that the HUD shows as 1

    NameHash mPendingWeapon = 0;    // chosen, and not yet in the hands
    bool mHasUsedItem = false;      // since the button for items was last up
    bool mHasCancelledItem = false; // with a button that is still down: pads crouch with it
    f32 mWeaponSelectDelay = 0;

    bool mIsLookAtActive = false;
    bool mIsScopeLookAtActive = false;
    EntityId mLookAtTarget = kNoEntity;
    f32 mLookAtCone = 0;
    BodyId mCarrier = kNoBody;                    // what he stood on in the last frame, if that carries him
    f32 mCarrierHeading = 0;                      // where it pointed, radians
    f32 mTurretPitchLeft = 0, mTurretYawLeft = 0; // radians that the gun is behind his hands
    bool mIsSpecialMapActive = false;

    // State of this frame.
    bool mIsMoveLimited = false; // by a wall ahead
    i32 mLimitedSpeedClass = 0;  // that was asked for
    bool mIsProneLatched = false;
    bool mIsInteractionOffered = false;
    u32 mInteractionOfferFrame = 0;   // the last one in which a trigger did so
    bool mHasTakenThing = false;      // with the key that is still down
    bool mHasFiredOutOfCover = false; // the trigger is ignored

private:
    ActionMap mActionMaps[u32(ControlMap::Count)];
    ActionMap *mCurrentMap = nullptr;
    bool mBlockedActions[kPlayerActionCount] = {};
};

/// How strongly a device turns the look, by the player's slider from 0 to 1.
struct LookSensitivity
{
    f32 mMinX = 0.1f, mMinY = 0.1f;
    f32 mMaxX = 1, mMaxY = 1;
    f32 mExpX = 1, mExpY = 1;
};

/// Settings for all players of this machine. Read by LoadControllerTuning.
struct ControllerTuning
{
    LookSensitivity mPad, mMouse;
    f32 mLookSpeed = 1.5f;                              // radians a second at full deflection
    f32 mAimAssistRange = 30, mAimAssistInnerRange = 2; // metres
    f32 mAimAssistFarScale = 1, mAimAssistNearScale = 1;

    // The scope.
    f32 mLookMotionThreshold = 0.1f;
    f32 mTurnAngleThreshold = 0.5f;
    f32 mSwaySuspendTime = 0.1f;
    f32 mKickStandingBonus = 0.2f, mKickFatigueScale = 0.01f;
    f32 mDamageKickMin = 0.05f, mDamageKickMax = 0.15f;
    f32 mSpring = 5, mDamp = 2.5f;
    f32 mXFreq = 0.98f, mXFreqFatigueScale = 0.001f, mXFreqStandingBonus = 0.5f;
    f32 mYFreq = 2.21f, mYFreqFatigueScale = 0.001f, mYFreqStandingBonus = 0.5f;
    f32 mXAmp = 0.0025f, mXAmpFatigueScale = 0.0001f, mYAmp = 0.01f;
};
extern ControllerTuning gControllerTuning;
}
