#pragma once

#include "core/maths/curve.h"

namespace Kovra
{
/// A curve whose value type is decided by its data.
class TrackAttribute
{
public:
    virtual ~TrackAttribute() = default;

    /// Value is f32, Vector2, Vector3 or Vector4. Returns null if the curve has another type.
    template <class Value>
    const Curve<Value> *GetTrack() const;

protected:
    /// kind: number of floats in a value. Stored.
    explicit TrackAttribute(u32 kind) : mKind(kind) {}

private:
    const u32 mKind;
};

template <class Value>
class TrackAttributeOf final : public TrackAttribute
{
public:
    static constexpr u32 kKind = sizeof(Value) / sizeof(f32);

    TrackAttributeOf() : TrackAttribute(kKind) {}

    Curve<Value> mTrack;
};

template <class Value>
const Curve<Value> *TrackAttribute::GetTrack() const
{
    using Kind = TrackAttributeOf<Value>;
    return mKind == Kind::kKind ? &static_cast<const Kind *>(this)->mTrack : nullptr;
}

/// Returns a curve that belongs to a category, or null if there is none. Valid until a load replaces the category.
const TrackAttribute *FindBlueprintTrack(NameHash category, NameHash name);

/// Reads the track. Returns null, and reads nothing, if the kind is unknown.
[[nodiscard]] TrackAttribute *CreateTrackAttribute(u32 kind, Stream &stream);
}
