#pragma once

#include "core/containers/dynamic_array.h"
#include "core/maths/matrix.h"
#include "entity/core/base_entity.h"

namespace Kovra
{
/// Represents a group of entities that a level places as a unit. Other entities reach the group through its inputs, and
/// the group reaches others through its outputs. State changes of the template also apply to its members.
class Template : public BaseEntity
{
public:
    static constexpr u16 kClass = 34;
    enum Flags : u32
    {
        HasStarted = 1, // the start inputs have fired
    };
    struct Plug
    {
        u32 mKey = 0;
        u16 mLinkSet = kNoLinkSet;
    };

    explicit Template(EntityId id);

    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    /// Fires the start inputs, once.
    void Update() override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    DynamicArray<Plug> mInputs;
    DynamicArray<Plug> mOutputs;
    DynamicArray<EntityId> mMembers;
    DynamicArray<u32> mStartInputs; // keys
    Vector3 mPosition;
    Matrix3 mRotation;
    bool mUnused = false; // preserved in the record
    u32 mFlags = 0;

protected:
    void OnStateChanged(u8 before, u8 now) override;

private:
    void FirePlug(const DynamicArray<Plug> &plugs, u32 key);
    template <class Change>
    void ChangeMembers(Change &&change);
};
}
