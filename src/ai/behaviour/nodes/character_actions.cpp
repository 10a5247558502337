// Actions that change a character in one step: 1006 switches weapons, 1011 changes his perception of somebody, 1013
// finds a place behind an entity, 1029 makes him speak, 1032 stores a word, 1043 changes his appearance and
// invulnerability, 1047 plays his animation sets, 1048 shakes the cameras around him.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/speech_events.h"
#include "ai/squads/squad.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/one_step_task.h"
#include "core/maths/matrix.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/damage_event.h"
#include "game/objects/animation_entries.h"
#include "game/weapons/item.h"
#include "resources/blueprints/blueprints.h"

#include <iterator>

namespace Kovra
{
namespace
{
struct SetWeaponModeAction final : NodeWithFields<ActionNode, 1006>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mPlace); }

    u32 mPlace = 0; // index among his weapons
};

class TakeWeaponTask final : public OneStepTask<1006>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        constexpr u32 kPlaces = 3;
        const auto *node = GetNode<SetWeaponModeAction>();
        const Actor *actor = GetControlledActor(GetController());
        InventoryCategory *weapons = actor ? actor->mItems.FindInventoryCategory(kWeaponGroup) : nullptr;
        const Item *current = weapons ? weapons->GetCurrentItem() : nullptr;
        return node && current && current->IsWeaponStateUsable(current->GetState(), true) && node->mPlace < kPlaces &&
               node->mPlace < weapons->GetItems().mCount &&
               UseInventoryItem(*weapons, weapons->GetItems()[node->mPlace]->GetId());
    }
};

struct SetPerceptionStateAction final : NodeWithFields<ActionNode, 1011>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mEntity, mState); }

    NodeParameter mEntity;
    TypedValue mState; // an enum: PerceptionState
};

class SetPerceptionStateTask final : public OneStepTask<1011>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<SetPerceptionStateAction>();
        CharacterAiController *mind = FindCharacterMind(GetController());
        CharacterPerceptionBrain *brain = mind ? mind->GetBrain() : nullptr;
        i32 number = 0;
        EntityId entity = kNoEntity;
        EnumValue state;
        const bool isRight =
            node && brain &&
            (EvaluateEntity(node->mEntity, *this, entity) || EvaluateInt(node->mEntity, *this, number)) &&
            node->mState.GetEnumValue(state) && state.mValue <= u32(PerceptionState::Stale);
        entity = entity == kNoEntity ? static_cast<EntityId>(number) : entity;
        PerceptionRecord *record =
            isRight ? brain->FindAnyRecord(CharacterPerceptionBrain::ResolvePlayerSlot(entity)) : nullptr;
        if (record)
        {
            record->mState = PerceptionState(state.mValue);
        }
        Squad *squad = record && record->mState == PerceptionState::Stale ? GetActorSquad(mind->GetActor()) : nullptr;
        if (squad)
        {
            squad->ForgetTarget(record->mEntity);
        }
        return record != nullptr;
    }
};

using SetHostFlagAction = NodeWithFields<ActionNode, 1023>;

/// Keeps the character within its anchor area, from now on. Never ends by itself: a task that runs in parallel ends it.
class SetHostFlagTask final : public TaskWithState<ActionTask, 1023>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        Actor *actor = GetControlledActor(GetController());
        if (actor)
        {
            actor->mFlags.mKeepsToAnchor = true;
        }
        else
        {
            EndTask(*this, false);
        }
        return actor != nullptr;
    }
};

struct StoreOffsetPointAction final : NodeWithFields<ActionNode, 1013, 6>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override
    {
        fields(mEntity, mDistance, mOutput.mSet, mOutput.mName);
    }

    NodeParameter mEntity;
    NodeParameter mDistance{MakeFloatValue(1)}; // metres behind the entity
    VariableRefValue mOutput;
};

class FindPlaceBehindTask final : public OneStepTask<1013, 1>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<StoreOffsetPointAction>();
        EntityId entity;
        f32 distance;
        const bool isRight =
            node && EvaluateEntity(node->mEntity, *this, entity) && EvaluateFloat(node->mDistance, *this, distance);
        BaseEntity *found = isRight ? FindEntity(entity) : nullptr;
        Vector3 place;
        Quaternion rotation;
        if (!found || !GetEntityPosition(*found, place) || !GetEntityRotation(*found, rotation))
        {
            return isRight; // the variable keeps its value
        }
        place -= MatrixFromQuaternion(rotation).GetForward() * distance;
        return SetTaskVariable(*this, node->mOutput, MakeVector3Value(place));
    }
};

