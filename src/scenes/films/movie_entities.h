#pragma once

// Films in levels.
//
//     MovieController    shows one on the texture "/FMV_Output.bmp", on every machine, when it is triggered or told to
//     MovieSpeaker       a place that its sound comes from
//     MovieTrigger       plays one over the whole screen, for everybody

#include "entity/core/client_object.h"
#include "entity/core/trigger_base.h"
#include "entity/core/volume_base.h"
#include "scenes/films/movie_player.h"

namespace Kovra
{
/// The texture that films of levels are shown on.
inline constexpr char kMovieScreen[] = "/FMV_Output.bmp";
inline constexpr u16 kFilmEndedEvent = 13; // of a controller

/// Data from which a controller's client half is created.
struct FilmStatePayload
{
    char mName[48] = {};
    u32 mFlags = 0; // of MoviePlayer
    f32 mTime = -1; // seconds; -1: it doesn't play
};

class MovieController final : public LogicBlock
{
public:
    static constexpr u16 kClass = 86;

    explicit MovieController(EntityId id);
    ~MovieController() override;

    bool HasClientClass() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void ReplicateState(EntityId player, bool reliable) override;
    void TransferFields(RecordFields &fields) const override;
    void RemoveSpeaker(EntityId speaker);

    DynamicString mName; // of the file
    u32 mFlags = 0;      // of MoviePlayer
    f32 mStartTime = -1; // seconds. Above 0: it plays at once, from there on
    NameHash mSoundCategory = 0;
    NameHash mMixerState = 0;
    DynamicArray<EntityId> mSpeakers;

protected:
    void OnDestroy() override { DestroyEntityAndNotify(*this); }

private:
    /// Returns the film's time, for players who come later. -1: it doesn't play.
    f32 GetTime() const;
};

class MovieControllerClient final : public ClientObject
{
public:
    explicit MovieControllerClient(EntityId id);
    ~MovieControllerClient() override;

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    /// Reads the fields of the entity.
    void Read(Stream &stream);

    /// Returns seconds; -1: nothing plays or waits.
    f32 GetPlaybackTime() const { return mPlayer ? mPlayer->GetPlaybackTime() : mStartTime; }

private:
    void Play();
    void Stop();
    void End();

    DynamicString mName;
    u32 mFlags = 0;
    f32 mStartTime = -1; // seconds. Above 0: it begins there as soon as the controller is active
    NameHash mSoundCategory = 0;
    NameHash mMixerState = 0;
    DynamicArray<EntityId> mSpeakers;
    MoviePlayer *mPlayer = nullptr; // while it plays
};

class MovieSpeaker final : public VolumeBase
{
public:
    static constexpr u16 kClass = 88;

    explicit MovieSpeaker(EntityId id);
    ~MovieSpeaker() override;

    bool HasClientClass() const override { return true; }
    void TransferFields(RecordFields &fields) const override;

    f32 mMinDistance = 0.5f; // metres, up to which it is as loud as it gets
    f32 mMaxDistance = 1.5f;
    DynamicArray<EntityId> mControllers;
};

class MovieSpeakerClient final : public ClientObject
{
public:
    explicit MovieSpeakerClient(EntityId id);
    ~MovieSpeakerClient() override;

    void Read(Stream &stream);

    WorldSpeaker mSpeaker;
};

class MovieTrigger final : public TriggerBase
{
public:
    static constexpr u16 kClass = 28;

    explicit MovieTrigger(EntityId id);

    void Update() override;
    void TransferFields(RecordFields &fields) const override;
    bool IsTriggered() const override { return mHasPlayed; }

    DynamicString mName;
    MovieScale mScale = MovieScale::Letterbox;
    u8 mSkipTime = 2; // seconds
    bool mIsLooped = false;
    bool mPlaysByItself = false; // once, as soon as it is active
    NameHash mSoundCategory = 0;
    NameHash mMixerState = 0;

protected:
    bool ShouldTrigger() override { return false; }
    void OnTrigger() override;

private:
    bool mHasPlayed = false;
};
}
