#include "audio/music/music.h"

#include "audio/mixer/mixer_states.h"
#include "audio/music/layer_player.h"
#include "audio/music/music_sequences.h"
#include "audio/space/ambience.h"
#include "core/console/print.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/flow_graph_nodes.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/system_messages.h"
#include "gui/core/gui_sounds.h"
#include "play/game_rules.h"
#include "play/level_state.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// A cue whose turn it is.
struct MusicEntry
{
    const MusicCue *mCue = nullptr; // null: none
    bool mIsStarted = false;
    f32 mElapsed = 0; // real seconds since it started
};
}

static constexpr u32 kMostPending = 10;
static constexpr f32 kPrepareBefore = 3; // seconds

static bool sIsEnabled;
static u32 sPauses;
static bool sIsHeld;      // the voices have been told to stand still
static f32 sHushTime;     // seconds since they were told to fall silent before that
static bool sIsRestoring; // waits for the streams of a saved state
static bool sResumes[2];  // the players that played when it was saved
static LayerPlayer sPlayers[2];
static LayerPlayer *sCurrent = &sPlayers[0], *sIncoming = &sPlayers[1];
static MusicEntry sEntry;
static DynamicArray<u32> sPending; // ids, in their order

// Cues that wait

static void StartEntry(f32 elapsed = 0)
{
    sEntry.mIsStarted = true;
    sEntry.mElapsed = elapsed;
    if (sEntry.mCue->mPoppedState != 0)
    {
        PopMixerState(sEntry.mCue->mPoppedState);
    }
}

static void EndEntry()
{
    sEntry = {};
}

/// Returns true if the cue ends all sound within a frame or two, so it needn't wait for its turn.
static bool StopsAtOnce(const MusicCue &cue)
{
    constexpr f32 kMoment = 0.05f;
    return cue.mType == MusicCue::Type::Stop && !cue.mIsQueueable && EvaluateFadeCurve(cue.mFadeOut, kMoment) < kMoment;
}

bool QueueMusicCue(u32 id)
{
    const MusicCue *cue = FindMusicCue(id);
    if (!sIsEnabled || !cue)
    {
        return false;
    }
    if (!cue->mIsQueueable)
    {
        sPending.TruncateArray(0);
    }
    if (sPending.GetCount() >= kMostPending || !sPending.GrowAndAppend(id))
    {
        return false;
    }
    if (StopsAtOnce(*cue))
    {
        PopMixerState(cue->mPoppedState);
        if (cue->mPushedState != 0 && cue->mPushTime == 0)
        {
            PushMixerState(cue->mPushedState);
        }
        StopMusic();
    }
    return true;
}

bool IsMusicCueActive(u32 id)
{
    return (sEntry.mCue && sEntry.mCue->mId == id) || std::find(sPending.begin(), sPending.end(), id) != sPending.end();
}

bool IsMusicCueForTrack(u32 id)
{
    const MusicCue *cue = FindMusicCue(id);
    return cue && cue->mType != MusicCue::Type::FadeLayers;
}

// Steps of the current cue, once a frame

/// Starts the cue's track at the position that the cue gives. Returns false if there is no such track, or it can't be
/// played.
static bool OpenTrackOfCue(LayerPlayer &player)
{
    const MusicCue &cue = *sEntry.mCue;
    const MusicTrack *track = FindMusicTrack(cue.mTrack);
    if (!track || track->GetBarSeconds() <= 0)
    {
        ConsolePrint(u"Music cue %u: its track can't be played", cue.mId);
        return false;
    }
    player.ReleasePlayer();
    player.StartPlayerTrack(*track, cue.mFromAltStart ? track->mAltStart : track->mLoopStart, cue.mLoops);
    return true;
}

/// Returns how many seconds before its loop the track begins.
static f32 GetLeadIn(const MusicCue &cue, const LayerPlayer &player)
{
    const MusicTrack *track = player.GetTrack();
    return cue.mFromAltStart && track ? track->mLoopStart - track->mAltStart : 0;
}

static bool IsCrossing(f32 time, f32 before)
{
    return before < time && time <= sEntry.mElapsed;
}

static void FadeIncoming(const MusicCue &cue)
{
    for (u32 layer = 0; layer < kMostMusicLayers; ++layer)
    {
        sIncoming->mLayerVolumes[layer] = cue.mMutedLayers[layer] ? 0 : EvaluateFadeCurve(cue.mFadeIn, sEntry.mElapsed);
    }
}

