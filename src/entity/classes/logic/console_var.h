#pragma once

#include "core/console/declared_variables.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
/// Ties a level to a console variable, which the level may declare itself. A bool variable fires the events of a
/// trigger. A timer or a counter can drive the variable; so can messages.
class ConsoleVar : public BaseEntity
{
public:
    static constexpr u16 kClass = 74;
    enum Flags : u32
    {
        ShowsElapsedTime = 1, // of a timer; otherwise the remaining time
        WasTrue = 2,
    };

    explicit ConsoleVar(EntityId id);

    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void ReplicateState(EntityId player, bool reliable) override;
    void TransferFields(RecordFields &fields) const override;

    DynamicString mName;
    Var::Type mType = Var::Type::Invalid; // never a string; an existing variable keeps its type
    EntityId mSource = kNoEntity;         // timer or counter that drives the variable
    u32 mFlags = 0;

private:
    void FollowSource(const Var &variable);

    f32 mLastSendTime = 0; // game clock
};

/// Holds the variable on each machine.
class ConsoleVarClient : public ClientObject
{
public:
    explicit ConsoleVarClient(EntityId id) : ClientObject(ConsoleVar::kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;
    void Read(Stream &stream) override;

    /// Returns null if it isn't bound to a variable.
    Var *FindVariable() const;
    /// Returns true if the level has declared the variable, which ends with it.
    bool OwnsVariable() const { return mVariable.mOwnsVariable; }

private:
    void ReadCreationData(const EntityMessage &message);

    DeclaredConsoleVariable mVariable;
};

/// Called when a level ends. Gives back what it has changed in the program's own variables, and forgets the names that
/// it has declared.
void EndVariablesOfLevel();
}
