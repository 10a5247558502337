#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "effects/effects.h"
#include "entity/messages/entity_message.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/objects/pickup_records.h"
#include "game/objects/thing_attributes.h"
#include "game/weapons/item_definition.h"
#include "physics/collision/sweep.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
bool (*gIsCollectibleFound)(i32 index) = nullptr;

static constinit ClassInstanceTable<PickupObjectClient> sPickups{32};

// Of flags.
static constexpr NameHash kFlagMarkers[2][2] = {{0xC28D08EA, 0xA403E5BC}, {0x86608849, 0xE593789B}}; // away and at home
static constexpr f32 kFlagHeight = 0.05f; // metres above the ground

const ClassInstanceTable<PickupObjectClient> &GetPickupClients()
{
    return sPickups;
}

PickupObjectClient::PickupObjectClient(EntityId id) : PhysicalObjectClient(PickupObject::kClass, id)
{
    mBlueprintCategory = kPickupCategory;
    sPickups.AddClassInstance(*this);
}

PickupObjectClient::~PickupObjectClient()
{
    ReleaseEffect(mMarker);
    ReleaseEffect(mGlow);
    sPickups.RemoveClassInstance(*this);
}

/// Collectibles that were found in an earlier game stay hidden, whatever the host says.
void PickupObjectClient::SetTaken(bool isTaken)
{
    const bool isFound = mContent.mKind == PickupKind::Event && mContent.mEventValue >= 0 && gIsCollectibleFound &&
                         gIsCollectibleFound(mContent.mEventValue);
    mIsTaken = isTaken || isFound;
    SetHiddenBit0(mIsTaken);
}

EffectHandle PickupObjectClient::ShowBlueprintEffect(NameHash key) const
{
    const NameHash effect = GetBlueprintInt(FindObjectBlueprint(*this), key, 0);
    return effect ? SpawnEffectAt(GetPosition(), kWorldUp, effect) : kNoEffect;
}

/// Plays the effect of disappearing or coming back. A pickup that is back may glow.
void PickupObjectClient::ShowChange()
{
    ReleaseEffect(mGlow);
    if (!mIsTaken)
    {
        mGlow = ShowBlueprintEffect(0xD180E532);
    }
    ShowBlueprintEffect(mIsTaken ? 0x62358047 : 0x485710BD);
}

void PickupObjectClient::RefreshTeamLook()
{
    ApplyTeamLook();
    StartMarker();
}

void PickupObjectClient::ApplyTeamLook()
{
    const PlayerObjectBase *player = GetLocalPlayerObject();
    const PlayerInfoRecord *record = player ? FindPlayerRecord(player->GetId()) : nullptr;
    const bool isTag = mContent.mKind == PickupKind::Tag;
    if (!record || (!isTag && mContent.mKind != PickupKind::Flag))
    {
        return;
    }
    mIsOwn = isTag && gGameSettings.mMode == GameMode::TagHarvest ? player->GetId() == mContent.mOwner
                                                                  : record->mTeamSlot == i32(mContent.mTeam);
    const NameHash model = GetBlueprintInt(
        FindObjectBlueprint(*this), mIsOwn ? PickupAttribute::kOwnLook : PickupAttribute::kOthersLook, 0);
    if (model)
    {
        SetModelParts({model, 0, 0});
    }
}

void PickupObjectClient::StartMarker()
{
    const bool isTag = mContent.mKind == PickupKind::Tag;
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    ReleaseEffect(mMarker);
    if (!blueprint || (!isTag && (mContent.mKind != PickupKind::Flag || mContent.mTeam == kNoPickupTeam)))
    {
        return;
    }
    mMarkerHeight = isTag ? GetBlueprintFloat(blueprint, PickupAttribute::kTagMarkerHeight, 0) : kFlagHeight;
    const bool isAtHome = mContent.mIsAtHome && !mIsTaken;
    const NameHash effect =
        GetBlueprintInt(blueprint, isTag ? PickupAttribute::kTagMarker : kFlagMarkers[mIsOwn][isAtHome], 0);
    if (effect)
    {
        constexpr f32 kNear = 0.1f; // metres to the ground
        const Vector3 place = GetPosition() + kWorldUp * mMarkerHeight;
        Vector3 ground;
        const bool isTilted = !isTag && ProbeDistance(place, kNear, kWorldDown, 4, kNoBody, 0, &ground, true) <= kNear;
        mMarker = SpawnEffect(place, isTilted ? BasisFromAxis(ground) : Matrix3(), effect);
        MoveMarker();
    }
}

/// Moves the marker with the pickup, and hides it once somebody has that. A flag's base stays marked.
void PickupObjectClient::MoveMarker()
{
    SetEffectPosition(mMarker, GetPosition() + kWorldUp * mMarkerHeight);
    SetEffectHidden(mMarker, IsHidden() && !mContent.mIsAtHome);
}

void PickupObjectClient::ReadSpawnData(Stream &stream, f32 time)
{
    const bool isTaken = ReadStreamU32(stream) & 1;
    PhysicalObjectClient::ReadSpawnData(stream, time);
    ReadRecord(stream, mContent);
    SetTaken(isTaken);
    RefreshTeamLook();
    if (mContent.mKind == PickupKind::Refill && MakeOwnBody(BodyKind::Fixed))
    {
        const i32 shapeKind = GetBlueprintInteger(FindObjectBlueprint(*this), ThrownAttribute::kShapeKind, 0);
        GetClientBody()->SetPhysicsBodyShapeKind(static_cast<BodyShapeKind>(shapeKind));
    }
}

void PickupObjectClient::Update()
{
    PhysicalObjectClient::Update();
    if (IsIdle())
    {
        Rest();
    }
}

bool PickupObjectClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::ClassState)
    {
        return PhysicalObjectClient::HandleMessage(message);
    }
    if (const auto *payload = message.GetPayload<PickupStatePayload>())
    {
        const PickupStatePayload state = *payload;
        ApplyClassState(state.mObject, message.mTimeStamp);
        const bool wasTaken = mIsTaken, wasAtHome = mContent.mIsAtHome;
        SetTaken(state.mState & 1);
        if (mIsTaken != wasTaken)
        {
            ShowChange();
        }
        if (mContent.mKind == PickupKind::Tag)
        {
            mContent.mQuantity = state.mTags;
        }
        mContent.mIsAtHome = state.mIsAtHome & 1;
        mIsTaken != wasTaken || mContent.mIsAtHome != wasAtHome ? StartMarker() : MoveMarker();
    }
    return true;
}
}
