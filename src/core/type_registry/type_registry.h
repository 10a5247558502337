#pragma once

// Families of small classes that data files identify by a number. Each family has one table of its classes:
//
//     class Condition
//     {
//     public:
//         virtual ~Condition() = default;
//         virtual u32 GetTypeId() const = 0;
//         virtual bool Read(Stream &stream);
//         virtual bool Write(Stream &stream) const;
//     };
//
//     static constexpr TypeFactory<Condition> kConditions[] = {
//         MakeTypeFactory<Condition, PartIsBroken>(0x1b2c3d4e),
//     };
//     constexpr TypeRegistry<Condition> ConditionRegistry(kConditions);
//
// The numbers are stored in data files; 0 means no object. For the format of stored objects see typed_object.h.

#include "core/types.h"

#include <new>

namespace Kovra
{
// Both functions return null if out of memory.
template <class Family>
struct TypeFactory
{
    u32 mTypeId;
    Family *(*mCreate)();
    Family *(*mCloneFrom)(const Family &object);
};

template <class Family, class Type>
constexpr TypeFactory<Family> MakeTypeFactory(u32 typeId)
{
    return {typeId,
            []() -> Family * { return new (std::nothrow) Type; },
            [](const Family &object) -> Family *
            { return new (std::nothrow) Type(static_cast<const Type &>(object)); }};
}

/// Thread-safe.
template <class Family>
class TypeRegistry
{
public:
    /// The table must outlive the registry. If two rows have the same number, the first one counts.
    template <u32 N>
    explicit constexpr TypeRegistry(const TypeFactory<Family> (&factories)[N]) : mFactories(factories)
    {
    }

    /// Returns null if there is no such class.
    const TypeFactory<Family> *FindTypeFactory(u32 typeId) const
    {
        for (const TypeFactory<Family> &factory : mFactories)
        {
            if (factory.mTypeId == typeId)
            {
                return &factory;
            }
        }
        return nullptr;
    }

    // Both return an object that the caller owns, or null if the number isn't in the table.
    [[nodiscard]] Family *CreateRegisteredObject(u32 typeId) const
    {
        const TypeFactory<Family> *factory = FindTypeFactory(typeId);
        return factory ? factory->mCreate() : nullptr;
    }
    [[nodiscard]] Family *CloneRegisteredObject(const Family &object) const
    {
        const TypeFactory<Family> *factory = FindTypeFactory(object.GetTypeId());
        return factory ? factory->mCloneFrom(object) : nullptr;
    }

private:
    Span<const TypeFactory<Family>> mFactories;
};
}