struct SaySpeechAction final : NodeWithFields<ActionNode, 1029, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override { fields.If(version > 0, mType); }

    NodeParameter mType;
};

class SaySpeechTask final : public OneStepTask<1029>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<SaySpeechAction>();
        CharacterAiController *mind = FindCharacterMind(GetController());
        u32 type;
        const bool isRight = node && mind && EvaluateEnum(node->mType, *this, type);
        if (isRight)
        {
            SaySpeechType(*mind, type);
        }
        return isRight;
    }
};

struct SetSavedWordAction final : NodeWithFields<ActionNode, 1032, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            fields.GetStream().Fail("a word to note, of an old version");
            return;
        }
        fields(mValue);
    }

    i32 mValue = -1;
};

class SetSavedWordTask final : public OneStepTask<1032, 1>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<SetSavedWordAction>();
        CharacterAiController *mind = FindCharacterMind(GetController());
        if (node && mind)
        {
            mind->mMemory.mSavedWord = node->mValue;
        }
        return node && mind;
    }
};

struct SetAppearanceAction final : NodeWithFields<ActionNode, 1043, 6>
{
    /// Model parts that show a state: emerged, invulnerable, vulnerable, recharging, resurrected, injured, sunk.
    static constexpr NameHash kParts[] = {
        0x9E9A43D1, 0xBFFC6A2D, 0x9DDAC748, 0x9D4D8DA4, kResurrectDamage, 0x74300561, 0x1E5C61FA};
    struct Part
    {
        bool mIsEnabled = false;
        bool mIsShown = true;
    };

    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            fields.GetStream().Fail("an appearance of an unknown version");
            return;
        }
        fields.Set(mSetsAiInvulnerable, mSetsAiInvulnerable || version == 1);
        fields.If(version >= 2, mSetsAiInvulnerable);
        fields(mIsAiInvulnerable);
        fields.If(version >= 3, mFiresEvent);
        fields.If(version >= 4, mSetsSecondLook, mHasSecondLook);
        fields.If(version >= 6, mSetsInvulnerable, mIsInvulnerable);
        fields.If(version >= 2, mSetsParts);
        fields.Unused(version >= 2 && version < 6 ? 4 : 0);
        for (u32 i = 0; i < std::size(mParts); ++i)
        {
            const u32 since = i >= 1 && i <= 3 ? 5 : 2;
            fields.If(version >= since, mParts[i].mIsEnabled, mParts[i].mIsShown);
        }
    }

    bool mSetsAiInvulnerable = false;
    NodeParameter mIsAiInvulnerable{MakeBoolValue(false)};
    NodeParameter mFiresEvent{MakeBoolValue(false)};
    bool mSetsSecondLook = false;
    NodeParameter mHasSecondLook{MakeBoolValue(true)};
    bool mSetsInvulnerable = false;
    NodeParameter mIsInvulnerable{MakeBoolValue(true)};
    bool mSetsParts = false;
    Part mParts[std::size(kParts)];
};

class SetAppearanceTask final : public OneStepTask<1043, 5>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        constexpr u16 kChanged = 10030;
        const auto *node = GetNode<SetAppearanceAction>();
        Actor *actor = GetControlledActor(GetController());
        bool isAiInvulnerable = false, isInvulnerable = false, hasSecondLook = false, firesEvent = false;
        const auto read = [&](bool isSet, const NodeParameter &parameter, bool &outValue)
        { return !isSet || EvaluateBool(parameter, *this, outValue); };
        if (!node || !actor || !read(node->mSetsAiInvulnerable, node->mIsAiInvulnerable, isAiInvulnerable) ||
            !read(node->mSetsInvulnerable, node->mIsInvulnerable, isInvulnerable) ||
            !read(node->mSetsSecondLook, node->mHasSecondLook, hasSecondLook) ||
            !read(true, node->mFiresEvent, firesEvent))
        {
            return false;
        }
        if (node->mSetsAiInvulnerable)
        {
            actor->SetAiInvulnerable(isAiInvulnerable);
        }
        if (node->mSetsInvulnerable)
        {
            actor->SetActorOptionByte(isInvulnerable);
        }
        if (node->mSetsSecondLook)
        {
            actor->mFlags.mHasSecondAppearance = hasSecondLook;
        }
        for (u32 i = 0; node->mSetsParts && i < std::size(node->mParts); ++i)
        {
            if (node->mParts[i].mIsEnabled)
            {
                TellHost(
                    GetController(),
                    MessageId::SetModelPart,
                    ModelPartPayload{.mPart = SetAppearanceAction::kParts[i], .mIsShown = node->mParts[i].mIsShown});
            }
        }
        if (firesEvent)
        {
            FireEntityEvent(*actor, kChanged);
        }
        return true;
    }
};

