#pragma once

// A character's knowledge of others: whom it has seen (target_memory.h), heard (stimulus_sensor.h) and touched
// (contact_sensor.h), and its focus, the one of them that it deals with now. Its controller owns it.

#include "ai/perception/contact_sensor.h"
#include "ai/perception/senses_settings.h"
#include "ai/perception/stimulus_sensor.h"
#include "ai/perception/target_filter.h"
#include "ai/perception/target_memory.h"
#include "core/maths/matrix.h"
#include "entity/messages/message_ids.h"

namespace Kovra
{
class Actor;
class CharacterAiController;

class CharacterPerceptionBrain
{
public:
    explicit CharacterPerceptionBrain(CharacterAiController &controller) : mController(controller) {}

    /// Called about three times a second. A step of 0 only chooses the focus again.
    void Update(f32 step);
    /// Called each frame.
    void Track();
    /// Returns true if the message was for the brain.
    bool HandleMessage(const EntityMessage &message);
    void ForgetAllButFocus();
    /// Makes it aware of the nearest enemy at once.
    void AcquireNearestTarget(bool playersOnly);

    /// For checkpoints: the focus, and the target filter.
    void TransferFields(RecordFields &fields) const;

    /// Returns the focus, or null. Like every record it is valid until the brain's next call.
    const PerceptionRecord *GetFocusRecord() const;
    /// Returns the best of those that it has heard, or null.
    const PerceptionRecord *GetHeardCandidate() const;
    /// Returns the best record of an entity, however it was perceived, or null.
    PerceptionRecord *FindPerceptionRecord(EntityId entity);
    /// Returns the record of an entity that it has seen, else heard, else touched, or null.
    PerceptionRecord *FindAnyRecord(EntityId entity);

    CharacterTargetMemory &GetTargetMemory() { return mSeen; }
    StimulusSensor &GetStimulusSensor() { return mHeard; }
    const StimulusSensor &GetStimulusSensor() const { return mHeard; }
    ContactSensor &GetContactSensor() { return mTouched; }

    // For its components.
    CharacterAiController &GetController() const { return mController; }
    Actor &GetActor() const;
    const SensesSettings &GetSettings() const { return mSettings; }
    const Vector3 &GetEyePosition() const { return mEye; }
    const Matrix3 &GetView() const { return mView; }
    bool SquadForgets() const;
    void ShareWithSquad(const PerceptionRecord &record) const;
    // Targets that level logic wants it to look for, or to leave alone.
    bool PrefersEntity(EntityId entity) const;
    bool ExcludesEntity(EntityId entity) const;
    /// Returns the character if `entity` is a player; otherwise `entity` itself. Levels name the first and the second
    /// player by fixed ids, whichever ids they have.
    static EntityId ResolvePlayerSlot(EntityId entity);
    /// Fills in where an entity is, as seen from here. Returns false if it has no position.
    bool LocateEntity(EntityId entity, PerceptionRecord &outRecord) const;

private:
    /// Refers to a record of any component.
    struct RecordRef
    {
        PerceptionOrigin mOrigin = PerceptionOrigin::None;
        u32 mSerial = 0;
    };

    void RefreshSettings();
    void FindEyes();
    void RefreshView();
    void UpdateScriptedTarget();
    void ChooseFocus();
    void AnnounceFocusChange(const PerceptionRecord *seen, const PerceptionRecord *heard);
    PerceptionComponent *FindComponent(PerceptionOrigin origin);
    void MergeLoaded(const PerceptionRecord &record);
    const PerceptionRecord *FindRecord(RecordRef ref) const;
    PerceptionRecord *FindDesignated();

    CharacterAiController &mController;
    SensesSettings mSettings;
    static constexpr u32 kNotRead = ~0u;
    u32 mSettingsMode = kNotRead; // the alertness that they are for
    struct Difficulty
    {
        NameHash mOfMinds = 0, mOfWeapons = 0;
        bool operator==(const Difficulty &) const = default;
    } mDifficulty; // for which mSettings were read
    Vector3 mEye;
    Vector3 mEyeOffset = kWorldUp * 1.2f; // in body space; this one without a model
    Matrix3 mView;

    CharacterTargetMemory mSeen{*this};
    StimulusSensor mHeard{*this};
    ContactSensor mTouched{*this};
    PerceptionRecord mScripted; // kNoEntity: there is none
    TargetFilterPayload mFilter = kNoTargetFilter;

    RecordRef mFocus;
    u32 mHeardCandidate = 0; // serial
    u32 mAnnouncedSerial = 0;
    bool mAnnouncesAgain = false;
};

/// Returns the record to deal with, or null; each of the three may be null. May mark `seen` as stale.
PerceptionRecord *ChooseBestRecord(PerceptionRecord *seen, PerceptionRecord *heard, PerceptionRecord *touched);
}
