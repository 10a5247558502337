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
        ShowsElapsedTime = 1, // of a timer, else what remains
        WasTrue = 2,
    };

    explicit ConsoleVar(EntityId id);

    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void ReplicateState(EntityId player, bool reliable) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    DynamicString mName;
    Var::Type mType = Var::Type::Invalid; // never a string; a variable that exists keeps its own
    EntityId mSource = kNoEntity;         // what drives the variable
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

    /// Null when it is bound to none.
    Var *FindVariable() const;

private:
    void ReadCreationData(const EntityMessage &message);

    DeclaredConsoleVariable mVariable;
};

/// When a level ends. Messages can only bind the variables that the level's own records name.
void ForgetDeclaredVariableNames();
}
