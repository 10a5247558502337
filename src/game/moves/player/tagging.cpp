#include "game/moves/player/tagging.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_info.h"
#include "game/moves/player/player_controller.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr NameHash kCategory = HashName("Tagging");

namespace
{
struct TaggingTuning
{
    f32 mRevealTime = 1; // seconds until all details of a target are shown
    f32 mMarkerTime = 5;
    NameHash mShowSound = 0, mHideSound = 0;
    f32 mWaveTime = 120; // seconds until the rest of a wave is marked
    i32 mLastHelpedWave = 5;
};
}

TaggingDisplay gTaggingDisplay;
static TaggingTuning sTuning;
static DynamicArray<TagMarker> sMarkers;

/// In matches the rules decide.
static bool IsTaggingAllowed()
{
    return !IsAdversarialGame() || gGameSettings.mOptions.mTagging;
}

Span<const TagMarker> GetTagMarkers()
{
    return sMarkers;
}

static TagMarker *FindMarker(EntityId target)
{
    for (TagMarker &marker : sMarkers)
    {
        if (marker.mTarget == target)
        {
            return &marker;
        }
    }
    return nullptr;
}

const TagMarker *FindTagMarker(EntityId target)
{
    return FindMarker(target);
}

/// Returns a place above his head, or above the vehicle's roof.
Vector3 FindTagAnchor(const PhysicalObjectClient &target)
{
    if (const ActorClient *character = FindActorClient(target.GetId()))
    {
        constexpr f32 kStanding = 2, kLow = 1.4f, kLying = 0.7f; // metres
        const f32 height = character->IsStanding() ? kStanding : character->IsCrouched() ? kLow : kLying;
        return character->GetPosition() + kWorldUp * height;
    }
    const PhysicsComponent *body = target.GetPhysicsComponent();
    if (!body)
    {
        return target.GetPosition();
    }
    const Bounds box = body->GetPhysicsBodyBounds();
    return box.GetCentre() + kWorldUp * box.GetHalfExtents().y;
}

bool IsEnemyOf(const ActorClient &player, const PhysicalObjectClient &target)
{
    return IsAdversarialGame() ? target.IsHostile() : target.GetTeam() != player.GetTeam();
}

/// Returns the target if it is a character on his feet, or a vehicle that still drives. Else returns null.
static PhysicalObjectClient *FindTarget(EntityId id)
{
    const ActorClient *character = FindActorClient(id);
    PhysicalObjectClient *object = FindPhysicalObjectClient(id);
    const bool isThere =
        character ? character->IsAlive() && !character->IsDowned()
                  : object && object->IsDrivenObject() && !static_cast<const VehicleClient *>(object)->IsDestroyed();
    return isThere ? object : nullptr;
}

static void PlayTagSound(NameHash event)
{
    PlaySound({.mEvent = FindSoundEvent(event)});
}

void AddTag(EntityId target, EntityId tagger, bool isRemote, bool isPlayers)
{
    const PhysicalObjectClient *object = FindTarget(target);
    if (!object || !IsTaggingAllowed() || FindMarker(target))
    {
        return;
    }
    PlayTagSound(sTuning.mShowSound);
    sMarkers.GrowAndAppend({.mTarget = target,
                            .mTagger = tagger,
                            .mAnchor = FindTagAnchor(*object),
                            .mTimeLeft = sTuning.mMarkerTime,
                            .mIsRemote = isRemote,
                            .mIsAutomatic = !isRemote && !isPlayers});
}

static void Hide(TagMarker &marker)
{
    if (marker.mState != TagMarker::State::Hiding)
    {
        marker.mState = TagMarker::State::Hiding;
        marker.mStateTime = 0;
        PlayTagSound(sTuning.mHideSound);
    }
}

static void Forget(EntityId target)
{
    for (u32 i = sMarkers.GetCount(); i-- != 0;)
    {
        if (sMarkers[i].mTarget == target)
        {
            sMarkers.RemoveArrayElements(i);
        }
    }
}

void RemoveTag(EntityId target)
{
    Forget(target);
}

void MarkRestOfWave(const ActorClient &player, i32 wave, f32 seconds)
{
    if (wave < 1 || wave > sTuning.mLastHelpedWave || seconds < sTuning.mWaveTime)
    {
        return;
    }
    for (const ActorClient *character : GetActorClients())
    {
        if (IsEnemyOf(player, *character))
        {
            AddTag(character->GetId(), player.GetPlayerId(), false, false);
        }
    }
}

void PlaceGroundMarker(const Vector3 &position)
{
    Forget(kGroundMark);
    if (IsTaggingAllowed())
    {
        sMarkers.GrowAndAppend({.mTarget = kGroundMark, .mAnchor = position, .mTimeLeft = sTuning.mMarkerTime});
    }
}

