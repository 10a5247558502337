#pragma once

// A zone that two teams fight over. Only domination matches use it; in other games it stays disabled.

#include "core/containers/dynamic_string.h"
#include "core/maths/vector.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "game/characters/character_types.h"
#include "game/objects/team_beams.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// How a zone looks while a side holds it.
struct ZoneLook
{
    Vector4 mColour{1, 1, 1, 25}; // alpha: range of the light, in metres
    u32 mValue = 0;
    f32 mScale = 1;
    f32 mOffset = 0;
    DynamicString mName;
};

struct ZoneData
{
    static constexpr u32 kSides = 2;

    ZoneData();
    void TransferFields(RecordFields &fields) const;

    u32 mKind = 0;
    Vector3 mPosition;
    ZoneLook mLooks[kSides], mOtherLooks[kSides];
    f32 mRadius = 5, mHeight = 0.5f; // metres
    f32 mOtherRadius = 5, mOtherHeight = 0.5f;
    f32 mNear = 0.1f, mFar = 25;
    u32 mCount = 4;
};

class ControlledZone final : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x8023;

    explicit ControlledZone(EntityId id);

    bool ContainsPoint(const Vector3 &point) const;

    bool IsSaved() const override { return true; }
    bool HasClientClass() const override { return true; }
    bool GetPosition(Vector3 &outPosition) const override;
    void ReplicateState(EntityId player, bool reliable) override;
    void TransferFields(RecordFields &fields) const override;

    /// Sets a team or kNoTeam, and tells all machines.
    void SetOwner(i32 team);

    ZoneData mData;
    bool mIsForSide[ZoneData::kSides] = {true, true};
    bool mExtraFlag = false;
    EntityId mZoneOwner = kNoEntity;

private:
    void TellOwner() const;

    i32 mTeam = kNoTeam;
};

class ControlledZoneClient final : public ClientObject
{
public:
    explicit ControlledZoneClient(EntityId id) : ClientObject(ControlledZone::kClass, id) { JoinClientUpdateList(); }

    const ZoneData &GetData() const { return mData; }
    i32 GetOwner() const { return mTeam; }

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override { mBeams.Update(mData.mPosition, mTeam); }

private:
    ZoneData mData;
    i32 mTeam = kNoTeam;
    TeamBeams mBeams; // visible from everywhere
};
}
