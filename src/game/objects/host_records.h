#pragma once

// What the host tells all other machines at once, packed in bits: an effect that is to be seen, and what has changed of
// things that no state is sent of. Layouts can't change. What a reader gives for a damaged stream is of its range.

#include "core/maths/vector.h"

namespace Kovra
{
class BitReader;
class BitWriter;

/// MessageId::EffectEvent.
struct EffectEvent
{
    NameHash mEffect = 0;
    u8 mVariant = 0; // to 127
    f32 mScale = 1;  // to 10
    f32 mAngle = 0;  // radians, about its direction
    Vector3 mPosition;
    Vector3 mDirection;
    Vector3 mSide; // zero: none was said
};
void WriteEffectEvent(BitWriter &writer, const EffectEvent &event);
EffectEvent ReadEffectEvent(BitReader &reader);

struct ObjectChange
{
    enum Flag : u32
    {
        HasValue = 1 << 26,
        HasSource = 1 << 27,
        // Without those two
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

/// One to kMostObjectChanges.
void WriteObjectChanges(BitWriter &writer, Span<const ObjectChange> changes);
/// Gives back how many there are.
u32 ReadObjectChanges(BitReader &reader, ObjectChange (&outChanges)[kMostObjectChanges]);

/// Start-up: this machine shows the effects that its host tells of.
void StartEffectEvents();
}