static void LowerLayers(LayerPlayer &player, f32 volume)
{
    for (f32 &layer : player.mLayerVolumes)
    {
        layer = std::min(layer, volume);
    }
}

static void StartCrossfade(const MusicCue &cue)
{
    const f32 due = cue.mFromAltStart ? cue.mAltStartTime : cue.mStartTime;
    const bool isOpening = sIncoming->GetTrack() && sIncoming->IsOpening();
    if (isOpening && (due < kPrepareBefore || !sCurrent->GetTrack()))
    {
        return;
    }
    if (!sCurrent->GetTrack())
    {
        StartEntry(cue.mStartTime - GetLeadIn(cue, *sIncoming));
    }
    else if (sCurrent->HasPassedBar())
    {
        StartEntry();
    }
}

static void EndCrossfade()
{
    sCurrent->ReleasePlayer();
    std::swap(sCurrent, sIncoming);
    EndEntry();
}

static void StepCrossfade(const MusicCue &cue, f32 frameTime)
{
    const MusicTrack *current = sCurrent->GetTrack();
    if (current && cue.mTrack != 0 && HashName(current->mName) == cue.mTrack)
    {
        return EndEntry();
    }
    if (cue.mTrack != 0 && !sIncoming->GetTrack() && !OpenTrackOfCue(*sIncoming))
    {
        return EndEntry();
    }
    f32 before = sEntry.mElapsed;
    if (!sEntry.mIsStarted)
    {
        StartCrossfade(cue);
        if (!sEntry.mIsStarted)
        {
            return;
        }
        before = sEntry.mElapsed - 1; // what is due at once is crossed
    }
    else
    {
        sEntry.mElapsed += frameTime;
    }

    const f32 fadeOutEnd = CurveEndTime(cue.mFadeOut);
    if (current)
    {
        LowerLayers(*sCurrent, EvaluateFadeCurve(cue.mFadeOut, sEntry.mElapsed));
        if (fadeOutEnd > cue.mOutroTime && IsCrossing(std::max(0.0f, cue.mOutroTime - kPrepareBefore), before))
        {
            sCurrent->PrepareNext(current->mLoopEnd);
        }
        if (sEntry.mElapsed >= cue.mOutroTime)
        {
            sCurrent->SwapToPrepared();
        }
    }
    if (sIncoming->GetTrack())
    {
        FadeIncoming(cue);
        if (!sIncoming->IsStarted() && sEntry.mElapsed >= cue.mStartTime - GetLeadIn(cue, *sIncoming))
        {
            sIncoming->StartLayerPlayer();
        }
    }

    constexpr f32 kMoment = 0.1f;
    const f32 silentFrom = sCurrent->IsStarted() ? fadeOutEnd : 0; // later cues needn't wait for a track that is over
    const f32 end = cue.mTrack != 0 ? std::max({CurveEndTime(cue.mFadeIn), cue.mStartTime + kMoment, silentFrom})
                                    : std::max(fadeOutEnd, cue.mOutroTime + kMoment);
    if (sEntry.mElapsed > end)
    {
        EndCrossfade();
    }
}

static void StepPlay(const MusicCue &cue, f32)
{
    if (cue.mTrack == 0)
    {
        return EndEntry();
    }
    const MusicTrack *current = sCurrent->GetTrack();
    if (!current || HashName(current->mName) != cue.mTrack)
    {
        if (!OpenTrackOfCue(*sCurrent))
        {
            return EndEntry();
        }
        sIncoming->ReleasePlayer();
        for (u32 layer = 0; layer < kMostMusicLayers; ++layer)
        {
            sCurrent->mLayerVolumes[layer] = cue.mMutedLayers[layer] ? 0 : 1;
        }
    }
    if (!sCurrent->IsOpening())
    {
        StartEntry();
        sCurrent->StartLayerPlayer();
        if (cue.mPushedState != 0)
        {
            PushMixerState(cue.mPushedState);
        }
        EndEntry();
    }
}

static void StartStop(const MusicCue &cue, bool playsOutro)
{
    const bool wantsOutro = playsOutro || cue.mPlaysOutroAtOnce;
    if (wantsOutro)
    {
        sCurrent->PrepareNext(sCurrent->GetTrack()->mLoopEnd);
    }
    if ((!wantsOutro || sCurrent->IsPrepared()) && (!cue.mWaitsForBar || sCurrent->HasPassedBar()))
    {
        StartEntry();
        if (cue.mPlaysOutroAtOnce)
        {
            sCurrent->SwapToPrepared();
        }
    }
}

