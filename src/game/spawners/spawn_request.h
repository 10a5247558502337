#pragma once

// Describes spawned objects, and chooses among them. Level data, in the layout of their records.

#include "core/containers/dynamic_array.h"
#include "game/characters/property_names.h"

namespace Kovra
{
class RecordFields;
struct GameSpawnRequestPayload;
struct SpawnRequestPayload;

/// Properties of spawners that can be queried.
namespace SpawnerProperty
{
inline constexpr NameHash kInPlay = 0x4C84F67A, kTotal = 0x6AE47A44;
}

struct SpawnTemplate
{
    static constexpr NameHash kStanceType = PropertyType::kAwareness;

    bool IsNamed() const { return mBlueprintName != 0 && mBlueprintCategory != 0; }
    void TransferFields(RecordFields &fields) const;

    f32 mWeight = 1; // chance relative to the other templates
    NameHash mBlueprintName = 0;
    NameHash mBlueprintCategory = 0;
    u32 mVariant = 0; // the tree that its AI runs; 0: the blueprint's
    u32 mStance = 0;  // initial awareness of its AI
    bool mSeesPlayersOnly = true;
    bool mIsDownAndOut = false;
};

struct SpawnRequest
{
    SpawnTemplate mTemplate;
    EntityId mPoint = kNoEntity;

    // Set by the controller. Without one the point acts alone.
    EntityId mController = kNoEntity;
    EntityId mGuidanceNode = kNoEntity;
    EntityId mSquad = kNoEntity;
};

/// Makes a template from a spawn message. Without `more` the AI's settings keep their defaults.
SpawnTemplate MakeSpawnTemplate(const SpawnRequestPayload &asked, const GameSpawnRequestPayload *more);

/// Chooses from a list of weights.
class SpawnChooser
{
public:
    enum Kind : u32
    {
        ByWeight,
        Shuffled, // each one once before any is repeated
        InTurn,
    };

    u32 GetKind() const { return mKind; }
    void SetKind(u32 kind);
    /// Continues InTurn as after so many choices, for checkpoints.
    void SetTurn(i32 choices) { mNext = choices > 0 ? u32(choices) : 0; }
    /// Returns an index, or -1 if no weight is above 0 or the kind is unknown.
    i32 Choose(Span<const f32> weights);
    /// Chooses one of the templates. Only ByWeight uses their weights.
    i32 Choose(const DynamicArray<SpawnTemplate> &templates);

private:
    i32 ChooseByWeight(Span<const f32> weights) const;
    i32 ChooseShuffled(Span<const f32> weights);
    i32 ChooseInTurn(Span<const f32> weights);

    u32 mKind = ByWeight;
    u32 mNext = 0;
    DynamicArray<bool> mWasChosen;
};
}
