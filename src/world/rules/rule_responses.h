#pragma once

// The kinds of responses.

#include "world/rules/part_rules.h"

namespace Kovra
{
/// Runs several responses in order, all of them now or after a delay.
class GroupResponse final : public ResponseDefinition
{
public:
    static constexpr u32 kType = 0xF749D9D8;

    GroupResponse() = default;
    GroupResponse(const GroupResponse &other);
    ~GroupResponse() override;
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    bool Applies(RuleSide side) const override;
    void Run(const RuleContext &context, RuleObject &object) const override;
    void RunNow(const RuleContext &context, RuleObject &object) const;

    /// Takes ownership.
    void Add(ResponseDefinition *response);

    f32 mDelay = 0; // seconds of game time

private:
    void Clear();
    DynamicArray<ResponseDefinition *> mChildren;
};

/// Responses that change the game.
class EntityResponse : public ResponseDefinition
{
public:
    bool Applies(RuleSide side) const override { return side == RuleSide::Entity; }
};

struct DamageRange
{
    f32 mMin = 50;
    f32 mMax = 50;
};

/// Damages the part that has the rule.
class DamagePartResponse final : public EntityResponse
{
public:
    static constexpr u32 kType = 0x6DABF855;
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    void Run(const RuleContext &context, RuleObject &object) const override;

    u32 mKept = 0; // stored only
    DamageRange mDamage;
};

/// Damages the part around it.
class DamageWholePartResponse final : public EntityResponse
{
public:
    static constexpr u32 kType = 0xA3353973;
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    void Run(const RuleContext &context, RuleObject &object) const override;

    DamageRange mDamage;
};

/// Damages the first part within it of each of these templates.
class DamageSubPartsResponse final : public EntityResponse
{
public:
    static constexpr u32 kType = 0x2DBEE9E7;

    DamageSubPartsResponse() = default;
    DamageSubPartsResponse(const DamageSubPartsResponse &other);
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    void Run(const RuleContext &context, RuleObject &object) const override;

    DynamicArray<u32> mTemplates;
    DamageRange mDamage;
};

/// Fires an event of the entity, whose links do the rest.
class PartEventResponse final : public EntityResponse
{
public:
    static constexpr u32 kType = 0xCA7B34BC;
    explicit PartEventResponse(u32 event = ~0u) : mEvent(event) {}
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    void Run(const RuleContext &context, RuleObject &object) const override;

    u32 mEvent;
};

/// Sets other states for the part's pieces.
class PartPiecesResponse final : public EntityResponse
{
public:
    static constexpr u32 kType = 0x89F594DA;
    PartPiecesResponse() { mPieces.mWords[0] = 0; }
    explicit PartPiecesResponse(const StateWords &pieces) : mPieces(pieces) {}
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    void Run(const RuleContext &context, RuleObject &object) const override;

    StateWords mPieces;
    bool mIsOn = true; // else reverts the states that they were switched to
};

/// Shows an effect where an alias object of the part is.
class PartEffectResponse final : public ResponseDefinition
{
public:
    static constexpr u32 kType = 0xFFA9F5BE;
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    bool Applies(RuleSide side) const override { return side == RuleSide::Client; }
    void Run(const RuleContext &context, RuleObject &object) const override;

    u32 mAttachment = 0; // template of the alias
    NameHash mEffect = 0;
    bool mIsUpright = false;
};
}