static void StepStop(const MusicCue &cue, f32 frameTime)
{
    constexpr f32 kShortest = 0.25f;
    const f32 end = std::max(kShortest, CurveEndTime(cue.mFadeOut));
    const bool playsOutro = cue.mOutroTime < end;
    if (!sCurrent->GetTrack())
    {
        return EndEntry();
    }
    if (!sEntry.mIsStarted)
    {
        return StartStop(cue, playsOutro);
    }
    const f32 before = std::exchange(sEntry.mElapsed, sEntry.mElapsed + frameTime);
    LowerLayers(*sCurrent, EvaluateFadeCurve(cue.mFadeOut, sEntry.mElapsed));
    if (playsOutro && !cue.mPlaysOutroAtOnce && IsCrossing(cue.mOutroTime, before))
    {
        sCurrent->SwapToPrepared();
    }
    if (sEntry.mElapsed >= end)
    {
        sCurrent->ReleasePlayer();
        EndEntry();
    }
}

/// Returns true if the next cue fades all layers that this one would fade, so this one needn't be played first.
static bool IsOvertaken(const MusicCue &cue)
{
    const MusicCue *next = sPending.IsEmpty() ? nullptr : FindMusicCue(sPending[0]);
    if (!next || next->mType != MusicCue::Type::FadeLayers)
    {
        return false;
    }
    for (u32 layer = 0; layer < kMostMusicLayers; ++layer)
    {
        if (cue.mLayers[layer].mFade != MusicCue::Fade::None && next->mLayers[layer].mFade == MusicCue::Fade::None)
        {
            return false;
        }
    }
    return true;
}

static void StepLayerFades(const MusicCue &cue, f32 frameTime)
{
    if (!sCurrent->GetTrack() || (!sEntry.mIsStarted && IsOvertaken(cue)))
    {
        return EndEntry();
    }
    if (!sEntry.mIsStarted && cue.mWaitsForBar && !sCurrent->HasPassedBar())
    {
        return;
    }
    sEntry.mIsStarted ? void(sEntry.mElapsed += frameTime) : StartEntry();
    f32 end = 0;
    for (u32 layer = 0; layer < kMostMusicLayers; ++layer)
    {
        const MusicCue::LayerFade &fade = cue.mLayers[layer];
        f32 &volume = sCurrent->mLayerVolumes[layer];
        const f32 curve = EvaluateFadeCurve(fade.mCurve, sEntry.mElapsed);
        if (fade.mFade == MusicCue::Fade::Raise)
        {
            volume = std::max(volume, curve);
        }
        else if (fade.mFade == MusicCue::Fade::Lower)
        {
            volume = std::min(volume, curve);
        }
        end = std::max(end, CurveEndTime(fade.mCurve));
    }
    if (sEntry.mElapsed >= end)
    {
        EndEntry();
    }
}

static void StepEntry()
{
    if (!sEntry.mCue && !sPending.IsEmpty())
    {
        sEntry = {.mCue = FindMusicCue(sPending[0])};
        sPending.RemoveArrayElements(0);
    }
    const MusicCue *cue = sEntry.mCue;
    if (!cue)
    {
        return;
    }
    using Step = void(const MusicCue &cue, f32 frameTime);
    constexpr Step *kSteps[] = {StepCrossfade, StepPlay, StepStop, StepLayerFades};
    const f32 before = sEntry.mIsStarted ? sEntry.mElapsed : -1;
    cue->mType < MusicCue::Type::Count ? kSteps[u32(cue->mType)](*cue, gFrameTimer.mFrameTime) : EndEntry();
    if (cue->mPushedState != 0 && sEntry.mIsStarted && IsCrossing(cue->mPushTime, before))
    {
        PushMixerState(cue->mPushedState);
    }
}

// The music as a whole

/// Fades the voices out before it pauses them, because an abrupt pause would click.
static void HoldVoices(bool isHeld)
{
    constexpr f32 kSilentAfter = 0.025f; // seconds
    if (isHeld && sHushTime == 0)
    {
        for (LayerPlayer &player : sPlayers)
        {
            player.Hush();
        }
    }
    sHushTime = isHeld ? sHushTime + std::max(gFrameTimer.mFrameTime, 0.001f) : 0;
    isHeld = sHushTime > kSilentAfter;
    if (std::exchange(sIsHeld, isHeld) != isHeld)
    {
        for (LayerPlayer &player : sPlayers)
        {
            player.SetPaused(isHeld);
        }
    }
}

