#pragma once

// What a character knows: whom it has seen (target_memory.h), heard (stimulus_sensor.h) and touched
// (contact_sensor.h), and whom of them it deals with now, its focus. Its controller owns it.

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

    /// About three times a second. 0: it only chooses anew whom it deals with.
    void Update(f32 step);
    /// Each frame.
    void Track();
    /// True: it was for the brain.
    bool HandleMessage(const EntityMessage &message);
    void ForgetAllButFocus();
    /// It knows of the nearest enemy at once.
    void AcquireNearestTarget(bool playersOnly);

    // In checkpoints: whom it deals with, and what it is told to look for.
    void Load(Stream &stream);
    void Save(Stream &stream) const;

    /// Whom it deals with. Null for nobody. As every record, valid until its next call.
    const PerceptionRecord *GetFocusRecord() const;
    /// The best of those that it has heard. Null for nobody.
    const PerceptionRecord *GetHeardCandidate() const;
    /// By any way. Null for nothing.
    PerceptionRecord *FindPerceptionRecord(EntityId entity);
    /// The first record about somebody. Null for none.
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
    // What level logic wants it to look for, or to leave alone.
    bool PrefersEntity(EntityId entity) const;
    bool ExcludesEntity(EntityId entity) const;
    /// The one that its actor or his player has, as messages name him.
    static EntityId ResolvePlayerSlot(EntityId entity);
    /// Where an entity is, as seen from here. False when it isn't anywhere.
    bool LocateEntity(EntityId entity, PerceptionRecord &outRecord) const;

private:
    /// A record, wherever it is.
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
    } mDifficulty; // likewise
    Vector3 mEye;
    Vector3 mEyeOffset = kWorldUp * 1.2f; // in the body's space; as here without a model
    Matrix3 mView;

    CharacterTargetMemory mSeen{*this};
    StimulusSensor mHeard{*this};
    ContactSensor mTouched{*this};
    PerceptionRecord mScripted; // without entity: there is none
    TargetFilterPayload mFilter = kNoTargetFilter;

    RecordRef mFocus;
    u32 mHeardCandidate = 0; // serial
    u32 mAnnouncedSerial = 0;
    bool mAnnouncesAgain = false;
};

/// Of what was seen, heard and touched; null for nothing. What was seen may go stale for it.
PerceptionRecord *ChooseBestRecord(PerceptionRecord *seen, PerceptionRecord *heard, PerceptionRecord *touched);
}
