#pragma once

// A copy of a character's model that stays where the character was. It is visible from afar and vanishes when a player
// comes near.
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

    /// Copies the source's current pose.
    void Show(EntityId source, const Vector3 &position, const Quaternion &rotation);
    void Hide();

    bool HasClientClass() const override { return true; }
    bool IsSaved() const override { return true; } // hidden when it is loaded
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

    /// Null until its source had a model.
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
    ObjectEffect *mEffect = nullptr; // fades it in and out; null: no fading
    bool mIsShown = false;
    bool mIsFar = false; // far from all players
};
}
