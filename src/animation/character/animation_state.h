#pragma once

#include "animation/animation_template.h"
#include "animation/character/stance_table.h"

namespace Kovra
{
struct WeaponAnimationState;

/// What a character does, as far as its animation goes by it. The character fills it before each Tick of its
/// controller. What it leaves alone means: alive, on its feet, with nothing in its hands.
struct CharacterAnimationState
{
    // Who it is.
    bool mIsAiDriven = false;
    bool mIsPlayerControlled = false; // on this machine
    bool mIsSimulatedHere = true;
    bool mIsInCompany = false; // several players fight on its side or against it
    NameHash mPoseTable = 0;
    u32 mCharacterType = 9;       // stored number of its kind
    f32 mSlowDownDuration = 0.8f; // seconds, after a hit

    EntityId mEntity = kNoEntity; // by which its lines find its face
    u32 mFace = 0;                // rig of that: facial_animation.h
    bool mIsSpeaking = false;     // its mouth moves

    // Life.
    bool mIsAlive = true;
    bool mIsHeld = false; // somebody else moves it for now: the controller only blends
    bool mIsRagdoll = false;
    f32 mHealth = 1, mMaximumHealth = 1;

    // How it holds itself.
    PoseStance mStance = PoseStance::Stand;
    bool mIsAiming = false;
    u32 mAlertness = 0;      // 0 to 3, of an AI
    bool mIsMounted = false; // sits in a vehicle or at a gun
    bool mCarriesBody = false, mIsCarried = false;

    // Where it goes.
    PoseSpeed mSpeed = PoseSpeed::Idle; // that it wants
    Vector3 mVelocity;                  // that its body has, metres a second
    Matrix3 mOrientation;
    Vector3 mAimDirection{0, 0, 1}; // in the world
    bool mIsOnMover = false;        // a lift: the ground below isn't the level's
    Vector3 mMoverMotion;           // how far that has moved since the last frame

    // Cover.
    enum class Cover : u8
    {
        None,
        Inside, // goes along it
        AtLeft, // looks out at this end
        AtRight,
        Leaning, // stands out of it to shoot
        Emerging,
    };
    Cover mCover = Cover::None;

    // The weapon in its hands.
    bool mHasWeapon = false;
    bool mIsWeaponReady = false;                      // nothing else is done with it
    bool mIsItemBusy = false;                         // something from the other hand: a grenade
    NameHash mWeaponClips = 0;                        // blueprint: what the holder does with it (clip_names.h)
    WeaponAnimationState *mWeaponAnimation = nullptr; // the weapon's, null without one

    // The move that runs.
    bool mHasMove = false;
    bool mMoveHoldsSpeed = false; // it stands while the move runs
    bool mMoveHoldsPose = false;  // its legs rest at the beginning of their clips
    bool mSitsBehindWall = false; // an enemy in cover

    NameHash mMoodClips = 0; // blueprint of kClipSetCategory: "Calm", "Suspicious", "Startled", "Fighting"
    TagList mTags;           // for templates that choose their clips by them

    // How fast it turns to where it goes: radians, and radians a second at these angles.
    f32 mTurnAngles[2] = {0.17453293f, 2.0943951f};
    f32 mTurnRates[2] = {3, 9};
};
}