void TaggingObject::LoadTaggingTuning()
{
    const Blueprint *data = FindBlueprint(kCategory, IsAdversarialGame() ? kMatchTaggingTuning : kTaggingTuning);
    sTuning = {GetBlueprintFloat(data, 0x22F07CF8, 1),
               GetBlueprintFloat(data, kTagSignTime, 5),
               NameHash(GetBlueprintInt(data, HashName(kTagShowSound), 0)),
               NameHash(GetBlueprintInt(data, HashName(kTagHideSound), 0)),
               GetBlueprintFloat(data, 0xC48168D8, 120),
               GetBlueprintInteger(data, 0x2170E140, 5)};
}

void TaggingObject::ResetTagging()
{
    sMarkers.ClearBuffer();
    gTaggingDisplay = {};
    mLookTarget = kNoEntity;
    mLookTime = 0;
    mIsFireArmed = false;
}

/// Returns false if the marker has faded out.
static bool UpdateMarker(TagMarker &marker, f32 time)
{
    marker.mStateTime += time;
    if (marker.mState == TagMarker::State::Hiding)
    {
        return marker.mStateTime < kTagFadeTime;
    }
    if (marker.mState == TagMarker::State::Appearing && marker.mStateTime >= kTagFadeTime)
    {
        marker.mState = TagMarker::State::Shown;
    }
    marker.mTimeLeft -= marker.mIsAutomatic ? 0 : time; // such a marker lasts as long as its target
    const PhysicalObjectClient *target = FindTarget(marker.mTarget);
    if (marker.mTimeLeft <= 0 || (!target && marker.mTarget != kGroundMark))
    {
        Hide(marker);
    }
    else if (target)
    {
        marker.mAnchor = FindTagAnchor(*target);
    }
    return true;
}

void TaggingObject::UpdateMarkers(const ActorClient *character)
{
    constexpr f32 kFar = 50; // metres
    for (u32 i = sMarkers.GetCount(); i-- != 0;)
    {
        if (!UpdateMarker(sMarkers[i], gFrameTimer.mScaledFrameTime))
        {
            const TagMarker gone = sMarkers[i];
            sMarkers.RemoveArrayElements(i);
            const bool isLevels = gone.mTagger == kNoEntity && RunsEntities();
            if (gone.mTarget != kGroundMark && (isLevels || (!gone.mIsRemote && !gone.mIsAutomatic)))
            {
                SendTagMessage(gone.mTarget, false); // so that it can be marked again
            }
        }
    }
    const TagMarker *looked = character ? FindMarker(mLookTarget) : nullptr;
    gTaggingDisplay.mIsLookingAtTag = looked != nullptr;
    gTaggingDisplay.mDistance = looked ? ClampToUnit(Length3(looked->mAnchor - character->GetPosition()) / kFar) : 1;
}

/// Returns true if nothing stands between the player's eyes and the target.
static bool IsInSight(const Vector3 &eyes, const Vector3 &place, const ActorClient &player, EntityId target)
{
    RayQuery query;
    query.mStart = eyes;
    query.mDirection = place - eyes;
    query.mLength = NormaliseVector3(query.mDirection);
    query.mIgnoredEntity = player.GetId();
    RayHit hit;
    return !CastRay(query, hit) || hit.mEntity == target;
}

namespace
{
/// The part of a target that he has to look at.
struct TagBody
{
    Vector3 mMiddle;
    f32 mHalfWidth; // metres
};
}

static TagBody GetTagBody(const PhysicalObjectClient &target)
{
    constexpr f32 kChest = 1.2f, kHalfWidth = 0.5f; // metres
    if (const ActorClient *character = FindActorClient(target.GetId()))
    {
        return {target.GetPosition() + kWorldUp * (character->IsStanding() ? kChest : kChest / 2), kHalfWidth};
    }
    const PhysicsComponent *body = target.GetPhysicsComponent();
    const Bounds box = body ? body->GetPhysicsBodyBounds() : Bounds{{0, 0}, {0, 0}, {0, 0}};
    const Vector3 half = box.GetHalfExtents();
    return {box.GetCentre(), std::min(half.x, half.z)};
}

