#pragma once

// A copy of somebody's model that stands where he was. It is seen from afar and gone when a player comes near.
//
//     ghost.Show(character, position, rotation);
//     ghost.Hide();

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
class ModelInstance;
class ObjectEffect;

/// Payload of MessageId::ClassState: the layout can't change.
struct GhostImageState
{
    u32 mIsVisible = 0;
    EntityId mSource = kNoEntity;
    Quaternion mRotation;
    Vector3 mPosition;
};
static_assert(sizeof(GhostImageState) == 36);

class GhostImage final : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x8011;

    explicit GhostImage(EntityId id);

    /// In the pose that he has now.
    void Show(EntityId source, const Vector3 &position, const Quaternion &rotation);
    void Hide();

    bool HasClientClass() const override { return true; }
    bool IsSaved() const override { return true; } // and comes back hidden
    bool GetPosition(Vector3 &outPosition) const override;
    void ReplicateState(EntityId player, bool reliable) override;
    void SendState() override;

private:
    GhostImageState mState;
};

class GhostImageClient final : public PlacedClientObject
{
public:
    explicit GhostImageClient(EntityId id) : PlacedClientObject(GhostImage::kClass, id) {}
    ~GhostImageClient() override;

    /// Null until its source had one.
    const ModelInstance *GetModel() const { return mModel; }

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;

    void UpdatePose() override;
    bool IsDrawn() const override;
    void GetBounds(Bounds &outBounds) const override;

private:
    void ApplyState(const GhostImageState &state);
    void CopySource(EntityId source);
    void SetFar(bool isFar);

    ModelInstance *mModel = nullptr;
    ObjectEffect *mEffect = nullptr; // lets it come and go; null: it does so at once
    bool mIsShown = false;
    bool mIsFar = false; // from all players
};
}
