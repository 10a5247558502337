#pragma once

// Members of compounds that do one small job each.

#include "physics/joints.h"
#include "world/object_templates.h"
#include "world/world_object.h"

namespace Kovra
{
/// Switches its compound on and off at random.
class ToggleObject final : public WorldObject
{
public:
    static constexpr u32 kToggleEvent = 0x50AE6C11;

    ToggleObject(ToggleTemplate &objectTemplate, ContainerRecord &record) : WorldObject(objectTemplate, record) {}
    ~ToggleObject() override;

    const ToggleTemplate &GetTemplate() const { return static_cast<const ToggleTemplate &>(mTemplate); }
    void Attach(WorldObject *outer, AttachContext &context) override;
    void HandleEvent(u32 event) override;
};

/// Changes the lights, shafts and coronas of its compound over time.
class ColourCurveObject final : public WorldObject
{
public:
    ColourCurveObject(ColourCurveTemplate &objectTemplate, ContainerRecord &record);

    const ColourCurveTemplate &GetTemplate() const { return static_cast<const ColourCurveTemplate &>(mTemplate); }
    bool UpdateModulation(ColourModulation &modulation) override;

private:
    f32 GetCurveTime() const;

    f32 mPhase;
    f32 mStartTime;
    u32 mLastFrame = ~0u;
    ColourModulation mModulation;
};

/// Current health of the compound.
class ValueObject final : public WorldObject
{
public:
    ValueObject(ValueTemplate &objectTemplate, ContainerRecord &record);

    const ValueTemplate &GetTemplate() const { return static_cast<const ValueTemplate &>(mTemplate); }
    f32 GetValue() const { return mValue; }
    f32 GetPercent() const { return GetTemplate().GetPercent(mValue); }
    void SetValue(f32 value) override;
    void Attach(WorldObject *outer, AttachContext &context) override;

private:
    f32 mValue;
};

/// Payload of MessageId::VolumePulse: an explosion.
struct VolumePulsePayload
{
    Vector3 mPosition;
    NameHash mBlueprint = 0;      // of a blast
    EntityId mSpared = kNoEntity; // not hit
    EntityId mOnly = kNoEntity;   // the only one that is hit; none: all others
};
static_assert(sizeof(VolumePulsePayload) == 24);

/// Triggers an explosion at its position.
class MessagePulseObject final : public WorldObject
{
public:
    static constexpr u32 kPulseEvent = 0x08A547FE;

    MessagePulseObject(MessagePulseTemplate &objectTemplate, ContainerRecord &record);

    const MessagePulseTemplate &GetTemplate() const { return static_cast<const MessagePulseTemplate &>(mTemplate); }
    void Attach(WorldObject *outer, AttachContext &context) override;
    void HandleEvent(u32 event) override;
    bool GoesOffOnce(u32 event) const override;
};

/// Pushes what is in its volume along its own forward axis, and hurts it if the blast's blueprint has damage.
class VolumePulseObject final : public WorldObject
{
public:
    static constexpr u32 kPulseEvent = 0x666307F6;

    VolumePulseObject(VolumePulseTemplate &objectTemplate, ContainerRecord &record);

    const VolumePulseTemplate &GetTemplate() const { return static_cast<const VolumePulseTemplate &>(mTemplate); }
    void Attach(WorldObject *outer, AttachContext &context) override;
    void HandleEvent(u32 event) override;
    bool GoesOffOnce(u32 event) const override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;

private:
    void PushBodies();

    VolumeShapeSet mShapes; // in the world
    bool mHasMoved = true;
};

/// Joins a body of its container to the world, or two of them.
class ConstraintObject final : public WorldObject
{
public:
    static constexpr u32 kBuildEvent = 0x7D70446D;

    ConstraintObject(OneBodyConstraintTemplate &objectTemplate, ContainerRecord &record);
    ~ConstraintObject() override;

    const OneBodyConstraintTemplate &GetTemplate() const
    {
        return static_cast<const OneBodyConstraintTemplate &>(mTemplate);
    }
    /// Returns null if it isn't built or is broken.
    const Joint *GetJoint() const { return FindJoint(mJoint); }
    /// Returns the strength that is left, see JointWearsOut. kBroken: the joint is broken.
    f32 GetStrength() const;
    void SetValue(f32 value) override;
    static constexpr f32 kBroken = -1;

    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void HandleEvent(u32 event) override;

private:
    BodyId FindMemberBody(u32 templateId) const;
    void BuildConstraint();

    JointId mJoint = kNoJoint;
    f32 mStrength;
    bool mHasMoved = false; // since it was built
    bool mIsBuilt = false;
};

/// A volume of the object, for rules and for blocking the AI's paths.
class ShapeVolumeObject final : public WorldObject
{
public:
    ShapeVolumeObject(ShapeVolumeTemplate &objectTemplate, ContainerRecord &record)
        : WorldObject(objectTemplate, record)
    {
    }

    const ShapeVolumeTemplate &GetTemplate() const { return static_cast<const ShapeVolumeTemplate &>(mTemplate); }
    /// Returns the shapes at the object's current place.
    const VolumeShapeSet &GetShapes();
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;

private:
    VolumeShapeSet mShapes;
    bool mHasMoved = true;
};

/// Replaces the set by the template's shapes at a place.
void PlaceShapes(VolumeShapeSet &shapes, const VolumeShapeSet &source, const Vector3 &position,
                 const Matrix3 &orientation);
}
