#pragma once

// Scores a player's bullet, and decides whether a bullet camera shows it. FireShot reports all that the bullet meets:
//
//     ShotScore score(weapon, serial, isScoped);
//     score.NotePoint(place, Kind::Passing, {});
//     score.NoteHit(event, exit);
//     score.Finish(); // may start the bullet camera
//
// A scoped shot takes effect when its bullet arrives: Send keeps the message until then.
//
// Main thread.

#include "game/cameras/bulletcam/path_segments.h"

namespace Kovra
{
class ActorClient;
class ContainerClient;
class Firearm;
class Item;
class PhysicalObjectClient;
struct DamageEvent;
struct EntityMessage;

class ShotScore
{
public:
    ShotScore(const Firearm &weapon, i32 serial, bool isScoped);

    void NotePoint(const Vector3 &place, BulletPathSegment::Kind kind, const Vector3 &normal);
    /// Call it before the event is sent. exit: where the bullet comes out again; null if it doesn't.
    void NoteHit(const DamageEvent &event, const Vector3 *exit);
    /// travelled: metres that the bullet has flown.
    void Send(EntityMessage *message, f32 travelled) const;
    /// Call it when the bullet has hit an item that somebody carries: the item goes off.
    void NoteCarriedItem(const ActorClient &carrier, const Item &item, const Vector3 &place, f32 travelled);
    void Finish();

    f32 GetScore() const;

private:
    /// A victim that a bullet camera could show.
    struct Candidate
    {
        u32 mSegment = 0; // 0: nobody
        NameHash mBlueprint = 0;
        f32 mTravelled = 0;
    };

    /// Raises an achievement event for the shooter's player.
    void TellShooter(NameHash event, i32 value, f32 travelled) const;
    void NoteScopedKill(const DamageEvent &event, const ActorClient &victim) const;
    f32 ComputeHitScore(const DamageEvent &event, const PhysicalObjectClient &victim) const;
    bool IsFriend(const ActorClient &victim) const;
    bool IsShowable(const ActorClient &victim) const;
    void NoteKill(const ActorClient &victim, f32 score);
    void ChooseObject(const DamageEvent &event, const ContainerClient &object);
    void NoteVehicle(const DamageEvent &event, const PhysicalObjectClient &vehicle);
    void ChooseCandidate(const DamageEvent &event, const ActorClient &victim, bool isKill);

    const Firearm &mWeapon;
    const i32 mSerial;
    const bool mIsScoped;
    BulletPathSegment mPath[kMostBulletSegments];
    u32 mPointCount = 0;
    f32 mScore = 0;
    u32 mKillCount = 0;
    u32 mHitCount = 0;
    bool mKillsAi = false, mKillsSpecial = false;
    bool mIsUnfit = false; // somebody on the way can't be shown
    bool mHasGlancedOff = false;
    Candidate mKilled, mHurt;
};

/// Returns the score of a hit at this distance, in metres: far ones are worth much more.
f32 GetDistanceScore(f32 distance);
/// Returns the points for a shot's distance, in metres: long shots count for more than short ones. Round up after
/// adding them.
f32 GetDistancePoints(f32 distance);

inline constexpr NameHash kScoreCategory = 0x72ADFECF;

/// Rules for when a bullet camera starts.
namespace BulletCamRule
{
inline constexpr NameHash kLeastDistance = 0x6512250D;   // metres to the victim
inline constexpr NameHash kIsAlwaysAllowed = 0x73D1506B; // however recent the last one
inline constexpr NameHash kNeedsKill = 0x9F584690;
inline constexpr NameHash kIsForAll = 0xB93A8DA4;      // in co-op games
inline constexpr NameHash kCrowdRadius = 0x61A46B9A;   // metres: characters near the victim count too
inline constexpr NameHash kCountsObjects = 0xB5E576D6; // so do vehicles and other objects
}

/// Attributes of the victims' blueprints.
namespace ScoreAttribute
{
inline constexpr NameHash kScore = 0x06833E92;
inline constexpr NameHash kKillCamera = 0x3C3875A6; // a blueprint of the category "BulletCam"
inline constexpr NameHash kHitCamera = 0xF37BB99F;
inline constexpr NameHash kCamerasOfSeveral[] = {0x3713292B, 0x38C801CA, 0xA8031C76}; // for two, three, more kills
}
}
