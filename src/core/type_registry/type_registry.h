#pragma once

// Families of small classes that data files name by a number. Each family has one table of its classes:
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
// The numbers stand in data files; 0 is no object. typed_object.h has the form in which objects are stored.

#include "core/types.h"

#include <new>

namespace Kovra
{
// Both give null when there is no memory.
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

/// Any thread.
template <class Family>
class TypeRegistry
{
public:
    /// The table must outlive the registry. The first of two rows with the same number counts.
    template <u32 N>
    explicit constexpr TypeRegistry(const TypeFactory<Family> (&factories)[N]) : mFactories(factories)
    {
    }

    /// Null when there is none.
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

    // Both give an object that belongs to the caller, or null when the number isn't in the table.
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
