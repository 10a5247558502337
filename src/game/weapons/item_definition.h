#pragma once

// A throwable item: how it flies, when it goes off and what that does.
//
//     const ItemDefinition *definition = FindOrCreateItemDefinition(item);
//
// Main thread.

#include "core/maths/bounds.h"
#include "core/text/name_hash.h"
#include "game/characters/actor_attributes.h"

namespace Kovra
{
class EntityCollisionShape;

/// Attributes of kItemCategory, for the game and for the builder of its data. Angles are in degrees.
namespace ThrownAttribute
{
// Hashes
inline constexpr NameHash kModel = HashName("Skin");
inline constexpr NameHash kAttachmentModel = 0x34274E25;
inline constexpr NameHash kAttachmentLocator = 0x54AA30;
inline constexpr NameHash kFlightEffect = 0x599CBA04;
inline constexpr NameHash kHeldEffect = HashName("HeldEffect"); // while somebody carries it, at its fuse
inline constexpr NameHash kLandingEffect = 0x8C8D644B;          // model that shows where it will land
inline constexpr NameHash kArcEffect = 0x32D3284C;              // shows its path: its trails lie along it
inline constexpr NameHash kDetonationEffect = 0xABA3CEA7;
inline constexpr NameHash kCameraShake = 0xC76DDD6C;
inline constexpr NameHash kHandLocator = 0x29494A90;
inline constexpr NameHash kIdleClip = 0xD0A1AD65;
inline constexpr NameHash kLoopSound = 0x688C90F;
inline constexpr NameHash kImpactDamageType = 0xFF85A8EF;
inline constexpr NameHash kExplosionDamageType = 0xDE875A88;
inline constexpr NameHash kPickup = 0xC5150A7C; // left behind by one that won't go off

// Floats
inline constexpr NameHash kImpactImpulse = 0xACE07ED;
inline constexpr NameHash kImpactDamage = 0x2B2E5EF3;
inline constexpr NameHash kExplosionDamage = 0x3E470834;
inline constexpr NameHash kExplosionImpulse = 0x66D5678C;
inline constexpr NameHash kInnerRadius = 0xEAE512D6, kOuterRadius = 0x5C3EDFA5; // metres
inline constexpr NameHash kRestitution = 0xD97F79B9;
inline constexpr NameHash kContactSpeedCap = 0xC63B91C9;
inline constexpr NameHash kFriction = 0xAB1486FA;
inline constexpr NameHash kGravityScale = 0xB65BD7BC;
inline constexpr NameHash kMass = 0x3306F4;
inline constexpr NameHash kLaunchSpeed = 0xDA28923E;
inline constexpr NameHash kPitchOffset = 0x6324AADA;
inline constexpr NameHash kMinimumPitch = 0xF84C91C1, kMaximumPitch = 0xEB32B7D3;
inline constexpr NameHash kFuseTime = 0x6940745;
inline constexpr NameHash kShapeSize = 0x35E1B465; // half of it
inline constexpr NameHash kArmingTime = 0xFA448933;
inline constexpr NameHash kCooldown = 1454484664;

// Integers
inline constexpr NameHash kShapeKind = 0xED23327C;
inline constexpr NameHash kContactBehaviour = 0x808BB980;

// Booleans
inline constexpr NameHash kIsFeared = 0x45819193;
inline constexpr NameHash kPassesMore = 0x181F8800;

// Clips of the character who throws or places it
inline constexpr NameHash kWindUpClip = 0xA7450D16;
inline constexpr NameHash kHoldClip = 0xA7415390;
inline constexpr NameHash kReleaseClip = 0x418F2235;
inline constexpr NameHash kLowReleaseClip = 0x3A086B2A; // crouched and in cover
// Standing, by where he looks; else kReleaseClip.
inline constexpr NameHash kReleaseDownClip = 0x6FF2D82B, kReleaseAheadClip = 0x47D3C158, kReleaseUpClip = 0x6FF2D831;
}

/// Locator of the fuse that burns in somebody's hands.
inline constexpr char kFuseLocator[] = "Fuse";

struct ItemDefinition
{
    ItemDefinition() = default;
    ItemDefinition(const ItemDefinition &) = delete;
    ItemDefinition &operator=(const ItemDefinition &) = delete;
    ~ItemDefinition();

    /// Factor for its damage when a shot sets it off on somebody's belt: even an old one kills its carrier.
    static constexpr f32 kOnTheBody = 1.5f;

    /// Its reaction to a contact.
    enum ContactBehaviour : i32
    {
        Bounces = 0,
        GoesOff = 1, // once it is armed; before, it never will
    };

    /// Returns the box with which its path can be predicted.
    Bounds GetBounds() const;
    u16 GetPassedSurfaces() const { return mPassesMore ? 640 : 516; }

    NameHash mName = 0, mCategory = 0; // of its blueprint
    NameHash mModel = 0, mAttachmentModel = 0, mAttachmentLocator = 0;
    NameHash mFlightEffect = 0, mHeldEffect = 0, mLandingEffect = 0, mArcEffect = 0;
    NameHash mDetonationEffect = 0, mCameraShake = 0;
    NameHash mHandLocator = 0;
    NameHash mIdleClip = 0, mLoopSound = 0;
    NameHash mImpactDamageType = 0, mExplosionDamageType = 0;
    NameHash mPickup = 0;
    f32 mImpactImpulse = 0, mImpactDamage = 0;
    f32 mExplosionDamage = 0, mExplosionImpulse = 0;
    f32 mInnerRadius = 0, mOuterRadius = 10; // metres
    f32 mRestitution = 0.2f, mFriction = 1;
    f32 mContactSpeedCap = 5; // metres a second, after the first contact
    f32 mGravityScale = 1;
    f32 mMass = 1;                               // kilograms
    f32 mLaunchSpeed = 20;                       // metres a second
    f32 mPitchOffset = 0.2498f;                  // degrees above where the thrower aims
    f32 mMinimumPitch = -90, mMaximumPitch = 90; // degrees
    f32 mFuseTime = 5;                           // seconds
    f32 mArmingTime = 0;                         // seconds of flight
    f32 mShapeSize = 0;                          // metres; 0: its model's shape
    i32 mShapeKind = 0;                          // BodyShapeKind
    i32 mContactBehaviour = Bounces;
    bool mIsFeared = false; // the AI runs from it
    bool mPassesMore = false;
    EntityCollisionShape *mShape = nullptr;
};

/// Returns the definition with the data's present values; it keeps those that the data doesn't have. Null if out of
/// memory. Valid until the level's data is released.
const ItemDefinition *FindOrCreateItemDefinition(NameHash name, NameHash category = kItemCategory);
/// Call it after the world has been torn down.
void ClearItemDefinitions();
}
