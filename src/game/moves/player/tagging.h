#pragma once

// Marking. Through the binoculars the player marks an enemy or an enemy vehicle that he looks at, with the fire key;
// the next press removes the marker. For a while he and the other players of his side can see where the target goes.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "entity/messages/message_ids.h"

namespace Kovra
{
class ActorClient;
class PhysicalObjectClient;
class PlayerController;

/// Blueprints of the category "Tagging", with the seconds that a marker stays.
inline constexpr NameHash kTaggingTuning = 0x002E06D1, kMatchTaggingTuning = 0x7C21E93A, kTagSignTime = 0x6F59274B;
/// Sounds of a marker that appears or disappears.
inline constexpr const char *kTagShowSound = "ShowSound";
inline constexpr const char *kTagHideSound = "HideSound";

/// The marker over a target, or at a place.
struct TagMarker
{
    enum class State : u8
    {
        Appearing,
        Shown,
        Hiding,
    };

    EntityId mTarget = kNoEntity; // kGroundMark: a place
    EntityId mTagger = kNoEntity; // the player, not his character
    Vector3 mAnchor;              // below the marker, in the world
    f32 mTimeLeft = 0;            // seconds until it hides
    State mState = State::Appearing;
    f32 mStateTime = 0;        // seconds since the state began
    bool mIsRemote = false;    // another machine's
    bool mIsAutomatic = false; // set by the game; no player can remove it
};

inline constexpr EntityId kGroundMark = 502;
inline constexpr f32 kTagFadeTime = 0.25f; // seconds, of appearing and hiding

Span<const TagMarker> GetTagMarkers();
const TagMarker *FindTagMarker(EntityId target);
/// Returns true if he may mark the target. In missions friends have his team; in matches all players have the same.
bool IsEnemyOf(const ActorClient &player, const PhysicalObjectClient &target);
/// Returns the place of the target's marker, with or without one.
Vector3 FindTagAnchor(const PhysicalObjectClient &target);
/// Does nothing if the target is marked already. isPlayers: a player has asked for it.
void AddTag(EntityId target, EntityId tagger, bool isRemote, bool isPlayers);
void RemoveTag(EntityId target);
/// Each frame of a wave: marks all enemies if an early wave takes long, so that nobody has to search for the last ones.
/// seconds: since it began.
void MarkRestOfWave(const ActorClient &player, i32 wave, f32 seconds);
/// Replaces the last one.
void PlaceGroundMarker(const Vector3 &position);

/// Marking by the local player.
class TaggingObject
{
public:
    explicit TaggingObject(EntityId owner) : mOwner(owner) {}

    void LoadTaggingTuning();
    /// Removes all markers.
    void ResetTagging();
    /// Each frame: markers follow their targets, and disappear when their time is over.
    void UpdateMarkers(const ActorClient *character);
    /// Each frame in which he controls his character.
    void UpdateTagging(const PlayerController &controller, const ActorClient &character);
    /// Handles a marker of another player.
    void HandleTagMessage(const TagPayload &tag, EntityId character) const;

    /// Returns the target that he looks at through the binoculars.
    EntityId GetLookTarget() const { return mLookTarget; }

private:
    void TagAction(const PlayerController &controller);
    void SendTagMessage(EntityId target, bool isTagged) const;

    const EntityId mOwner;
    EntityId mLookTarget = kNoEntity;
    f32 mLookTime = 0; // seconds that he looks at this one
    bool mIsFireArmed = false;
};

/// Values for the HUD's page of the binoculars.
struct TaggingDisplay
{
    static constexpr u32 kRowCount = 6;

    bool mIsTagging = false; // he looks through the binoculars
    bool mIsLookingAtTag = false;
    f32 mTagTimer = 0; // 0 to 1: how much is shown about the target
    bool mShowsRow[kRowCount] = {};
    f32 mDistance = 1; // 0 to 1, at 50 metres
};
extern TaggingDisplay gTaggingDisplay;
}
