// Spawns reinforcements around its character, on two rings. Each gets a tree and an animation to appear with.

#include "ai/behaviour/attack_names.h"
#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "animation/animation_template.h"
#include "core/maths/random.h"
#include "core/streams/stored_arrays.h"
#include "entity/core/entity_class.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kId = 1041;
static constexpr u32 kTables = 4;      // for 1 to 4 players
static constexpr u32 kMostCalled = 32; // a limit for bad data

namespace
{
struct SpawnGroupAction final : NodeWithFields<ActionNode, kId, 5>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            return;
        }
        fields.If(version >= 4, mHoldsThem);
        fields.If(version >= 5, mAppends);
        fields.If(version >= 2, mRadii[0], mRadii[1]);
        fields(mRadii[2], mRadii[3]);
        if (version > 2)
        {
            fields(mGroups[0], mGroups[1], mGroups[2], mGroups[3]);
            return;
        }
        NodeParameter unused;
        fields(unused, mGroups[0]); // for any number of players
        for (const TypedValue &group : mGroups)
        {
            fields.Set(group, mGroups[0]);
        }
    }

    NodeParameter mHoldsThem{MakeBoolValue(false)}; // until they have appeared
    NodeParameter mAppends{MakeBoolValue(false)};
    // Metres: least and greatest distance of the first ring, then of the second.
    NodeParameter mRadii[4] = {NodeParameter(MakeFloatValue(2)),
                               NodeParameter(MakeFloatValue(3)),
                               NodeParameter(MakeFloatValue(4)),
                               NodeParameter(MakeFloatValue(5))};
    TypedValue mGroups[kTables]; // blueprints, by number of players
};

/// A line of a group's blueprint.
struct Called
{
    i32 mCount = 0;
    NameHash mBlueprint = 0;
    u32 mTree = 0;
    i32 mAnimation = -1; // to appear with
    bool mIsOnFirstRing = false;
};

class SpawnGroupTask final : public TaskWithState<ActionTask, kId, 5>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override
    {
        state(mTime);
        state.List(mHeld, [&](const Held &held) { state(held.mWho, held.mEnd); });
    }

    bool Start() override
    {
        StartTask(*this);
        mTime = 0;
        mHeld.TruncateArray(0);
        const Blueprint *group = FindGroup();
        const Actor *caller = GetControlledActor(GetController());
        DynamicArray<Called> called;
        const bool haveCome =
            group && caller && ReadParameters() && ReadGroup(*group, called) && CallAll(*caller, called);
        if (!haveCome)
        {
            EndTask(*this, false);
        }
        else if (mHeld.IsEmpty())
        {
            Finish();
        }
        return haveCome;
    }

    void Think(f32 step) override
    {
        if (HasFlag(Done))
        {
            return;
        }
        mTime += step;
        for (u32 i = mHeld.GetCount(); i > 0; --i)
        {
            if (mTime >= mHeld[i - 1].mEnd)
            {
                Hold(mHeld[i - 1].mWho, false);
                mHeld.RemoveArrayElements(i - 1);
            }
        }
        if (mHeld.IsEmpty())
        {
            Finish();
        }
    }

    void Stop() override
    {
        for (const Held &held : mHeld)
        {
            Hold(held.mWho, false);
        }
        mHeld.TruncateArray(0);
        ActionTask::Stop();
    }

