#include "entity/classes/logic/console_var.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/core/logic_block.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kNameSize = 256;
constexpr f32 kSendInterval = 0.1f;  // seconds, for values that always change
constexpr i32 kVersionWithValue = 2; // of the record

enum class Operation : u8
{
    Set,
    Add,
    Multiply,
    Toggle,
};

/// Names that the level has declared on this machine: nobody else may name a variable for a message to change.
DynamicArray<NameHash> sDeclaredNames;

/// A variable that the level has changed. Those of the program outlive it.
struct BorrowedVariable
{
    NameHash mName;
    f64 mBefore;
    f64 mNow;
};

DynamicArray<BorrowedVariable> sBorrowed;

AttributeRefValue sRecordBlueprint; // of the entity whose record was read last
}

// Values of variables as numbers. All that they can hold fits.

static f64 GetNumber(const Var &variable)
{
    switch (variable.mType)
    {
    case Var::Type::Bool:
        return *variable.mStorage.mBool;
    case Var::Type::Int:
        return *variable.mStorage.mInt;
    case Var::Type::Float:
        return static_cast<f64>(*variable.mStorage.mFloat);
    default:
        return 0;
    }
}

/// Returns the number as the variable would store it. NaN becomes the minimum.
static f64 FitNumber(const Var &variable, f64 number)
{
    const auto clamp = [number](f64 least, f64 most)
    { return number > least ? (number < most ? number : most) : least; };
    switch (variable.mType)
    {
    case Var::Type::Bool:
        return number != 0;
    case Var::Type::Int:
        return std::rint(clamp(variable.mMinimum.mInt, variable.mMaximum.mInt));
    case Var::Type::Float:
        return static_cast<f64>(static_cast<f32>(clamp(f64{variable.mMinimum.mFloat}, f64{variable.mMaximum.mFloat})));
    default:
        return 0;
    }
}

static void StoreNumber(const Var &variable, f64 number)
{
    if (variable.mChanged && number != GetNumber(variable))
    {
        *variable.mChanged = true;
    }
    switch (variable.mType)
    {
    case Var::Type::Bool:
        *variable.mStorage.mBool = number != 0;
        break;
    case Var::Type::Int:
        *variable.mStorage.mInt = static_cast<i32>(number);
        break;
    case Var::Type::Float:
        *variable.mStorage.mFloat = static_cast<f32>(number);
        break;
    default:
        break;
    }
}

static void ChangeVariable(const Var &variable, const ConsoleValuePayload &change)
{
    const f64 now = GetNumber(variable);
    const f64 value = static_cast<f64>(change.mValue);
    const bool isInt = variable.mType == Var::Type::Int;
    f64 result = now;
    switch (static_cast<Operation>(change.mOperation))
    {
    case Operation::Set:
        result = value;
        break;
    case Operation::Add:
        result = variable.mType == Var::Type::Bool ? now : now + (isInt ? std::rint(value) : value);
        break;
    case Operation::Multiply:
        result = variable.mType == Var::Type::Bool ? now : now * value;
        break;
    case Operation::Toggle:
        result = now == 0;
        break;
    }
    StoreNumber(variable, FitNumber(variable, result));
}

// Entity

ConsoleVar::ConsoleVar(EntityId id) : BaseEntity(kClass, id)
{
    RemoveFromSyncTable(*this);
}

static const ConsoleVarClient *FindClient(EntityId id)
{
    const ClientObject *client = FindClientObject(id);
    const bool isOurs = client && client->GetClassId() == ConsoleVar::kClass;
    return isOurs ? static_cast<const ConsoleVarClient *>(client) : nullptr;
}

/// Returns the variable to which this machine's client half is bound.
static Var *FindVariable(EntityId id)
{
    const ConsoleVarClient *client = FindClient(id);
    return client ? client->FindVariable() : nullptr;
}

/// Returns the variable if the level itself has declared it. Others belong to the program, or to the player.
static const Var *FindOwnVariable(EntityId id)
{
    const ConsoleVarClient *client = FindClient(id);
    return client && client->OwnsVariable() ? client->FindVariable() : nullptr;
}

