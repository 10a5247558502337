#pragma once

#include "entity/classes/nodes/node.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// A place with a noise loud enough to mask other sounds.
class SoundMasker final : public Node
{
public:
    static constexpr u16 kClass = 0x8014;

    explicit SoundMasker(EntityId id) : Node(kClass, id) {}

    bool ContainsPoint(const Vector3 &point) const { return mVolume.ContainsPoint(point); }

    void TransferFields(RecordFields &fields) const override;

    // For level designers; the game only stores these values.
    VolumeShapeSet mVolume;
    u32 mValue = 0;
    bool mFlag = false;
    f32 mScale = 1;
    EntityId mSource = kNoEntity;
    u32 mExtra = 0;
};
}