/// Returns true if the music pauses with the game. It plays on in the menus of the sound options and beside the results
/// of a mission that was won.
static bool StandsStill()
{
    const bool isWon = IsLevelComplete() && GetLevelResult().mKind != 0 && !IsInCutscene();
    return sPauses > 0 ||
           (gFrameTimer.mTimeScale == 0 && !isWon && !CategoryIgnoresTimeScale(FindCategory(DefaultMusicCategory())));
}

static void FinishRestore()
{
    if (sCurrent->IsOpening() || sIncoming->IsOpening())
    {
        return;
    }
    sIsRestoring = false;
    const AudioHold hold;
    for (u32 i = 0; i < 2; ++i)
    {
        if (sResumes[i])
        {
            (i == 0 ? sCurrent : sIncoming)->StartLayerPlayer();
        }
    }
}

void UpdateMusic()
{
    HoldVoices(StandsStill());
    if (!sIsEnabled || sHushTime > 0)
    {
        return;
    }
    if (sIsRestoring)
    {
        return FinishRestore();
    }
    UpdateMusicSequence();
    for (LayerPlayer &player : sPlayers)
    {
        player.UpdateLayerPlayer();
        if (player.HasEnded())
        {
            player.ReleasePlayer();
        }
    }
    StepEntry();
}

void StopMusic()
{
    StopMusicSequence();
    for (LayerPlayer &player : sPlayers)
    {
        player.ReleasePlayer(true); // or it would click
    }
    sPending.ClearBuffer();
    EndEntry();
    sPauses = 0;
    sIsRestoring = false;
}

bool IsMusicPlaying()
{
    return sCurrent->GetTrack() || sIncoming->GetTrack();
}

const LayerPlayer *GetCurrentMusic()
{
    return sCurrent->GetTrack() ? sCurrent : nullptr;
}

void PauseMusic()
{
    ++sPauses;
}

void ResumeMusic()
{
    sPauses -= sPauses > 0;
}

static bool HandleMusicMessage(const EntityMessage &message)
{
    if (const auto *cue = message.GetPayload<MusicCuePayload>(); cue && message.mId == MessageId::QueueMusicCue)
    {
        if (cue->mStopsCurrent != 0)
        {
            StopMusicSequence();
        }
        QueueMusicCue(cue->mCue);
    }
    if (const auto *key = message.GetPayload<WordPayload>(); key && message.mId == MessageId::SetMusicState)
    {
        SelectMusicSequence(key->mValue);
    }
    return true;
}

void InitMusicLayers()
{
    StopMusic();
    sIsHeld = false;
    sHushTime = 0;
    sIsEnabled = true;
    gIsMusicPlaying = IsMusicPlaying;
    gFlowGraphHooks.mQueueMusicCue = [](u32 cue) { QueueMusicCue(cue); };
    gFlowGraphHooks.mIsMusicCueActive = IsMusicCueActive;
    gGUISoundHooks.mQueueMusicCue = [](u32 cue) { QueueMusicCue(cue); };
    gGUISoundHooks.mStopMusic = StopMusic;
}

void ReleaseMusic()
{
    ReleaseMusicSequences();
    StopMusic();
    ReleaseMusicData();
    sIsEnabled = false;
}

// Saved states

static void SavePlayer(Stream &stream, const LayerPlayer &player)
{
    WriteStreamBool(stream, player.GetTrack() != nullptr);
    if (!player.GetTrack())
    {
        return;
    }
    WriteStreamU8(stream, 1);
    WriteStreamF32(stream, player.MusicPosition());
    WriteStreamBool(stream, true);
    WriteStreamU32(stream, HashName(player.GetTrack()->mName));
    WriteStreamBool(stream, player.Loops());
    WriteStreamBool(stream, player.IsStarted());
    for (const f32 volume : player.mLayerVolumes)
    {
        WriteStreamF32(stream, volume);
    }
    WriteStreamBool(stream, player.HasPrepared());
    if (player.HasPrepared())
    {
        WriteStreamF32(stream, player.GetPreparedStart());
        WriteStreamU8(stream, 0);
    }
}