void ConsoleVar::FollowSource(const Var &variable)
{
    const BaseEntity *source = FindEntity(mSource);
    f32 value;
    bool isCount = false;
    if (source && source->IsKindOf(TimeTrigger::kClass))
    {
        const auto *timer = static_cast<const TimeTrigger *>(source);
        value = mFlags & ShowsElapsedTime ? timer->mPeriod - timer->mRemaining : timer->mRemaining;
    }
    else if (source && source->IsKindOf(CountedTrigger::kClass))
    {
        value = static_cast<f32>(static_cast<const CountedTrigger *>(source)->mCount);
        isCount = true;
    }
    else
    {
        return;
    }
    // Other machines needn't see each frame of a timer.
    const f32 sinceLast = gFrameTimer.mGameClock - mLastSendTime;
    const bool isTooEarly = !isCount && IsNetworkGame() && sinceLast >= 0 && sinceLast < kSendInterval;
    if (isTooEarly || FitNumber(variable, static_cast<f64>(value)) == GetNumber(variable))
    {
        return;
    }
    mLastSendTime = gFrameTimer.mGameClock;
    if (EntityMessage *message = CreateEntityMessage(MessageId::SetConsoleVariable, ConsoleValuePayload{0, {}, value}))
    {
        message->mReliable = isCount;
        SendEntityMessage(*this, message, ToClientObjects);
    }
}

void ConsoleVar::Update()
{
    const Var *variable = FindVariable(GetId());
    if (variable && !variable->mReadOnly && mSource != kNoEntity)
    {
        FollowSource(*variable);
        variable = FindVariable(GetId());
    }
    if (!variable || variable->mType != Var::Type::Bool)
    {
        return;
    }
    const bool isTrue = *variable->mStorage.mBool;
    if (isTrue != ((mFlags & WasTrue) != 0))
    {
        mFlags ^= WasTrue;
        FireEvent(isTrue ? EventTriggered : EventUntriggered);
    }
}

bool ConsoleVar::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::SetConsoleVariable)
    {
        return BaseEntity::HandleMessage(message);
    }
    mLastSendTime = gFrameTimer.mGameClock;
    RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes);
    return true;
}

void ConsoleVar::ReplicateState(EntityId player, bool reliable)
{
    if (player != kNoEntity && FindMachineOfPlayer(player) == 0)
    {
        return; // the level's record has made the client half of this machine
    }
    MemoryStream &stream = GetScratchStream();
    WriteStreamI32(stream, static_cast<i32>(mType));
    WriteStreamU32(stream, mFlags);
    WriteStreamString(stream, mName.GetText());
    SendCreationData(*this, stream, player, reliable);
    const Var *variable = FindOwnVariable(GetId());
    const f32 value = variable ? static_cast<f32>(GetNumber(*variable)) : 0;
    if (EntityMessage *message =
            value != 0 ? CreateEntityMessage(MessageId::SetConsoleVariable, ConsoleValuePayload{0, {}, value})
                       : nullptr)
    {
        message->mAddress = ToClientObjects;
        message->mSecondId = GetId();
        message->mReliable = reliable;
        SendMessageToPlayerMachine(message, player);
    }
}

// Both halves read the level's record; ReadConsoleVarRecord is the client half's reader.

static void TransferName(RecordFields &fields, const DynamicString &name)
{
    const u32 length = fields.Count(name.IsEmpty() ? 0 : name.GetLength() + 1);
    if (fields.IsReading())
    {
        char text[kNameSize] = {};
        const u32 kept = length < kNameSize ? length : kNameSize - 1;
        ReadStreamBytes(fields.GetStream(), kept, text);
        fields.Unused(length - kept);
        fields.Edit(name).AssignText(text[0] ? text : nullptr);
    }
    else
    {
        WriteStreamBytes(fields.GetStream(), length, name.GetText());
    }
    fields.Align();
}

void ConsoleVar::TransferFields(RecordFields &fields) const
{
    const Var *variable = fields.IsReading() ? nullptr : FindOwnVariable(GetId());
    const i32 version = fields.Value(variable ? kVersionWithValue : 1);
    BaseEntity::TransferFields(fields);
    if (version < 0)
    {
        return;
    }
    fields(mType);
    TransferName(fields, mName);
    fields.If(version >= 1, mSource, mFlags);
    if (version >= kVersionWithValue) // for the client half
    {
        variable ? WriteStreamF32(fields.GetStream(), static_cast<f32>(GetNumber(*variable))) : fields.Unused(4);
    }
}

// Client half

