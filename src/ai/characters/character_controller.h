#pragma once

// The mind of a character: its brain knows, its task trees decide, and this turns what they ask for into where the
// character looks, turns and walks. What trees, messages and others read and write by name is in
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

/// What a character can't cross: links for others, those for which it must be in a certain state, and whatever lies
/// outside of the place to which it is tied.
struct CharacterNavQueryFilter : NavQueryFilter
{
    bool AcceptNode(const NavNode &node) const override;
    bool AcceptLink(const NavLink &link) const override;
    NavQueryFilter *Clone() const override;

    /// As he is now. It is asked thousands of times for one way, so it keeps what it needs.
    void Refresh(const Actor &actor);
    /// He goes round links of these types for a while.
    void AvoidLinks(u32 types);

private:
    bool IsInReach(const NavNode &node) const;

    EntityId mAnchor = kNoEntity; // where he has to stay
    u32 mForbiddenTypes = 0;      // links that he can't take in his state
    u32 mAvoidedTypes = 0;        // those that he failed to cross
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
    void Load(Stream &stream) override;
    void Save(Stream &stream) const override;
    u32 GetTreeId() const override;
    void StartTree() override;
    void OnPause() override;
    void OnActivate() override;
    void OnDeactivate() override;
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

    /// Where he looks by now, not where he is to.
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

    /// How fast it goes where RequestVelocity says, until somebody says otherwise.
    void RequestGait(SpeedClass speedClass) override;

    Actor &GetActor() const { return mCharacterHost.GetActor(); }
    CharacterPerceptionBrain *GetBrain() const { return mBrain; }
    /// Whom it deals with. Null for nobody.
    const PerceptionRecord *GetFocus() const;
    Awareness GetAwareness() const { return mAwareness; }
    void SetAwareness(Awareness awareness);

    /// What the blackboard keeps for trees, squads and level logic.
    struct Memory
    {
        bool mIsEngaged = false; // fights, whatever its awareness says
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
        EntityId mSideOf = kNoEntity; // the partner for whom the next one was chosen
        f32 mPartnerSide = 0;         // -1 or 1: where there is room beside him
        AssetRefValue mAsset;
        i32 mSavedWord = -1;
    };
    Memory mMemory;
    Marksmanship mAim;
    TacticalPath mTacticalPath;

private:
    template <class Transfer>
    void TransferState(Transfer &transfer, HostState &hostState);
    void SetScriptedTarget(const TargetFilterPayload &filter);
    void UpdateAim(f32 step);
    void UpdateHeading();
    bool StepAside();
    void UpdateGun();

    // First, as the base gets it.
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
    Vector3 mLookDirection{0, 0, 1}; // on its way to where it aims
    bool mIsAimWanted = false;       // in this frame
};

// Null when a character has none.
CharacterAiController *GetCharacterMind(const Actor &actor);
CharacterPerceptionBrain *GetCharacterBrain(const Actor &actor);

/// A step of start-up: characters get minds.
void StartCharacterMinds();
}