/// Finds the enemy closest to the middle of the picture. Characters come before vehicles.
static EntityId FindLookTarget(const ActorClient &player, const ThirdPersonCamera &camera)
{
    constexpr f32 kInexactness = 0.008f; // of the distance
    EntityId found = kNoEntity;
    bool isVehicle = true;
    f32 best = 1e30f;
    for (const PhysicalObjectClient *other : GetPhysicalObjectClients())
    {
        const bool mayBeTagged = other->GetClassId() == kActorClass || other->IsDrivenObject();
        if (!mayBeTagged || other == &player || !IsEnemyOf(player, *other) || !FindTarget(other->GetId()))
        {
            continue;
        }
        const TagBody body = GetTagBody(*other);
        const Vector3 way = body.mMiddle - camera.mPosition;
        const f32 ahead = Dot3(way, camera.mLookDirection);
        const f32 aside = Length3(way - camera.mLookDirection * ahead);
        const bool isNearer = other->IsDrivenObject() == isVehicle ? aside / ahead < best : isVehicle;
        if (ahead > 0 && aside < body.mHalfWidth + ahead * kInexactness && isNearer &&
            IsInSight(camera.mPosition, body.mMiddle, player, other->GetId()))
        {
            best = aside / ahead;
            found = other->GetId();
            isVehicle = other->IsDrivenObject();
        }
    }
    return found;
}

void TaggingObject::UpdateTagging(const PlayerController &controller, const ActorClient &character)
{
    const ThirdPersonCamera *camera = character.GetCharacterCamera();
    const bool looks = camera && controller.mViewMode == ViewMode::Binoculars;
    const EntityId before = mLookTarget;
    mLookTarget = looks && IsTaggingAllowed() ? FindLookTarget(character, *camera) : kNoEntity;
    const bool goesOn = mLookTarget != kNoEntity && mLookTarget == before;
    mLookTime = goesOn ? mLookTime + gFrameTimer.mScaledFrameTime : 0;
    TaggingDisplay &display = gTaggingDisplay;
    display.mIsTagging = looks;
    display.mTagTimer = sTuning.mRevealTime > 0 ? ClampToUnit(mLookTime / sTuning.mRevealTime) : 1;
    // In a match marks can't be removed, so there is nothing more to say about a marked target.
    const bool isDone = IsAdversarialGame() && FindMarker(mLookTarget);
    for (u32 row = 0; row < TaggingDisplay::kRowCount; ++row)
    {
        display.mShowsRow[row] = mLookTarget != kNoEntity && !isDone &&
                                 display.mTagTimer * TaggingDisplay::kRowCount >= static_cast<f32>(row + 1);
    }
    if (looks)
    {
        TagAction(controller);
    }
    else
    {
        mIsFireArmed = false;
    }
}

/// Marks or unmarks the target, once per key press.
void TaggingObject::TagAction(const PlayerController &controller)
{
    const bool isFiring = controller.IsHeld(PlayerAction::Fire);
    if (!isFiring || mLookTarget == kNoEntity)
    {
        mIsFireArmed = mIsFireArmed || !isFiring;
        return;
    }
    if (!mIsFireArmed)
    {
        return;
    }
    mIsFireArmed = false;
    const TagMarker *marker = FindMarker(mLookTarget);
    if (!marker)
    {
        AddTag(mLookTarget, mOwner, false, true);
        AddToStatistic(Statistic::Tags, 1);
        SendTagMessage(mLookTarget, true);
    }
    else if (!marker->mIsAutomatic && !IsAdversarialGame())
    {
        RemoveTag(mLookTarget);
        SendTagMessage(mLookTarget, false);
    }
}

void TaggingObject::SendTagMessage(EntityId target, bool isTagged) const
{
    constexpr u32 kTagged = 3;
    const TagPayload tag{.mTarget = target, .mTagger = mOwner, .mFlags = isTagged ? kTagged : 0};
    if (EntityMessage *message = CreateEntityMessage(MessageId::Tag, tag))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = mOwner;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

/// Returns true for marks by another team: in team matches they aren't shared.
static bool IsOtherTeam(EntityId tagger, EntityId player)
{
    const PlayerInfoRecord *other = FindPlayerRecord(tagger);
    const PlayerInfoRecord *own = FindPlayerRecord(player);
    return IsTeamGameType(gGameSettings.mMode) && other && own && other->mTeamSlot != own->mTeamSlot;
}

void TaggingObject::HandleTagMessage(const TagPayload &tag, EntityId character) const
{
    constexpr u32 kIsTagged = 1, kIsPlayers = 2, kIsPlace = 4;
    if (tag.mTagger == mOwner || tag.mTarget == character)
    {
        return;
    }
    if (tag.mFlags & kIsPlace)
    {
        PlaceGroundMarker(tag.mPosition);
    }
    else if (IsOtherTeam(tag.mTagger, mOwner))
    {
        return;
    }
    else if (tag.mFlags & kIsTagged)
    {
        AddTag(tag.mTarget, tag.mTagger, true, (tag.mFlags & kIsPlayers) != 0);
    }
    else
    {
        RemoveTag(tag.mTarget);
    }
}
}
