#pragma once

// A place that an objective points at. It can follow an object, and can be limited to players inside its volume.

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
template <class T>
class ClassInstanceTable;

class ObjectiveMarker : public BaseEntity
{
public:
    static constexpr u16 kClass = 9;

    explicit ObjectiveMarker(EntityId id);
    ~ObjectiveMarker() override;

    bool HandleMessage(const EntityMessage &message) override;
    bool GetPosition(Vector3 &outPosition) const override;
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;

    Vector3 mPosition;
    EntityId mFollowed = kNoEntity;
    u32 mKind = 0;   // which icon the HUD shows
    u32 mNumber = 0; // preserved in the record
    VolumeShapeSet mVolume;
    bool mHasVolume = false;
};

class ObjectiveMarkerClient : public PlacedClientObject
{
public:
    explicit ObjectiveMarkerClient(EntityId id);
    ~ObjectiveMarkerClient() override;

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void UpdatePose() override {}

    EntityId mFollowed = kNoEntity;
    u32 mKind = 0;
    u32 mNumber = 0;
    VolumeShapeSet mVolume;
    bool mHasVolume = false;

private:
    void Follow(EntityId object);
};

const ClassInstanceTable<ObjectiveMarker> &GetObjectiveMarkers();
const ClassInstanceTable<ObjectiveMarkerClient> &GetObjectiveMarkerClients();
}
