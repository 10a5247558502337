#pragma once

#include "entity/core/trigger_base.h"

namespace Kovra
{
/// Changes the music on all machines when it is triggered.
class DynamicMusicTrigger final : public TriggerBase
{
public:
    static constexpr u16 kClass = 84;
    enum class Kind : u32
    {
        Cue,      // see audio/music/music.h
        Sequence, // see audio/music/music_sequences.h
    };

    explicit DynamicMusicTrigger(EntityId id) : TriggerBase(kClass, id) { SetUpdateListExcluded(true); }

    void TransferFields(RecordFields &fields) const override;

    u32 mCue = 0; // or the sequence's key
    Kind mKind = Kind::Cue;

protected:
    bool ShouldTrigger() override { return false; }
    void OnTrigger() override;
};

/// Plays an ambient zone while it is active (audio/space/ambient_zones.h).
class BackgroundSoundController final : public BaseEntity
{
public:
    static constexpr u16 kClass = 76;

    explicit BackgroundSoundController(EntityId id);

    void OnActivated() override;
    void OnDeactivated() override;
    bool IsSaved() const override { return true; }
    void TransferFields(RecordFields &fields) const override;

    u32 mZone = 0;

private:
    void SwitchZone(bool isOn);
};
}