constexpr NameHash kShakeCategory = HashName("shakes");
static_assert(kShakeCategory == 0xCA24922D);

/// Evaluates the parameter to the name of a blueprint in this category.
bool EvaluateBlueprint(const NodeParameter &parameter, BehaviourTask &task, NameHash category, NameHash &outName)
{
    TypedValue value;
    AttributeRefValue blueprint;
    const bool isRight = EvaluateParameter(parameter, task, value) && value.GetAttributeRefValue(blueprint) &&
                         blueprint.mCategory == category;
    outName = blueprint.mName;
    return isRight;
}

struct BlueprintFlagAction final : NodeWithFields<ActionNode, 1047>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mSet, mStarts); }

    NodeParameter mSet, mStarts;
};

class AnimationSetTask final : public OneStepTask<1047>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<BlueprintFlagAction>();
        NameHash name;
        bool starts;
        if (!node || !EvaluateBlueprint(node->mSet, *this, kAnimationSetCategory, name) ||
            !EvaluateBool(node->mStarts, *this, starts))
        {
            return false;
        }
        const Blueprint *set = starts ? nullptr : FindBlueprint(kAnimationSetCategory, name);
        if (starts)
        {
            TellHost(GetController(), MessageId::RestartAnimationSet, WordPayload{name});
        }
        else if (set)
        {
            TellHost(GetController(), MessageId::StopAnimationEntry, WordPayload{GetAnimationEntryId(*set, name)});
        }
        return true;
    }
};

struct BlueprintMessageAction final : NodeWithFields<ActionNode, 1048>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mShake); }

    NodeParameter mShake{MakeAttributeRefValue(kShakeCategory, 0)};
};

class ShakeCamerasTask final : public OneStepTask<1048>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<BlueprintMessageAction>();
        const Actor *actor = GetControlledActor(GetController());
        NameHash shake;
        if (!node || !actor || !EvaluateBlueprint(node->mShake, *this, kShakeCategory, shake))
        {
            return false;
        }
        const EntityValuePayload payload{shake, actor->GetId()};
        SendEntityMessage(*actor, CreateEntityMessage(MessageId::StartCameraShake, payload), ToAllMachines);
        return true;
    }
};
}

const NodeType kSetWeaponModeNodeType{1006, MakeNode<SetWeaponModeAction>, MakeTask<TakeWeaponTask>()};
const NodeType kSetPerceptionStateNodeType{
    1011, MakeNode<SetPerceptionStateAction>, MakeTask<SetPerceptionStateTask>()};
const NodeType kSetHostFlagNodeType{1023, MakeNode<SetHostFlagAction>, MakeTask<SetHostFlagTask>()};
const NodeType kStoreOffsetPointNodeType{1013, MakeNode<StoreOffsetPointAction>, MakeTask<FindPlaceBehindTask>()};
const NodeType kSaySpeechNodeType{1029, MakeNode<SaySpeechAction>, MakeTask<SaySpeechTask>()};
const NodeType kSetSavedWordNodeType{1032, MakeNode<SetSavedWordAction>, MakeTask<SetSavedWordTask>()};
const NodeType kSetAppearanceNodeType{1043, MakeNode<SetAppearanceAction>, MakeTask<SetAppearanceTask>()};
const NodeType kBlueprintFlagNodeType{1047, MakeNode<BlueprintFlagAction>, MakeTask<AnimationSetTask>()};
const NodeType kBlueprintMessageNodeType{1048, MakeNode<BlueprintMessageAction>, MakeTask<ShakeCamerasTask>()};
}
