#pragma once

// Whom a spawner makes, and how it chooses. Data of levels, in the layout of their records.

#include "core/containers/dynamic_array.h"
#include "game/characters/property_names.h"

namespace Kovra
{
class Stream;
struct GameSpawnRequestPayload;
struct SpawnRequestPayload;

/// What may be asked of spawners.
namespace SpawnerProperty
{
inline constexpr NameHash kInPlay = 0x4C84F67A, kTotal = 0x6AE47A44;
}

struct SpawnTemplate
{
    static constexpr NameHash kStanceType = PropertyType::kAwareness;

    bool IsNamed() const { return mBlueprintName != 0 && mBlueprintCategory != 0; }
    void Read(Stream &stream);
    void Write(Stream &stream) const;

    f32 mWeight = 1; // how often it is chosen, against the others
    NameHash mBlueprintName = 0;
    NameHash mBlueprintCategory = 0;
    u32 mVariant = 0; // the tree that its AI runs; 0: that of the blueprint
    u32 mStance = 0;  // how its AI begins
    bool mSeesPlayersOnly = true;
    bool mIsDownAndOut = false;
};

struct SpawnRequest
{
    SpawnTemplate mTemplate;
    EntityId mPoint = kNoEntity;

    // From the controller. Without one the point acts alone.
    EntityId mController = kNoEntity;
    EntityId mGuidanceNode = kNoEntity;
    EntityId mSquad = kNoEntity;
};

/// What a message asks for. A short payload says nothing about the AI.
SpawnTemplate MakeSpawnTemplate(const SpawnRequestPayload &asked, const GameSpawnRequestPayload *more);

/// Chooses among things with weights.
class SpawnChooser
{
public:
    enum Kind : u32
    {
        ByWeight,
        Shuffled, // each once before any comes again
        InTurn,
    };

    u32 GetKind() const { return mKind; }
    void SetKind(u32 kind);
    /// -1: there is nothing above 0, or the kind is unknown.
    i32 Choose(Span<const f32> weights);
    /// Of those that are all possible: only ByWeight looks at the weights.
    i32 Choose(const DynamicArray<SpawnTemplate> &templates);

private:
    i32 ChooseByWeight(Span<const f32> weights) const;
    i32 ChooseShuffled(Span<const f32> weights);
    i32 ChooseInTurn(Span<const f32> weights);

    u32 mKind = ByWeight;
    u32 mNext = 0;
    DynamicArray<bool> mWasChosen;
};

void ReadSpawnTemplates(Stream &stream, u32 count, DynamicArray<SpawnTemplate> &templates);
}