Var *ConsoleVarClient::FindVariable() const
{
    return mVariable.mType != Var::Type::Invalid ? FindConsoleVariableByHash(mVariable.mKey) : nullptr;
}

static bool IsDeclared(NameHash name)
{
    return std::find(sDeclaredNames.begin(), sDeclaredNames.end(), name) != sDeclaredNames.end();
}

/// Changes a variable until the level ends.
static void BorrowVariable(const Var &variable, NameHash name, const ConsoleValuePayload &change)
{
    const f64 before = GetNumber(variable);
    ChangeVariable(variable, change);
    auto *borrowed = std::ranges::find(sBorrowed, name, &BorrowedVariable::mName);
    if (borrowed != sBorrowed.end())
    {
        borrowed->mNow = GetNumber(variable);
    }
    else
    {
        sBorrowed.GrowAndAppend({name, before, GetNumber(variable)});
    }
}

void EndVariablesOfLevel()
{
    sDeclaredNames.ClearBuffer();
    for (const BorrowedVariable &borrowed : sBorrowed)
    {
        const Var *variable = FindConsoleVariableByHash(borrowed.mName);
        if (variable && GetNumber(*variable) == borrowed.mNow) // else the player has changed it since
        {
            StoreNumber(*variable, borrowed.mBefore);
        }
    }
    sBorrowed.ClearBuffer();
}

static void ReadEntityBlock(Stream &stream)
{
    BaseEntity entity(ConsoleVar::kClass, kReaderId);
    entity.Read(stream);
    sRecordBlueprint = {entity.mBlueprintCategory, entity.mBlueprintName};
}

void ConsoleVarClient::Read(Stream &stream)
{
    ReadConsoleVarRecord(mVariable, stream, ReadEntityBlock);
    mBlueprintCategory = sRecordBlueprint.mCategory;
    mBlueprintName = sRecordBlueprint.mName;
    if (!IsDeclared(mVariable.mKey) && sDeclaredNames.GrowArray())
    {
        sDeclaredNames.AppendToArray(mVariable.mKey);
    }
    // A variable of the level itself is created again with each checkpoint. It mustn't look as if somebody had changed
    // it.
    const Var *variable = IsReadingSavedState() && mVariable.mOwnsVariable ? FindVariable() : nullptr;
    if (variable && stream.GetReadableBytes() >= sizeof(f32))
    {
        StoreNumber(*variable, FitNumber(*variable, static_cast<f64>(ReadStreamF32(stream))));
    }
}

/// On the entity's own machine, only the entity's own name is accepted, because anybody might have sent another one.
void ConsoleVarClient::ReadCreationData(const EntityMessage &message)
{
    const u8 *payload = static_cast<const u8 *>(message.mPayload);
    MemoryStream names(payload, message.mPayloadSize);
    SkipStreamBytes(names, 8);
    char name[kNameSize];
    ReadStreamString(names, name, kNameSize);
    const BaseEntity *entity = FindEntity(GetId());
    const bool isOwnEntity = entity && entity->GetClassId() == ConsoleVar::kClass;
    const char *ownName = isOwnEntity ? static_cast<const ConsoleVar *>(entity)->mName.GetText() : nullptr;
    const NameHash key = HashName(name);
    if (!names.HasFailed() && ((ownName && HashName(ownName) == key) || IsDeclared(key)))
    {
        MemoryStream stream(payload, message.mPayloadSize);
        ReadConsoleVarRecordPlain(mVariable, stream);
    }
}

bool ConsoleVarClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::CreateClient)
    {
        ReadCreationData(message);
        return true;
    }
    if (message.mId != MessageId::SetConsoleVariable)
    {
        return ClientObject::HandleMessage(message);
    }
    const auto *change = message.GetPayload<ConsoleValuePayload>();
    const Var *variable = FindVariable();
    if (change && variable && !variable->mReadOnly)
    {
        BorrowVariable(*variable, mVariable.mKey, *change);
    }
    return true;
}

extern const EntityClass KovraEntityClass_ConsoleVar = {
    .mId = ConsoleVar::kClass,
    .mName = "KovraEntityClass_ConsoleVar",
    .mCreate = CreateEntity<ConsoleVar>,
    .mOnCreate = CreateClientFromMessage<ConsoleVarClient>,
    .mCreateWithData = CreateClientWithData<ConsoleVarClient>,
};
}
