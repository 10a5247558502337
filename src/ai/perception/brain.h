#pragma once

// What an agent knows: whom it sees, hears and remembers, and whom of them it deals with. Its controller owns it.

#include "ai/perception/perception_record.h"

namespace Kovra
{
class CharacterAiController;
class Stream;
struct Blueprint;
struct EntityMessage;

class PerceptionBrain
{
public:
    virtual ~PerceptionBrain() = default;

    /// The blueprint of its entity.
    virtual void ApplyTuning(const Blueprint &) {}
    virtual void Load(Stream &stream) = 0;
    virtual void Save(Stream &stream) const = 0;
    /// About three times a second.
    virtual void Update(f32 step) = 0;
    /// Each frame.
    virtual void Track(f32 /*step*/) {}
    /// True: it was for the brain.
    virtual bool HandleMessage(const EntityMessage &) { return false; }
    virtual void ForgetAllButFocus() = 0;

    /// Whom it deals with. Null for nobody. Valid until its next call.
    virtual const PerceptionRecord *GetFocusRecord() const { return nullptr; }
    /// What it has seen of somebody. Null for nothing.
    virtual const PerceptionRecord *FindSeenRecord(EntityId) const { return nullptr; }
};

/// The controller's. Null without memory.
[[nodiscard]] PerceptionBrain *CreateCharacterBrain(CharacterAiController &controller);
}