private:
    bool ReadParameters()
    {
        const auto *node = GetNode<SpawnGroupAction>();
        bool isRight = EvaluateBool(node->mHoldsThem, *this, mHoldsThem);
        for (u32 i = 0; i < 4; ++i)
        {
            isRight &= EvaluateFloat(node->mRadii[i], *this, mRadii[i]);
        }
        return isRight;
    }

    const Blueprint *FindGroup()
    {
        const auto *node = GetNode<SpawnGroupAction>();
        const u32 players = IsMultiplayerGame() ? GetPlayerInfos().GetCount() : 1;
        AttributeRefValue name;
        const bool isNamed =
            node && node->mGroups[players >= 1 && players <= kTables ? players - 1 : 0].GetAttributeRefValue(name);
        return isNamed ? FindBlueprint(name.mCategory, name.mName) : nullptr;
    }

    /// Returns false if the group is empty, or if anything that it names is missing.
    static bool ReadGroup(const Blueprint &group, DynamicArray<Called> &outCalled)
    {
        constexpr NameHash kRings = 0x35523180;
        constexpr u32 kDigits = 2;
        const u32 count = CountIndexedBlueprintAttributes(&group, CallAttribute::kCounts, kDigits);
        i32 all = 0;
        for (u32 i = 0; i < count; ++i)
        {
            const auto name = [i](NameHash list) { return GetIndexedAttributeName(list, i, kDigits); };
            Called called;
            called.mCount = GetBlueprintInteger(&group, name(CallAttribute::kCounts), 0);
            called.mBlueprint = GetBlueprintInt(&group, name(CallAttribute::kNames), 0);
            called.mTree = GetBlueprintInt(&group, name(CallAttribute::kTrees), 0);
            called.mAnimation = static_cast<i32>(GetBlueprintInt(&group, name(CallAttribute::kAnimations), 0));
            called.mIsOnFirstRing = GetBlueprintBool(&group, name(kRings), false);
            all += std::max(called.mCount, 0);
            const bool isRight = called.mCount <= 0 ||
                                 (FindBlueprint(kActorCategory, called.mBlueprint) && FindBehaviourTree(called.mTree) &&
                                  FindAnimationTemplate(u32(called.mAnimation)));
            if (!isRight || all > i32(kMostCalled) || !outCalled.GrowAndAppend(called))
            {
                return false;
            }
        }
        return count > 0;
    }

    /// Spreads them evenly around the caller. The first ring begins at his side, the second in front of him.
    Vector3 GetPlace(const Actor &caller, bool isOnFirstRing, i32 index, i32 count) const
    {
        const f32 *radii = isOnFirstRing ? mRadii : mRadii + 2;
        const f32 turn = 2 * kPi * static_cast<f32>(index) / static_cast<f32>(count) - (isOnFirstRing ? kPi / 2 : 0);
        const Vector3 direction = ToWorld(MatrixFromEulerAngles({0, turn, 0}), caller.GetOrientation().GetForward());
        const Vector3 way = Normalised(Vector3{direction.x, 0, direction.z}) * RandomFloatInRange(radii[0], radii[1]);
        // Keeps the place in front of walls.
        constexpr f32 kChest = 1.2f, kWidth = 0.5f; // metres
        RayQuery query{.mStart = caller.GetPosition() + kWorldUp * kChest, .mDirection = Normalised(way)};
        query.mLength = Length3(way) + kWidth;
        RayHit wall;
        const f32 length = RayTestStaticWorld(query, wall) ? std::max(wall.mDistance - kWidth, 0.0f) : Length3(way);
        return FindGroundBelow(caller.GetPosition() + query.mDirection * length + kWorldUp);
    }

    bool CallAll(const Actor &caller, const DynamicArray<Called> &called)
    {
        i32 counts[2] = {}, next[2] = {};
        for (const Called &line : called)
        {
            counts[line.mIsOnFirstRing] += std::max(line.mCount, 0);
        }
        // Takes one of each line in turn, so that they mix.
        for (i32 turn = 0; turn < i32(kMostCalled); ++turn)
        {
            for (const Called &line : called)
            {
                const u32 ring = line.mIsOnFirstRing;
                if (turn < line.mCount &&
                    !Call(caller, line, GetPlace(caller, line.mIsOnFirstRing, next[ring]++, counts[ring])))
                {
                    return false;
                }
            }
        }
        return true;
    }

    bool Call(const Actor &caller, const Called &line, const Vector3 &place)
    {
        const Blueprint *blueprint = FindBlueprint(kActorCategory, line.mBlueprint);
        const i32 classId = GetBlueprintInteger(blueprint, ActorAttribute::kClassId, 0);
        BaseEntity *entity = classId != 0 ? CreateEntityOfClass(static_cast<u16>(classId)) : nullptr;
        Actor *actor = entity ? FindActor(entity->GetId()) : nullptr;
        if (!actor)
        {
            if (entity)
            {
                entity->MarkForDestroy();
            }
            return false;
        }
        actor->mBlueprintName = line.mBlueprint;
        actor->mBlueprintCategory = kActorCategory;
        actor->mSpawner = caller.mSpawner; // ending the spawner's characters ends these, too
        ApplyObjectBlueprint(*actor);
        actor->ChooseSkin();
        actor->GiveFirstItems();
        actor->SetTransform(place, caller.GetOrientation(), false);
        actor->CreateAiController();
        auto *mind = static_cast<AiController *>(actor->GetAi());
        if (mind)
        {
            mind->mTreeIdOverride = line.mTree;
        }
        actor->ReapplyState();
        actor->ReplicateState(kNoEntity, true);
        if (!mind)
        {
            return true;
        }
        // They know at once where the nearest player is.
        if (CharacterPerceptionBrain *brain = GetCharacterBrain(*actor))
        {
            brain->AcquireNearestTarget(true);
        }
        mind->RequestAiAnimation(line.mAnimation, true, {1e30f, 1e30f, 1e30f}, {});
        const f32 length = GetTemplateDuration(*FindAnimationTemplate(u32(line.mAnimation)), {});
        if (mHoldsThem && mHeld.GrowAndAppend({actor->GetId(), std::min(length, 10.0f)}))
        {
            Hold(actor->GetId(), true);
        }
        return true;
    }

    /// Lowers the rewards for killing them, so that letting him call again and again doesn't pay.
    void Finish()
    {
        constexpr u16 kHaveCome = 10029;
        Actor *caller = GetControlledActor(GetController());
        if (caller && caller->GetCharacterType() == CharacterType::Special)
        {
            FireEntityEvent(*caller, kHaveCome);
        }
        if (caller && GetBlueprintInteger(FindGroup(), CallAttribute::kWorth, 0) > 1)
        {
            SendReliably(*caller, CreateEntityMessage(MessageId::LowerKillFactor), ToAllMachines);
        }
        EndTask(*this, true);
    }

    static void Hold(EntityId called, bool isHeld)
    {
        struct PausePayload
        {
            u32 mUnused = 0;
            u8 mIsPaused = 0;
            u8 mMoreUnused[3] = {};
        };
        if (EntityMessage *message = CreateEntityMessage(MessageId::PauseAi, PausePayload{.mIsPaused = isHeld}))
        {
            message->mAddress = message->mSecondId = called;
            PostEntityMessage(message);
        }
    }

    struct Held
    {
        EntityId mWho;
        f32 mEnd; // seconds until it has appeared
    };

    bool mHoldsThem = false;
    f32 mRadii[4] = {};
    f32 mTime = 0; // seconds since they were spawned
    DynamicArray<Held> mHeld;
};
}

const NodeType kSpawnGroupNodeType{kId, MakeNode<SpawnGroupAction>, MakeTask<SpawnGroupTask>()};
}
