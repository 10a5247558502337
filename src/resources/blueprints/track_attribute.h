#pragma once

#include "core/maths/curve.h"

namespace Kovra
{
/// A curve whose kind of value only its data knows.
class TrackAttribute
{
public:
    virtual ~TrackAttribute() = default;

    /// f32, Vector2, Vector3 or Vector4. Null when the values are others.
    template <class Value>
    const Curve<Value> *GetTrack() const;

protected:
    /// The floats of a value. Stored.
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

/// One that belongs to a category. Null when there is none. Valid until a load replaces the category.
const TrackAttribute *FindBlueprintTrack(NameHash category, NameHash name);

/// Reads the track. Null, and nothing is read, for a number that is no kind.
[[nodiscard]] TrackAttribute *CreateTrackAttribute(u32 kind, Stream &stream);
}
