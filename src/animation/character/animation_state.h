#pragma once

#include "animation/animation_template.h"
#include "animation/character/stance_table.h"

namespace Kovra
{
struct WeaponAnimationState;

/// The state of a character that its animation depends on. The character fills it before each Tick of its controller.
/// The defaults mean alive, on its feet, with empty hands.
struct CharacterAnimationState
{
    // Identity.
    bool mIsAiDriven = false;
    bool mIsPlayerControlled = false; // on this machine
    bool mIsSimulatedHere = true;
    bool mIsInCompany = false; // several players fight on its side or against it
    bool mIsInMatch = false;   // players fight each other
    NameHash mPoseTable = 0;
    u32 mCharacterType = 9;    // its kind, as stored
    f32 mSlowDownDuration = 0; // seconds, after a hit

    EntityId mEntity = kNoEntity; // lines of dialogue find its face by this id
    u32 mFace = 0;                // facial rig (facial_animation.h)
    bool mIsSpeaking = false;     // its mouth moves

    // Life.
    bool mIsAlive = true;
    bool mIsHeld = false; // moved by other code for now: the controller only blends
    bool mIsRagdoll = false;
    f32 mHealth = 1, mMaximumHealth = 1;

    // Posture.
    PoseStance mStance = PoseStance::Stand;
    bool mIsAiming = false;
    u32 mAlertness = 0;      // 0 to 3, of an AI
    bool mIsMounted = false; // sits in a vehicle or at a gun
    bool mCarriesBody = false, mIsCarried = false;

    // Movement.
    PoseSpeed mSpeed = PoseSpeed::Idle; // wanted
    Vector3 mVelocity;                  // actual, metres a second
    Matrix3 mOrientation;
    Vector3 mAimDirection{0, 0, 1}; // in the world
    bool mIsOnMover = false;        // a lift: the ground below isn't the level's
    Vector3 mMoverMotion;           // its movement since the last frame

    // Cover.
    enum class Cover : u8
    {
        None,
        Inside, // moves along it
        AtLeft, // peeks out at this end
        AtRight,
        Leaning, // leans out to shoot
        Emerging,
    };
    Cover mCover = Cover::None;

    // The weapon in its hands.
    bool mHasWeapon = false;
    bool mIsWeaponReady = false;                      // not being drawn, reloaded and so on
    bool mIsItemBusy = false;                         // the other hand is busy: a grenade
    NameHash mWeaponClips = 0;                        // blueprint of the holder's clips (clip_names.h)
    WeaponAnimationState *mWeaponAnimation = nullptr; // the weapon's, null without one

    // The current move.
    bool mHasMove = false;
    bool mMoveHoldsSpeed = false;     // the character stands still during the move
    bool mMoveHoldsPose = false;      // the legs stay at the start of their clips
    bool mMoveReplacesStance = false; // its clip plays instead of theirs: AddMoveLayer
    bool mSitsBehindWall = false;     // an enemy in cover

    NameHash mMoodClips = 0; // blueprint of kClipSetCategory: "Calm", "Suspicious", "Startled", "Fighting"
    TagList mTags;           // to choose the clips of templates: its stance, its weapon, its blueprint

    // How fast it turns towards its direction of movement: angles in radians, and the rates there in radians a second.
    f32 mTurnAngles[2] = {0.17453293f, 2.0943951f};
    f32 mTurnRates[2] = {3, 9};
};
}
