#pragma once

// Bit-packed records that the host sends to all other machines at once: effects to show, and changes to objects without
// a replicated state. Layouts can't change. Values read from a damaged stream stay within their ranges.

#include "core/maths/vector.h"

namespace Kovra
{
class BitReader;
class BitWriter;

/// Payload of MessageId::EffectEvent.
struct EffectEvent
{
    NameHash mEffect = 0;
    u8 mVariant = 0; // to 127
    f32 mScale = 1;  // to 10
    f32 mAngle = 0;  // radians, about its direction
    Vector3 mPosition;
    Vector3 mDirection;
    Vector3 mSide; // zero: not given
};
void WriteEffectEvent(BitWriter &writer, const EffectEvent &event);
EffectEvent ReadEffectEvent(BitReader &reader);

struct ObjectChange
{
    enum Flag : u32
    {
        HasValue = 1 << 26,
        HasSource = 1 << 27,
        // Only without the two above
        HasPosition = 1 << 28,
        HasDirection = 1 << 29,
        HasWeight = 1 << 30,
    };
    static constexpr u16 kNoPart = 15;

    u32 mObject = 0;
    u32 mMember = 0;
    u32 mKind = 0; // to 7
    u32 mFlags = 0;
    u32 mValue = 0;  // with HasValue
    f32 mWeight = 1; // 0 to 1, with HasValue or HasWeight
    u32 mSource = 0; // with HasSource, like the part
    u16 mPart = kNoPart;
    Vector3 mPosition;  // with any of HasValue, HasSource and HasPosition
    Vector3 mDirection; // with HasSource or HasDirection
};
inline constexpr u32 kMostObjectChanges = 32;

/// Writes 1 to kMostObjectChanges changes.
void WriteObjectChanges(BitWriter &writer, Span<const ObjectChange> changes);
/// Returns the number of changes, or 0 if the stream is damaged.
u32 ReadObjectChanges(BitReader &reader, ObjectChange (&outChanges)[kMostObjectChanges]);

/// Start-up: shows the effects that the host sends.
void StartEffectEvents();
}
