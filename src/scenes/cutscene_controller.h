#pragma once

// Plays a scene of the level on every machine, and keeps its time: a saved game continues in the middle of it, and
// players who join late see what the others see. Activate starts it, Deactivate aborts it.
//
//     CutsceneController controller(id, "Opening"); // by itself with the level, if the scene says so
//     WriteEntityChunk(controller, 0, file);

#include "core/containers/dynamic_string.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
class CutsceneObject;
struct CutscenePayload;

class CutsceneController final : public BaseEntity
{
public:
    static constexpr u16 kClass = 3;
    enum State : u32
    {
        StartsFirst = 0x1, // when it is first updated, if its scene wants to
        IsLocked = 0x2,
        IsPlaying = 0x8,
        Resumes = 0x10,    // at mPlayTime
        EndsAtOnce = 0x20, // its effects on the level happen, but nothing is seen
        SeeksSilently = 0x40,
    };

    explicit CutsceneController(EntityId id, const char *scene = nullptr);

    bool MirrorsStateToClient() const override { return true; }
    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void ReplicateState(EntityId player, bool reliable) override;
    void TransferFields(RecordFields &fields) const override;

    DynamicString mScene; // its name
    u32 mState = StartsFirst;
    u32 mTracks = ~0u; // bit n - 1: events of track n happen
    f32 mPlayTime = 0; // seconds

private:
    struct PlayState
    {
        u32 mState;
        f32 mTime;
    };

    CutsceneObject *FindScene() const;
    void StartCutscene(f32 startTime);
    /// Updates how far it is, or that it has ended.
    PlayState GetPlayState() const;
    void SyncPlayState();
    CutscenePayload GetPayload(f32 time) const;
};

class CutsceneControllerClient final : public ClientObject
{
public:
    explicit CutsceneControllerClient(EntityId id) : ClientObject(CutsceneController::kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void Deactivate() override;

private:
    /// age: seconds for which the message was on its way, while the scene has gone on.
    /// reports: prints the scene's statistics on the console.
    bool Play(const CutscenePayload &request, f32 age, bool reports);

    void CatchUp(CutsceneObject &scene);

    NameHash mScene = 0; // that it has played
    f32 mBegan = 0;      // on the game clock, without pauses and slow motion
    f32 mLastUpdate = 0; // likewise
};
}