void SaveMusicState(Stream &stream)
{
    constexpr u8 kVersion = 4;
    BeginChunk(stream, ChunkCode("DYMG"), 0, 0);
    WriteStreamU8(stream, kVersion);
    SavePlayer(stream, *sCurrent);
    SavePlayer(stream, *sIncoming);
    WriteStreamBool(stream, sEntry.mCue != nullptr);
    if (sEntry.mCue)
    {
        WriteStreamBool(stream, sEntry.mIsStarted);
        WriteStreamU32(stream, sEntry.mCue->mId);
        WriteStreamF32(stream, sEntry.mElapsed);
    }
    WriteStreamU32(stream, sPending.GetCount());
    for (const u32 id : sPending)
    {
        WriteStreamU32(stream, id);
    }
    SaveMusicSequence(stream);
    EndChunk(stream);
}

/// Returns true if the player was playing.
static bool RestorePlayer(Stream &stream, LayerPlayer &player)
{
    if (!ReadStreamBool(stream) || ReadStreamU8(stream) != 1)
    {
        return false;
    }
    const f32 position = ReadStreamFiniteF32(stream);
    const MusicTrack *track = ReadStreamBool(stream) ? FindMusicTrack(ReadStreamU32(stream)) : nullptr;
    const bool loops = ReadStreamBool(stream), isStarted = ReadStreamBool(stream);
    for (f32 &volume : player.mLayerVolumes)
    {
        volume = ReadStreamFiniteF32(stream);
    }
    const bool hasPrepared = ReadStreamBool(stream);
    const f32 preparedStart = hasPrepared ? ReadStreamFiniteF32(stream) : 0;
    SkipStreamBytes(stream, hasPrepared ? 1 : 0);
    if (!track || stream.HasFailed())
    {
        return false;
    }
    player.StartPlayerTrack(*track, position, loops);
    if (hasPrepared)
    {
        player.PrepareNext(preparedStart);
    }
    return isStarted;
}

bool RestoreMusicState(const ChunkHeader &, Stream &stream)
{
    constexpr u8 kLatest = 4;
    StopMusic();
    if (ReadStreamU8(stream) > kLatest)
    {
        return false;
    }
    sResumes[0] = RestorePlayer(stream, *sCurrent);
    sResumes[1] = RestorePlayer(stream, *sIncoming);
    if (ReadStreamBool(stream))
    {
        const bool isStarted = ReadStreamBool(stream);
        const MusicCue *cue = FindMusicCue(ReadStreamU32(stream));
        sEntry = {cue, isStarted, ReadStreamFiniteF32(stream)};
    }
    const u32 pending = ReadStreamCount(stream, sizeof(u32));
    for (u32 i = 0; i < pending; ++i)
    {
        QueueMusicCue(ReadStreamU32(stream));
    }
    RestoreMusicSequence(stream);
    if (stream.HasFailed())
    {
        StopMusic();
        return false;
    }
    sIsRestoring = sIsEnabled;
    return true;
}

// Data

static bool ReadDynamicMusic(const ChunkHeader &header, Stream &stream, bool hasSequences)
{
    const u32 names = header.mVersion < 2 || hasSequences ? ReadStreamCount(stream, 4) : 0; // of the layers
    for (u32 i = 0; i < names; ++i)
    {
        ReadStreamString(stream, nullptr, 0);
    }
    return ReadTracksAndCues(stream) && (!hasSequences || header.mVersion < 2 || ReadMusicSequences(stream));
}

static bool ReadDynamicMusicChunk(const ChunkHeader &header, Stream &stream)
{
    return ReadDynamicMusic(header, stream, false);
}

static bool ReadDynamicMusicCuesChunk(const ChunkHeader &header, Stream &stream)
{
    return ReadDynamicMusic(header, stream, true);
}

void RegisterMusicReaders()
{
    SetChunkReader(ChunkCode("DYMU"), ReadDynamicMusicChunk);
    SetChunkReader(ChunkCode("DYMC"), ReadDynamicMusicCuesChunk);
    SetStateChunkReader(ChunkCode("DYMG"), RestoreMusicState);
    SetStateChunkWriter(ChunkCode("DYMG"), SaveMusicState);
    SetEngineMessageHandler(MessageId::QueueMusicCue, HandleMusicMessage);
    SetEngineMessageHandler(MessageId::SetMusicState, HandleMusicMessage);
}
}
