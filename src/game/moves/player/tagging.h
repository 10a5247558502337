#pragma once

// Marking. Through the binoculars the player puts a sign over an enemy or a vehicle of theirs that he looks at, with
// the key that fires; the next press takes it off. For a while he knows where that one goes, and so do the other
// players of his side.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "entity/messages/message_ids.h"

namespace Kovra
{
class ActorClient;
class PhysicalObjectClient;
class PlayerController;

/// Blueprints of the category "Tagging", with the seconds that a sign stays.
inline constexpr NameHash kTaggingTuning = 0x002E06D1, kMatchTaggingTuning = 0x7C21E93A, kTagSignTime = 0x6F59274B;
/// Its sounds, as a sign comes and goes.
inline constexpr const char *kTagShowSound = "ShowSound";
inline constexpr const char *kTagHideSound = "HideSound";

/// The sign over somebody, or at a place.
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
    Vector3 mAnchor;              // under the sign, in the world
    f32 mTimeLeft = 0;            // seconds until it hides
    State mState = State::Appearing;
    f32 mStateTime = 0;        // seconds since the state began
    bool mIsRemote = false;    // another machine's
    bool mIsAutomatic = false; // nobody has set it, and nobody takes it off
};

inline constexpr EntityId kGroundMark = 502;
inline constexpr f32 kTagFadeTime = 0.25f; // seconds, of appearing and hiding

Span<const TagMarker> GetTagMarkers();
const TagMarker *FindTagMarker(EntityId target);
/// Whom or what he may mark. In missions friends have his team; in matches all players have the same.
bool IsEnemyOf(const ActorClient &player, const PhysicalObjectClient &target);
/// Where his sign stands, with or without one.
Vector3 FindTagAnchor(const PhysicalObjectClient &target);
/// Nothing when he has one already. isPlayers: somebody has asked for it.
void AddTag(EntityId target, EntityId tagger, bool isRemote, bool isPlayers);
void RemoveTag(EntityId target);
/// In place of the last one.
void PlaceGroundMarker(const Vector3 &position);

/// Of the local player.
class TaggingObject
{
public:
    explicit TaggingObject(EntityId owner) : mOwner(owner) {}

    void LoadTaggingTuning();
    /// All signs go.
    void ResetTagging();
    /// Each frame: the signs follow their targets, and go when their time is over.
    void UpdateMarkers(const ActorClient *character);
    /// Each frame that he controls his character.
    void UpdateTagging(const PlayerController &controller, const ActorClient &character);
    /// From another player.
    void HandleTagMessage(const TagPayload &tag, EntityId character) const;

    /// Whom he looks at through the binoculars.
    EntityId GetLookTarget() const { return mLookTarget; }

private:
    void TagAction(const PlayerController &controller);
    void SendTagMessage(EntityId target, bool isTagged) const;

    const EntityId mOwner;
    EntityId mLookTarget = kNoEntity;
    f32 mLookTime = 0; // seconds that he looks at this one
    bool mIsFireArmed = false;
};

/// For the page of the binoculars.
struct TaggingDisplay
{
    static constexpr u32 kRowCount = 6;

    bool mIsTagging = false; // he looks through the binoculars
    bool mIsLookingAtTag = false;
    f32 mTagTimer = 0; // 0 to 1, of what there is to say about him
    bool mShowsRow[kRowCount] = {};
    f32 mDistance = 1; // 0 to 1, at 50 metres
};
extern TaggingDisplay gTaggingDisplay;
}
