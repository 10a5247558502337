#pragma once

// The AI of a character. Its brain perceives, its task trees decide, and the controller turns their requests into where
// the character looks, turns and walks. Properties that trees, messages and others access by name are in
// character_properties.cpp.

#include "ai/characters/character_host.h"
#include "ai/characters/marksmanship.h"
#include "ai/control/ai_controller.h"
#include "ai/control/body_collector.h"
#include "ai/navigation/nav_filter.h"
#include "ai/navigation/tactical_path.h"
#include "game/characters/property_names.h"

namespace Kovra
{
class CharacterPerceptionBrain;
struct PerceptionRecord;
struct TargetFilterPayload;

/// Refuses what a character can't cross: links for other kinds of characters, links that he has failed to cross, and
/// everything outside the area to which he is tied.
struct CharacterNavQueryFilter : NavQueryFilter
{
    bool AcceptNode(const NavNode &node) const override;
    bool AcceptLink(const NavLink &link) const override;
    NavQueryFilter *Clone() const override;

    /// Stores what the filter needs of the actor's present state, as one search asks it thousands of times.
    void Refresh(const Actor &actor);
    /// Makes him avoid links of these types for a while.
    void AvoidLinks(u32 types);

private:
    bool IsInReach(const NavNode &node) const;

    EntityId mAnchor = kNoEntity; // where he has to stay
    u32 mForbiddenTypes = 0;      // links that he can't take
    u32 mAvoidedTypes = 0;        // links that he failed to cross
    f32 mAvoidsUntil = 0;         // game time
};

class CharacterAiController final : public AiController
{
public:
    explicit CharacterAiController(Actor &actor);
    ~CharacterAiController() override;

    void Initialise() override;
    void OnFrame() override;
    void Shutdown() override;
    void Think(f32 step) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void TransferFields(RecordFields &fields) const override;
    u32 GetTreeId() const override;
    void StartTree() override;
    void OnPause() override;
    void OnActivate() override;
    void OnDeactivate() override;
    void StandStill();
    void ScheduleTick() override;
    void UnscheduleTick() override;
    bool HandleMessage(const EntityMessage &message) override;

    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    VariableSet *FindScope(NameHash id) override;
    bool GetVariable(const VariableRefValue &variable, TypedValue &outValue) override;
    bool SetVariable(const VariableRefValue &variable, const TypedValue &value) override;

    bool IsTargetKnown(EntityId entity, f32 seconds) override;
    bool HasThreat() override { return GetFocus() != nullptr; }
    EntityId GetCurrentTargetId() const override;
    Vector2 GetBurstPause(EntityId target) const override;

    /// Returns where he looks now, not where he is turning to.
    Vector3 GetHostAimDirection() override { return mCharacterHost.GetAimDirection(); }
    void RequestAimDirection(const Vector3 &direction, HostRequest request) override;
    void RequestAimAt(const Vector3 &point, HostRequest request) override;
    void RequestVelocity(const Vector3 &direction, HostRequest request) override;
    void RequestFacing(const Vector3 &direction, HostRequest request) override;
    void RequestOrientation(const Matrix3 &orientation, HostRequest request) override;
    f32 GetLocomotionScale() override;
    bool CanChangeMode(i32 current, i32 requested) const override;
    CharacterNavQueryFilter &GetHostRecord() override;
    Span<const NearbyBody> GetNearbyBodies() const override { return mNearby.GetBodies(); }

    /// Sets the speed for RequestVelocity's direction, until the next call.
    void RequestGait(SpeedClass speedClass) override;

    Actor &GetActor() const { return mCharacterHost.GetActor(); }
    CharacterPerceptionBrain *GetBrain() const { return mBrain; }
    /// Returns whom he deals with, or null.
    const PerceptionRecord *GetFocus() const;
    Awareness GetAwareness() const { return mAwareness; }
    void SetAwareness(Awareness awareness);

    /// The blackboard for trees, squads and level logic.
    struct Memory
    {
        bool mIsEngaged = false; // fights, whatever his awareness
        EntityRefValue mScriptedTarget;
        EnumValue mMode{3, PropertyType::kSquadRole};
        EnumValue mDefaultMode{3, PropertyType::kSquadRole};
        bool mHasModeChanged = true;
        EntityId mTarget = kNoEntity;
        EntityId mFallbackTarget = kNoEntity;
        Vector3 mPointA, mPointB;
        EntityRefValue mCover[2] = {{kNoEntity, 0x8005}, {kNoEntity, 0x8005}};
        EntityRefValue mSniperPoints[2] = {{kNoEntity, 0x8009}, {kNoEntity, 0x8009}};
        EntityId mPendingSniperPoint = kNoEntity;
        EntityId mTurret = kNoEntity;
        EntityId mSideOf = kNoEntity; // the partner for whom mPartnerSide was chosen
        f32 mPartnerSide = 0;         // -1 or 1: the side on which there is room beside him
        AssetRefValue mAsset;
        i32 mSavedWord = -1;
    };
    Memory mMemory;
    Marksmanship mAim;
    TacticalPath mTacticalPath;

private:
    void TransferState(RecordFields &fields) const;
    void SetScriptedTarget(const TargetFilterPayload &filter);
    void UpdateAim(f32 step);
    void UpdateHeading();
    void UpdateGun();

    // Comes first: the base class refers to it.
    CharacterAiHost mCharacterHost;
    CharacterPerceptionBrain *mBrain = nullptr; // owned
    VariableSet *mVariables = nullptr;          // owned; null without data
    CharacterNavQueryFilter mFilter;
    i32 mBrainTick = -1, mNearbyTick = -1;
    HostState mStoredHostState = ~0u; // from a checkpoint, for the first frame
    CharacterBodyCollector mNearby{*this};
    Awareness mAwareness = Awareness::Calm;
    Vector3 mAimDirection{0, 0, 1};
    Vector3 mHeading{0, 0, 1};
    Vector3 mLookDirection{0, 0, 1}; // turns gradually to where he aims
    bool mIsAimWanted = false;       // in this frame
};

// These return null if a character has none.
CharacterAiController *GetCharacterMind(const Actor &actor);
CharacterPerceptionBrain *GetCharacterBrain(const Actor &actor);

/// Gives characters their AI from now on. A step of start-up.
void StartCharacterMinds();
}
